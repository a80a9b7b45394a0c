# Every folder of the source tree is one library; these functions keep their CMake files to the
# line that matters: what the library may include.

set(standard_headers <algorithm> <any> <array> <atomic> <chrono> <cmath> <cstring> <deque>
  <filesystem> <functional> <map> <memory> <mutex> <optional> <ranges> <set> <span> <string> <thread>
  <unordered_map> <unordered_set> <variant> <vector>)

if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
  set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -Xclang -include-pch -Xclang <PCH_FILE>)
endif()
function(quorli_shared_headers name)
  file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
  add_library(${name} OBJECT ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp)
  target_precompile_headers(${name} PRIVATE ${standard_headers} ${ARGN})
  set_target_properties(${name} PROPERTIES
    CXX_COMPILER_LAUNCHER "${PROJECT_SOURCE_DIR}/tools/sum_headers;${CMAKE_CXX_COMPILER_LAUNCHER}")
  # Headers of an updated package carry the date of its making, and would look older than the build.
  set_source_files_properties(${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx.cxx
    PROPERTIES OBJECT_DEPENDS /var/lib/dpkg/status)
endfunction()

quorli_shared_headers(standard_library)
function(quorli_precompile name)
  target_precompile_headers(${name} REUSE_FROM standard_library)
endfunction()

# quorli_library(kit_base LINKS ZLIB::ZLIB ...): all sources of the current folder and its
# sub-folders but main.cpp. With FLAT, the sub-folders are libraries of their own. HEADERS names other
# shared headers than the standard library's.
function(quorli_library name)
  cmake_parse_arguments(ARG "FLAT" "HEADERS" "LINKS" ${ARGN})
  quorli_find_sources(sources ${ARG_FLAT})
  add_library(${name} STATIC ${sources})
  if(NOT ARG_HEADERS)
    set(ARG_HEADERS standard_library)
  endif()
  target_precompile_headers(${name} REUSE_FROM ${ARG_HEADERS})
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(${name} PUBLIC ${ARG_LINKS})
endfunction()

# quorli_test(kit_base LINKS ...): the test program kit_base_test, from SOURCES or else from all
# sources of the current folder. It links the library of its name, if there is one. Drawing takes most
# of a screen's time: with BLIND, only the tests that have "Look" in their names draw.
function(quorli_test name)
  cmake_parse_arguments(ARG "BLIND;FLAT" "HEADERS" "LINKS;NEEDS;SOURCES" ${ARGN})
  if(NOT ARG_SOURCES)
    quorli_find_sources(ARG_SOURCES ${ARG_FLAT})
  endif()
  add_executable(${name}_test ${ARG_SOURCES})
  target_link_libraries(${name}_test PRIVATE
    $<TARGET_NAME_IF_EXISTS:${name}> ${ARG_LINKS} paths GTest::gmock test_main)
  # What is tested is optimised; the tests themselves only have to compile quickly.
  target_compile_options(${name}_test PRIVATE -O0)
  if(NOT ARG_HEADERS)
    set(ARG_HEADERS test_headers)
  endif()
  target_precompile_headers(${name}_test REUSE_FROM ${ARG_HEADERS})
  if(ARG_NEEDS)
    add_dependencies(${name}_test ${ARG_NEEDS})
  endif()
  set(discovery DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 120)
  # The sanitizers watch the drawing, too.
  if(ARG_BLIND AND NOT QUORLI_SANITIZE)
    gtest_discover_tests(${name}_test ${discovery} TEST_FILTER -*Look* TEST_LIST ${name}_blind_tests
      PROPERTIES TIMEOUT 600 ENVIRONMENT GALLIUM_NOOP=1)
    list(APPEND discovery TEST_FILTER *Look*)
  endif()
  gtest_discover_tests(${name}_test ${discovery} PROPERTIES TIMEOUT 600)
endfunction()

# Runs those tests once more, over a line that loses the first answer to each change.
function(quorli_test_with_lost_answers name filter)
  gtest_discover_tests(${name}_test DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 120
    TEST_FILTER ${filter} TEST_SUFFIX .WithLostAnswers TEST_LIST ${name}_lossy_tests
    PROPERTIES TIMEOUT 600 ENVIRONMENT LOSE_ANSWERS=1 ENVIRONMENT_MODIFICATION GALLIUM_NOOP=set:1)
endfunction()

function(quorli_find_sources result flat)
  if(flat)
    file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  else()
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
  endif()
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  set(${result} ${sources} PARENT_SCOPE)
endfunction()
