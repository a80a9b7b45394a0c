# Every folder of the source tree is one library; these functions keep their CMake files to the
# line that matters: what the library may include.

# quorli_library(kit_base LINKS ZLIB::ZLIB ...): all sources of the current folder but main.cpp, and
# of its sub-folders when RECURSE is given.
function(quorli_library name)
  cmake_parse_arguments(ARG "RECURSE" "" "LINKS" ${ARGN})
  set(glob GLOB)
  if(ARG_RECURSE)
    set(glob GLOB_RECURSE)
  endif()
  file(${glob} sources CONFIGURE_DEPENDS *.cpp)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  if(sources)
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
    target_link_libraries(${name} PUBLIC ${ARG_LINKS})
  else()
    add_library(${name} INTERFACE)
    target_include_directories(${name} INTERFACE ${PROJECT_SOURCE_DIR}/src)
    target_link_libraries(${name} INTERFACE ${ARG_LINKS})
  endif()
endfunction()

# quorli_test(kit_base LINKS ...): one test program from all sources of the current folder, and of its
# sub-folders when RECURSE is given.
function(quorli_test name)
  cmake_parse_arguments(ARG "RECURSE" "" "LINKS" ${ARGN})
  set(glob GLOB)
  if(ARG_RECURSE)
    set(glob GLOB_RECURSE)
  endif()
  file(${glob} sources CONFIGURE_DEPENDS *.cpp)
  if(NOT sources)
    return()
  endif()
  add_executable(${name}_test ${sources})
  target_include_directories(${name}_test PRIVATE ${PROJECT_SOURCE_DIR})
  target_link_libraries(${name}_test PRIVATE ${name} ${ARG_LINKS} GTest::gmock GTest::gtest_main)
  # What is tested is optimised; the tests themselves only have to compile quickly.
  target_compile_options(${name}_test PRIVATE -O0)
  target_precompile_headers(${name}_test REUSE_FROM test_headers)
  gtest_discover_tests(${name}_test DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 300)
endfunction()
