# Headers that nearly every file includes are compiled once. None of ours is among them, so these never go out of date.
# A compiled header differs from folder to folder, so the compiler cache is told by a file beside it what it holds.
function(quorvis_precompile target)
  set(headers <algorithm> <array> <chrono> <deque> <filesystem> <functional> <map> <memory> <optional> <set> <span>
      <stdexcept> <string> <string_view> <vector> ${ARGN})
  target_precompile_headers(${target} PRIVATE ${headers})
  file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.gch.sum
       CONTENT "${headers} ${CMAKE_CXX_COMPILER_VERSION} ${GTest_VERSION} ${Qt6_VERSION}")
endfunction()

file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/empty.cpp CONTENT "")
add_library(precompiled_standard OBJECT ${CMAKE_BINARY_DIR}/generated/empty.cpp)
quorvis_precompile(precompiled_standard)

add_library(precompiled_tests OBJECT ${CMAKE_BINARY_DIR}/generated/empty.cpp)
quorvis_precompile(precompiled_tests <fstream> <thread> <gtest/gtest.h>)
target_compile_options(precompiled_tests PRIVATE -O0)
target_link_libraries(precompiled_tests PRIVATE GTest::gtest)
