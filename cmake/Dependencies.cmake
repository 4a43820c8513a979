# Libraries that platform services stand on. Each is linked by its service alone.
find_package(OpenCASCADE REQUIRED)
find_package(pugixml REQUIRED)
find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)
find_package(TBB REQUIRED COMPONENTS tbbmalloc_proxy)
pkg_check_modules(CAIRO REQUIRED IMPORTED_TARGET cairo)
pkg_check_modules(SQLITE REQUIRED IMPORTED_TARGET sqlite3)
pkg_check_modules(PYTHON REQUIRED IMPORTED_TARGET python3-embed)
find_package(Python3 REQUIRED COMPONENTS Interpreter)
if(BUILD_TESTING)
  find_package(GTest REQUIRED)
  find_package(benchmark REQUIRED)
endif()

# The geometry kernel. Its headers warn, so they come as system headers.
add_library(kernel INTERFACE)
target_include_directories(kernel SYSTEM INTERFACE ${OpenCASCADE_INCLUDE_DIR})
target_link_libraries(kernel INTERFACE TKernel TKMath TKG2d TKG3d TKGeomBase TKGeomAlgo TKBRep TKTopAlgo
  TKPrim TKBO TKBool TKFillet TKOffset TKFeat TKMesh TKHLR TKShHealing TKXSBase TKCDF TKLCAF TKXCAF)
if(TARGET TKDESTEP)
  target_link_libraries(kernel INTERFACE TKDESTEP)
  if(PLENDOR_SANITIZE)
    # Its mesher keeps shapes at odd addresses, and calls our copies of its inline functions with them.
    target_compile_options(kernel INTERFACE -fno-sanitize=alignment)
  endif()
else()  # before release 7.8
  target_link_libraries(kernel INTERFACE TKSTEPBase TKSTEPAttr TKSTEP209 TKSTEP TKXDESTEP)
endif()

# Drawings are made of millions of small objects, by many threads: programs that make large ones take memory from here.
# Sanitizers bring their own.
add_library(memory INTERFACE)
if(NOT PLENDOR_SANITIZE)
  target_link_libraries(memory INTERFACE TBB::tbbmalloc_proxy)
endif()
