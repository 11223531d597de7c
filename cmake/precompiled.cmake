# Headers that nearly every file includes are compiled once. None of ours is among them, so these never go out of date.
set(STANDARD_HEADERS <algorithm> <array> <chrono> <deque> <filesystem> <functional> <map> <memory> <optional> <set>
    <span> <stdexcept> <string> <string_view> <vector>)

file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/empty.cpp CONTENT "")
add_library(precompiled_standard OBJECT ${CMAKE_BINARY_DIR}/generated/empty.cpp)
target_precompile_headers(precompiled_standard PRIVATE ${STANDARD_HEADERS})

add_library(precompiled_tests OBJECT ${CMAKE_BINARY_DIR}/generated/empty.cpp)
target_precompile_headers(precompiled_tests PRIVATE ${STANDARD_HEADERS} <fstream> <thread> <gtest/gtest.h>)
target_compile_options(precompiled_tests PRIVATE -O0)
target_link_libraries(precompiled_tests PRIVATE GTest::gtest)
