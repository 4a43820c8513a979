// Where files lie that tests need: InProject("examples/knob.step"), InBuild("bin/draw").
#pragma once

#include <string>

std::string InProject(const std::string& path);
std::string InBuild(const std::string& path);
