# What a build for Windows needs besides: the libraries of others beside ours, starters, and the folder that a shop copies.

set(CMAKE_CXX_FLAGS_RELEASE "-O2 -DNDEBUG")
set(CMAKE_SHARED_LIBRARY_PREFIX "")
set(CMAKE_SHARED_MODULE_PREFIX "")
add_compile_definitions(SODIUM_STATIC)
# A library offers all it has, but for the parts that several take in.
add_link_options(-Wl,--exclude-libs,libsqlite3.a:libzint.a:libxlsxwriter.a:libpugixml.a:libsodium.a:libFiscalRequest.a:libQuorvisHttp.a:libQuorvisSerial.a)
include_directories(SYSTEM ${WINDOWS_LIBRARIES}/include)
link_directories(${WINDOWS_LIBRARIES}/lib)
list(APPEND CMAKE_FIND_ROOT_PATH ${WINDOWS_LIBRARIES} ${WINDOWS_LIBRARIES}/qt)
list(APPEND CMAKE_PREFIX_PATH ${WINDOWS_LIBRARIES} ${WINDOWS_LIBRARIES}/qt)
execute_process(COMMAND gcc -dumpmachine OUTPUT_VARIABLE machine OUTPUT_STRIP_TRAILING_WHITESPACE)
set(QT_HOST_PATH /usr)
set(QT_HOST_PATH_CMAKE_DIR /usr/lib/${machine}/cmake)
set(WINDOWS_TOOLS ${CMAKE_SOURCE_DIR}/tools/windows)
set(WINDOWS_ICON ${CMAKE_BINARY_DIR}/generated/quorvis.ico)

# Reads a header of GCC's library, and says so when it no longer holds what this project knows of it.
function(library_header result name known consequence)
  execute_process(COMMAND ${CMAKE_CXX_COMPILER} -print-file-name=include/c++/bits/${name} OUTPUT_VARIABLE file
                  OUTPUT_STRIP_TRAILING_WHITESPACE)
  file(READ ${file} header)
  string(FIND "${header}" "${known}" place)
  if(place EQUAL -1)
    message(WARNING "GCC ${CMAKE_CXX_COMPILER_VERSION} has another ${name} than GCC 12. ${consequence}")
  endif()
  set(${result} "${header}" PARENT_SCOPE)
endfunction()

# GCC 12's library makes a path of a text byte by byte there, though it gives one back as UTF-8: "Año" would be found
# nowhere. Its header is taken with that one line mended.
set(bytewise "struct _UCvt : std::codecvt<wchar_t, char, std::mbstate_t>")
library_header(header fs_path.h "${bytewise}"
               "See whether it still has to be mended in cmake/windows/programs.cmake: open a file named Año.")
string(REPLACE "${bytewise}" "struct _UCvt : std::codecvt_utf8_utf16<wchar_t>" header "${header}")
file(GENERATE OUTPUT ${CMAKE_BINARY_DIR}/mended/bits/fs_path.h CONTENT "${header}")
include_directories(SYSTEM ${CMAKE_BINARY_DIR}/mended)
library_header(header atomic_wait.h "__waiter_pool" "See whether cmake/threads.sh still knows the names of what waits.")

# windows_takes(FILE FOLDER [TESTS_ONLY]): a file of others that lies with the programs.
function(windows_takes file folder)
  cmake_path(GET file FILENAME name)
  set(copy ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/${folder}/${name})
  if(${file} IS_NEWER_THAN ${copy})
    file(MAKE_DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/${folder})
    execute_process(COMMAND ${CMAKE_STRIP} -o ${copy} ${file} COMMAND_ERROR_IS_FATAL ANY)
  endif()
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${file})
  if(NOT ARGN)
    install(FILES ${copy} DESTINATION ${folder})
  endif()
endfunction()

foreach(library libstdc++-6 libgcc_s_seh-1 libwinpthread-1 zlib1)
  execute_process(COMMAND ${CMAKE_CXX_COMPILER} -print-file-name=${library}.dll OUTPUT_VARIABLE file
                  OUTPUT_STRIP_TRAILING_WHITESPACE)
  windows_takes(${file} .)
endforeach()
foreach(library Core Gui Widgets)
  windows_takes(${WINDOWS_LIBRARIES}/qt/bin/Qt6${library}.dll .)
endforeach()
foreach(plugin qgif qico qjpeg)
  windows_takes(${WINDOWS_LIBRARIES}/qt/plugins/imageformats/${plugin}.dll imageformats)
endforeach()
windows_takes(${WINDOWS_LIBRARIES}/qt/plugins/platforms/qwindows.dll platforms)
windows_takes(${WINDOWS_LIBRARIES}/qt/plugins/platforms/qoffscreen.dll platforms TESTS_ONLY)

install(DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/formatos DESTINATION .)
install(FILES ${WINDOWS_TOOLS}/LEAME.txt DESTINATION .)
foreach(package Qt:qt6-base-dev Zint:libzint-dev libsodium:libsodium-dev zlib:libz-mingw-w64 Inter:fonts-inter
        pugixml:libpugixml-dev libxlsxwriter:libxlsxwriter-dev GCC:gcc-mingw-w64-base MinGW-w64:mingw-w64-common)
  string(REPLACE : ";" package ${package})
  list(POP_FRONT package name)
  file(REAL_PATH /usr/share/doc/${package}/copyright licence)
  install(FILES ${licence} DESTINATION licencias RENAME ${name}.txt)
endforeach()
foreach(licence LGPL-3 GPL-3)
  install(FILES /usr/share/common-licenses/${licence} DESTINATION licencias RENAME ${licence}.txt)
endforeach()

# Tests and tools read names as UTF-8, like the programs.
add_library(manifest OBJECT ${WINDOWS_TOOLS}/manifest.rc)
set_source_files_properties(${WINDOWS_TOOLS}/manifest.rc PROPERTIES OBJECT_DEPENDS ${WINDOWS_TOOLS}/manifest.xml)

# The program is a library, and a starter of the same name loads it: see tools/windows/starter.cpp.
function(windows_program name library description)
  add_library(${name}_itself MODULE main.cpp)
  set_target_properties(${name}_itself PROPERTIES OUTPUT_NAME ${name})
  target_link_libraries(${name}_itself PRIVATE ${library})
  quorvis_checked(${name}_itself)

  set(icon ${WINDOWS_ICON})
  configure_file(${WINDOWS_TOOLS}/program.rc.in ${name}.rc @ONLY)
  set_source_files_properties(${CMAKE_CURRENT_BINARY_DIR}/${name}.rc PROPERTIES
    OBJECT_DEPENDS "${icon};${WINDOWS_TOOLS}/manifest.xml")
  add_executable(${name} WIN32 ${WINDOWS_TOOLS}/starter.cpp ${CMAKE_CURRENT_BINARY_DIR}/${name}.rc)
  target_include_directories(${name} PRIVATE ${WINDOWS_TOOLS})
  target_link_options(${name} PRIVATE -static -Wl,--stack,8388608) # as much as Linux gives
  add_dependencies(${name} ${name}_itself icon)
  install(TARGETS ${name} ${name}_itself RUNTIME DESTINATION . LIBRARY DESTINATION .)
endfunction()
