# Files built into the program: fonts, icons, Qt's Spanish texts. They come from packages, nothing of them is kept here.

# quorvis_resources(QuorvisRuntime)
function(quorvis_resources target)
  # The system's own Python first: that is the one with the package python3-fonttools.
  find_program(FONT_PYTHON python3 PATHS /usr/bin NO_DEFAULT_PATH)
  find_program(FONT_PYTHON python3 REQUIRED)
  find_path(INTER Inter-Regular.otf PATHS /usr/share/fonts/opentype/inter REQUIRED NO_CMAKE_FIND_ROOT_PATH)
  find_file(QT_SPANISH qtbase_es.qm PATHS /usr/share/qt6/translations REQUIRED NO_CMAKE_FIND_ROOT_PATH)
  execute_process(COMMAND ${CMAKE_SOURCE_DIR}/tools/icons OUTPUT_VARIABLE icons ERROR_VARIABLE why
                  RESULT_VARIABLE failed OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_STRIP_TRAILING_WHITESPACE)
  if(failed)
    message(FATAL_ERROR "${why}")
  endif()

  if(WIN32)
    install(FILES ${icons}/LICENSE DESTINATION licencias RENAME Lucide.txt)
    install(FILES ${icons}/LICENSE-flags DESTINATION licencias RENAME circle-flags.txt)
  endif()

  set(folder ${CMAKE_BINARY_DIR}/generated/resources)
  file(MAKE_DIRECTORY ${folder})
  set(texts ${CMAKE_SOURCE_DIR}/data/menu/menu.txt ${CMAKE_SOURCE_DIR}/data/users/rights.txt
      ${CMAKE_SOURCE_DIR}/data/programs/ayuda.html ${CMAKE_SOURCE_DIR}/reports/report_types.txt)
  set(files "qtbase_es=${QT_SPANISH}")
  foreach(text ${texts})
    get_filename_component(name ${text} NAME_WE)
    list(APPEND files "${name}=${text}")
  endforeach()
  file(GLOB pictures CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/data/programs/ayuda/*.png)
  foreach(picture ${pictures})
    get_filename_component(name ${picture} NAME)
    list(APPEND files "ayuda/${name}=${picture}")
  endforeach()
  foreach(face Regular.ttf Medium.ttf SemiBold.ttf Bold.ttf Italic.ttf Regular.otf Medium.otf SemiBold.otf)
    cmake_path(REPLACE_EXTENSION face otf OUTPUT_VARIABLE source)
    string(TOLOWER ${face} file)
    add_custom_command(OUTPUT ${folder}/${file}
      COMMAND ${FONT_PYTHON} ${CMAKE_SOURCE_DIR}/tools/font.py ${INTER}/Inter-${source} ${folder}/${file}
      DEPENDS ${CMAKE_SOURCE_DIR}/tools/font.py VERBATIM)
    list(APPEND files "font/${file}=${folder}/${file}")
    list(APPEND faces ${folder}/${file})
  endforeach()

  # Which icons are used stands in the sources, so all of them are looked through; an unchanged result builds nothing.
  list(TRANSFORM FLOORS PREPEND ${CMAKE_SOURCE_DIR}/ OUTPUT_VARIABLE floors)
  list(TRANSFORM floors APPEND /*.cpp OUTPUT_VARIABLE patterns)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${patterns})
  add_custom_command(OUTPUT ${folder}/resources.cpp
    COMMAND ${FONT_PYTHON} ${CMAKE_SOURCE_DIR}/tools/embed.py ${folder}/resources.cpp ${icons} ${CMAKE_SOURCE_DIR} ${files}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/embed.py ${sources} ${faces} ${texts} ${pictures} VERBATIM)
  target_sources(${target} PRIVATE ${folder}/resources.cpp)
endfunction()
