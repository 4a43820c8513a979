# What `cmake --install` brings: the libraries, their headers and resources, and the package that programs find with
#   find_package(Plendor 1.0 REQUIRED)
#   target_link_libraries(program PRIVATE Plendor::plendor)
include(CMakePackageConfigHelpers)
include(GNUInstallDirs)

# The headers below the current folder that programs can use: neither those that are "inside this service only", nor
# those that need other libraries, nor those that include one of these.
function(list_open_headers result root)
  file(GLOB_RECURSE headers CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.h)
  file(GLOB scripting ${CMAKE_CURRENT_SOURCE_DIR}/python/*.h)  # a library of its own, for scripts of the program
  list(REMOVE_ITEM headers ${scripting})
  set(closed "^// .*Inside this service|^#include <(pybind11/|.*[.]hxx>)")
  set(count -1)
  while(NOT count EQUAL 0)
    set(count 0)
    foreach(header IN LISTS headers)
      file(STRINGS ${header} reason REGEX "${closed}" LIMIT_COUNT 1)
      if(reason)
        list(REMOVE_ITEM headers ${header})
        file(RELATIVE_PATH name ${root} ${header})
        string(APPEND closed "|^#include \"${name}\"")
        math(EXPR count "${count} + 1")
      endif()
    endforeach()
  endwhile()
  set(${result} ${headers} PARENT_SCOPE)
endfunction()

# Headers that are included as seen from `root`.
#   plendor_install(plendor ${PROJECT_SOURCE_DIR}/src startup/view_errors.h …)
function(plendor_install layer root)
  target_sources(${layer} PUBLIC FILE_SET HEADERS BASE_DIRS ${root} FILES ${ARGN})
  target_compile_features(${layer} PUBLIC cxx_std_20)
  # `all_verify_interface_header_sets` compiles each header alone.
  set_target_properties(${layer} PROPERTIES VERIFY_INTERFACE_HEADER_SETS ON INSTALL_RPATH "$ORIGIN"
    VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION_MAJOR})
  install(TARGETS ${layer} EXPORT Plendor LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR}
    FILE_SET HEADERS DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/plendor
    INCLUDES DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/plendor)  # for older versions of CMake
endfunction()

set(package ${CMAKE_INSTALL_LIBDIR}/cmake/Plendor)
install(EXPORT Plendor NAMESPACE Plendor:: FILE PlendorConfig.cmake DESTINATION ${package})
write_basic_package_version_file(PlendorConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${CMAKE_CURRENT_BINARY_DIR}/PlendorConfigVersion.cmake DESTINATION ${package})
install(FILES platform/features/draft_types.inc DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/plendor/platform/features)
install(DIRECTORY resources/ DESTINATION ${CMAKE_INSTALL_DATADIR}/plendor)

# The library finds its resources from where it lies itself. The build folder is laid out alike, with a link to them.
file(RELATIVE_PATH libraries ${CMAKE_INSTALL_PREFIX} ${CMAKE_INSTALL_FULL_LIBDIR})
file(RELATIVE_PATH PLENDOR_RESOURCES ${CMAKE_INSTALL_FULL_LIBDIR} ${CMAKE_INSTALL_FULL_DATADIR}/plendor)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/${libraries})
cmake_path(SET link NORMALIZE ${CMAKE_LIBRARY_OUTPUT_DIRECTORY}/${PLENDOR_RESOURCES})
cmake_path(GET link PARENT_PATH folder)
file(MAKE_DIRECTORY ${folder})
file(CREATE_LINK ${PROJECT_SOURCE_DIR}/resources ${link} SYMBOLIC)
