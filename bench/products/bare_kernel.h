// What the geometry kernel does by itself: the measure for the platform.
#pragma once

#include <string>

// Shapes, names and colours into a document of the kernel. Nothing is repaired.
void ReadWithBareKernel(const std::string& path);
void WritePlateOfHoles(const std::string& path, int holesInARow);
void WriteDifferentPlates(const std::string& path, int count);
void WriteInstances(const std::string& path, int count);
