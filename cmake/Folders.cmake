# A folder is an OBJECT library that becomes part of its layer's shared library.
#   plendor_folder(platform runtime SOURCES components.cpp … LIBRARIES …)
# LIBRARIES are seen by this folder's own sources only: no header outside the folder may need them.
function(plendor_folder layer folder)
  cmake_parse_arguments(ARG "" "" "SOURCES;LIBRARIES" ${ARGN})
  if(NOT ARG_SOURCES)
    return()
  endif()
  set(target ${layer}_${folder})
  add_library(${target} OBJECT ${ARG_SOURCES})
  target_include_directories(${target} PRIVATE ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(${target} PRIVATE ${ARG_LIBRARIES})
  target_sources(${layer} PRIVATE $<TARGET_OBJECTS:${target}>)
  target_link_libraries(${layer} PRIVATE ${ARG_LIBRARIES})
endfunction()

# One test program for each folder below tests/. What it writes stays in the build folder: several builds may be
# tested at once.
#   plendor_tests(runtime components_test.cpp …)
function(plendor_tests folder)
  set(target ${folder}_tests)
  add_executable(${target} ${ARGN})
  target_link_libraries(${target} PRIVATE test_support)
  add_test(NAME ${folder} COMMAND ${target})
  set_tests_properties(${folder} PROPERTIES ENVIRONMENT "TMPDIR=${CMAKE_CURRENT_BINARY_DIR}")
endfunction()

# One benchmark program for each subject below bench/.
function(plendor_bench subject)
  add_executable(${subject}_bench ${ARGN})
  target_link_libraries(${subject}_bench PRIVATE plendor platform memory benchmark::benchmark_main)
endfunction()
