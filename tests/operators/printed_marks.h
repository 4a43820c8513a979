// What a printed view shows of its marks.
#pragma once

#include <string>
#include <vector>

// The paths of all lines that are drawn as marks, as they stand in the SVG.
inline std::vector<std::string> ListMarkPaths(const std::string& svg) {
  const std::string mark = "class=\"callout\"", start = " d=\"";
  std::vector<std::string> paths;
  for (std::size_t at = svg.find(mark); at != std::string::npos; at = svg.find(mark, at + 1)) {
    const std::size_t path = svg.find(start, at);
    if (path < svg.find('>', at))
      paths.push_back(
          svg.substr(path + start.size(), svg.find('"', path + start.size()) - path - start.size()));
  }
  return paths;
}
