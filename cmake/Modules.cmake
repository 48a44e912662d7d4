# Headers that most files include. Each module precompiles them, because parsing them took most of the build time.
set(common_headers <QAbstractListModel> <QDateTime> <QFile> <QJSValue> <QJsonObject> <QPointer> <QThread> <QUrl> <QUuid>
    <QtQml/qqml.h> <coroutine> <set> <stop_token> <unordered_set>)

# AUTOMOC ignores new files until a known one has changed. Deleting its timestamp makes it run again.
function(update_automoc target)
    get_target_property(sources ${target} SOURCES)
    if(NOT "${sources}" STREQUAL "${SOURCES_OF_${target}}")
        file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${target}_autogen/timestamp)
        set(SOURCES_OF_${target} "${sources}" CACHE INTERNAL "")
    endif()
endfunction()

# quillmark_module(NAME LINKS modules and libraries [PRIVATE libraries that only its .cpp files use] [QML uri])
#
# Builds the module in this folder as a static library. Its headers are included as <module/Header.h>. The include
# folder contains only this module, so that other modules can only include what they link. With QML, it is also a QML
# module. Importing that also imports the QML modules that it depends on.
function(quillmark_module name)
    cmake_parse_arguments(MODULE "" "QML" "LINKS;PRIVATE" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    foreach(dependency ${MODULE_LINKS})
        if(EXISTS ${PROJECT_SOURCE_DIR}/src/${dependency} AND NOT TARGET ${dependency})
            message(FATAL_ERROR "${name} depends on ${dependency}, which must come first in src/CMakeLists.txt")
        endif()
        get_property(inherited GLOBAL PROPERTY QML_MODULES_OF_${dependency})
        list(APPEND modules ${inherited})
        get_property(inherited GLOBAL PROPERTY QML_IMPORTS_OF_${dependency})
        list(APPEND imports ${inherited})
    endforeach()
    list(REMOVE_DUPLICATES modules)
    list(REMOVE_DUPLICATES imports)
    set_property(GLOBAL PROPERTY QML_MODULES_OF_${name} ${modules} ${MODULE_QML})
    # Contains only the topmost QML modules, because they import the others. If all were listed, each QML file would
    # load the others again.
    set_property(GLOBAL PROPERTY QML_IMPORTS_OF_${name} ${imports})
    if(MODULE_QML)
        set_property(GLOBAL PROPERTY QML_IMPORTS_OF_${name} ${MODULE_QML})
        file(GLOB_RECURSE markup CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.qml)
        set(compiling "")
        if(CMAKE_BUILD_TYPE STREQUAL "Debug")
            set(compiling NO_CACHEGEN) # compiling a QML file takes 3 s, and each change would compile all of them again
        endif()
        qt_add_qml_module(${name} STATIC URI ${MODULE_QML} VERSION 1.0 RESOURCE_PREFIX /qt/qml ${compiling}
            IMPORTS ${imports} DEPENDENCIES QtQuick SOURCES ${sources} QML_FILES ${markup})
        list(TRANSFORM sources REPLACE "/[^/]*$" "" OUTPUT_VARIABLE folders)
        list(REMOVE_DUPLICATES folders)
        target_include_directories(${name} PRIVATE ${folders}) # for the generated type registration
    else()
        add_library(${name} STATIC ${sources})
    endif()
    file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/include/${name})
    file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${CMAKE_BINARY_DIR}/include/${name}/${name} SYMBOLIC)
    target_include_directories(${name} PUBLIC ${CMAKE_BINARY_DIR}/include/${name})
    target_link_libraries(${name} PUBLIC ${MODULE_LINKS} PRIVATE ${MODULE_PRIVATE})
    target_precompile_headers(${name} PRIVATE ${common_headers})
    update_automoc(${name})
endfunction()

# link_qml_modules(TARGET MODULE): links the QML modules that the QML files of a module import. Otherwise, the linker
# would omit them, because no C++ code refers to them.
function(link_qml_modules target name)
    get_property(modules GLOBAL PROPERTY QML_MODULES_OF_${name})
    set(imports "#include <QtQml/qqmlextensionplugin.h>\n")
    foreach(module ${modules}) # for Quillmark.Views: library viewsplugin, class Quillmark_ViewsPlugin
        string(REPLACE . _ class ${module})
        string(APPEND imports "Q_IMPORT_QML_PLUGIN(${class}Plugin)\n")
        string(REGEX REPLACE ".*\\." "" library ${module})
        string(TOLOWER ${library} library)
        target_link_libraries(${target} PRIVATE ${library}plugin)
    endforeach()
    file(CONFIGURE OUTPUT ${target}_modules.cpp CONTENT "${imports}")
    target_sources(${target} PRIVATE ${CMAKE_CURRENT_BINARY_DIR}/${target}_modules.cpp)
endfunction()

# quillmark_tests(NAME [libraries …]): builds the tests of a module, in tests/NAME, as one program.
function(quillmark_tests name)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    add_executable(${name}_tests ${sources})
    target_link_libraries(${name}_tests PRIVATE ${name} test_support ${ARGN})
    target_precompile_headers(${name}_tests REUSE_FROM test_support)
    update_automoc(${name}_tests)
    gtest_discover_tests(${name}_tests TEST_PREFIX ${name}. DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 120)
endfunction()

# add_opengl_test(NAME tests …): runs these tests of a module a second time with OpenGL and a render thread, as on a
# computer with a GPU.
function(add_opengl_test name)
    list(LENGTH ARGN count)
    list(JOIN ARGN : tests)
    add_test(NAME ${name}.byOpenGL COMMAND xvfb-run -a $<TARGET_FILE:${name}_tests> --gtest_filter=${tests})
    set_tests_properties(${name}.byOpenGL PROPERTIES TIMEOUT 120 SKIP_REGULAR_EXPRESSION "SKIPPED"
        PASS_REGULAR_EXPRESSION "PASSED  . ${count} test" # fails if a test was renamed
        ENVIRONMENT "BY_OPENGL=1;QSG_RENDER_LOOP=threaded;ASAN_OPTIONS=detect_leaks=0") # OpenGL drivers have leaks
endfunction()

# quillmark_benchmarks(NAME [libraries …]): builds the benchmarks of a module, in benchmarks/NAME, as one program.
function(quillmark_benchmarks name)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    add_executable(${name}_benchmarks ${sources})
    target_link_libraries(${name}_benchmarks PRIVATE ${name} benchmark::benchmark ${ARGN})
endfunction()
