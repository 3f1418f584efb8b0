# The kinds of target that Duvi has. Each takes its sources from the calling folder and from the
# sub-folders that have no CMakeLists.txt of their own, so adding a file edits no list.

find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)
include(GoogleTest)

# Where the build puts the disc that the game reads.
set(DUVI_DISC_DIR ${PROJECT_BINARY_DIR}/disc)

# Only headers from outside the project are precompiled, so editing ours never invalidates them.
set(DUVI_STANDARD_HEADERS
    <algorithm> <array> <atomic> <cmath> <cstdint> <deque> <functional> <list> <map> <memory>
    <mutex> <optional> <set> <span> <string> <string_view> <unordered_map> <utility> <vector>)
file(CONFIGURE OUTPUT Empty.cpp CONTENT "")

add_library(standard-headers OBJECT ${PROJECT_BINARY_DIR}/Empty.cpp)
target_precompile_headers(standard-headers PRIVATE ${DUVI_STANDARD_HEADERS})

add_library(test-headers OBJECT ${PROJECT_BINARY_DIR}/Empty.cpp)
target_link_libraries(test-headers PRIVATE GTest::gmock)
target_precompile_headers(test-headers PRIVATE ${DUVI_STANDARD_HEADERS} <gmock/gmock.h>
                          <gtest/gtest.h>)

# The test programs that scripts/fuzz runs.
add_custom_target(fuzzers)

function(duvi_collect_sources result)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp)
  file(GLOB_RECURSE lists CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CMakeLists.txt)
  list(REMOVE_ITEM lists CMakeLists.txt)
  foreach(nested IN LISTS lists)
    cmake_path(GET nested PARENT_PATH folder)
    list(FILTER sources EXCLUDE REGEX "^${folder}/")
  endforeach()
  if(NOT sources)
    set(sources ${PROJECT_BINARY_DIR}/Empty.cpp)
  endif()
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

# Adds the nearest folders below this one that have a CMakeLists.txt.
function(duvi_add_subdirectories)
  file(GLOB_RECURSE lists CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CMakeLists.txt)
  list(REMOVE_ITEM lists CMakeLists.txt)
  list(TRANSFORM lists REPLACE "CMakeLists.txt$" "")
  list(SORT lists)
  while(lists)
    list(POP_FRONT lists folder)
    list(FILTER lists EXCLUDE REGEX "^${folder}")
    add_subdirectory(${folder})
  endwhile()
endfunction()

# Links installed libraries, given by their pkg-config names.
function(duvi_link_packages target)
  foreach(package IN LISTS ARGN)
    if(NOT TARGET PkgConfig::${package})
      pkg_check_modules(${package} REQUIRED QUIET IMPORTED_TARGET GLOBAL ${package})
    endif()
    target_link_libraries(${target} PRIVATE PkgConfig::${package})
    # Some packages ask for these macros, which g++ implies and which would rule out the precompiled header.
    get_target_property(options PkgConfig::${package} INTERFACE_COMPILE_OPTIONS)
    if(options)
      list(REMOVE_ITEM options -D_REENTRANT -D_DEFAULT_SOURCE -D_XOPEN_SOURCE=600 -pthread)
      set_target_properties(PkgConfig::${package} PROPERTIES INTERFACE_COMPILE_OPTIONS "${options}")
    endif()
  endforeach()
endfunction()

# duvi_add_library(<name> [USES <library>...] [PACKAGES <pkg-config name>...])
function(duvi_add_library name)
  cmake_parse_arguments(ARG "" "" "USES;PACKAGES" ${ARGN})
  duvi_collect_sources(sources)
  add_library(${name} STATIC ${sources})
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src ${PROJECT_SOURCE_DIR}/tools)
  target_link_libraries(${name} PUBLIC ${ARG_USES})
  target_precompile_headers(${name} REUSE_FROM standard-headers)
  duvi_link_packages(${name} ${ARG_PACKAGES})
endfunction()

# duvi_add_test_library(<name> [USES <library>...]): fixtures that several test programs share.
function(duvi_add_test_library name)
  cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
  duvi_collect_sources(sources)
  add_library(${name} STATIC ${sources})
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src ${PROJECT_SOURCE_DIR}/tests)
  target_link_libraries(${name} PUBLIC ${ARG_USES} GTest::gmock)
  target_precompile_headers(${name} REUSE_FROM test-headers)
endfunction()

# duvi_add_tests(<name> LABEL <label> USES <library>... [PACKAGES ...]) makes the program
# test-<name>. CTest runs each of its tests in a process of its own, with no display or sound card.
# The time-out suits four games at once under a sanitizer on a busy machine.
function(duvi_add_tests name)
  cmake_parse_arguments(ARG "" "LABEL" "USES;PACKAGES" ${ARGN})
  duvi_collect_sources(sources)
  add_executable(test-${name} ${sources})
  target_include_directories(test-${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
  target_link_libraries(test-${name} PRIVATE ${ARG_USES} GTest::gmock GTest::gtest_main)
  target_precompile_headers(test-${name} REUSE_FROM test-headers)
  duvi_link_packages(test-${name} ${ARG_PACKAGES})
  if(fuzz-support IN_LIST ARG_USES)
    add_dependencies(fuzzers test-${name})
  endif()
  gtest_discover_tests(test-${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 NO_PRETTY_VALUES
                       PROPERTIES LABELS ${ARG_LABEL} TIMEOUT 1200)
endfunction()

# duvi_add_benchmarks(<name> USES <library>... [PACKAGES ...]) adds to duvi-bench. The program
# bench-<name>, built only on request, holds this folder's benchmarks alone.
function(duvi_add_benchmarks name)
  cmake_parse_arguments(ARG "" "" "USES;PACKAGES" ${ARGN})
  duvi_collect_sources(sources)
  add_library(benchmarks-${name} OBJECT ${sources})
  target_include_directories(benchmarks-${name} PRIVATE ${PROJECT_SOURCE_DIR})
  target_link_libraries(benchmarks-${name} PUBLIC ${ARG_USES} bench-support)
  target_precompile_headers(benchmarks-${name} REUSE_FROM standard-headers)
  duvi_link_packages(benchmarks-${name} ${ARG_PACKAGES})
  target_link_libraries(duvi-bench PRIVATE benchmarks-${name})
  add_executable(bench-${name} EXCLUDE_FROM_ALL)
  target_link_libraries(bench-${name} PRIVATE benchmarks-${name})
endfunction()
