# Compiler settings of every target.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

find_program(CCACHE ccache)
if(CCACHE)
  # What one clone has compiled serves all others: paths below the clone don't count. Debug data then names the folder
  # that compiled first.
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
endif()
find_program(LLD ld.lld)
if(LLD AND NOT CMAKE_BUILD_TYPE STREQUAL "Release")
  # The quicker linker. It loses the way back for errors thrown where an empty cold part of a function comes before
  # another one's: optimized code can't have it.
  add_link_options(-fuse-ld=lld)
endif()

add_compile_options(-Wall -Wextra -Wno-unused-parameter)
if(CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 13)
  # Newer compilers warn of classes that have calls of their own beside those of an interface with the same name; and of
  # references into what a function was given, as soon as it was given a temporary text besides.
  add_compile_options(-Wno-overloaded-virtual -Wno-dangling-reference)
endif()
# Line tables are enough for stack traces, and link several times faster than full debug data.
set(CMAKE_CXX_FLAGS_DEBUG "-O0 -g1")
set(CMAKE_CXX_FLAGS_RELEASE "-O2")
if(PLENDOR_WERROR)
  add_compile_options(-Werror)
endif()
if(CMAKE_UNITY_BUILD)
  # Files of a group come with full paths, which must not get into what other clones take from the cache. The compiler
  # takes them for headers, whose classes may not hold what one file has for itself; the plain build checks this truly.
  add_compile_options(-fmacro-prefix-map=${PROJECT_SOURCE_DIR}/= -Wno-subobject-linkage)
endif()
if(PLENDOR_SANITIZE)
  # With sanitizers the compiler takes parts of variants and tuples for unset; the plain build checks this truly.
  add_compile_options(-Wno-maybe-uninitialized)
  add_compile_options(-O1 -fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
endif()
