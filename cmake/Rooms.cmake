# What most files include. Each room has it precompiled: the compiler spent most of its time on reading it again and again.
set(common_headers <QAbstractListModel> <QDateTime> <QFile> <QJSValue> <QJsonObject> <QPointer> <QThread> <QUrl> <QUuid>
    <QtQml/qqml.h> <coroutine> <set> <stop_token> <unordered_set>)

# The meta-object compiler looks at a target's sources only when one that it knows has changed: new ones are told to it
# by taking away the mark of its last run.
function(notice_new_files target)
    get_target_property(sources ${target} SOURCES)
    if(NOT "${sources}" STREQUAL "${SOURCES_OF_${target}}")
        file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${target}_autogen/timestamp)
        set(SOURCES_OF_${target} "${sources}" CACHE INTERNAL "")
    endif()
endfunction()

# room(NAME SEES other rooms and libraries [OWN libraries that only its .cpp files use] [QML uri])
#
# A room is one folder of src/ and one static library. Its headers are reached as <room/Header.h> through an include
# folder that holds this room alone, so a room can include only what it links. Markup that imports the room's module
# has the types of all rooms below it as well.
function(room name)
    cmake_parse_arguments(ROOM "" "QML" "SEES;OWN" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    foreach(room ${ROOM_SEES})
        if(EXISTS ${PROJECT_SOURCE_DIR}/src/${room} AND NOT TARGET ${room})
            message(FATAL_ERROR "${name} sees ${room}, which comes later in src/CMakeLists.txt")
        endif()
        get_property(seen GLOBAL PROPERTY MODULES_OF_${room})
        list(APPEND modules ${seen})
        get_property(seen GLOBAL PROPERTY IMPORTS_OF_${room})
        list(APPEND imports ${seen})
    endforeach()
    list(REMOVE_DUPLICATES modules)
    list(REMOVE_DUPLICATES imports)
    set_property(GLOBAL PROPERTY MODULES_OF_${name} ${modules} ${ROOM_QML})
    # What the rooms above import. A module brings those below it: each markup file would go through them once more if it
    # named them, too.
    set_property(GLOBAL PROPERTY IMPORTS_OF_${name} ${imports})
    if(ROOM_QML)
        set_property(GLOBAL PROPERTY IMPORTS_OF_${name} ${ROOM_QML})
        file(GLOB_RECURSE markup CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.qml)
        set(compiling "")
        if(CMAKE_BUILD_TYPE STREQUAL "Debug")
            set(compiling NO_CACHEGEN) # compiling a markup file takes 3 s, and any change of one compiles all anew
        endif()
        qt_add_qml_module(${name} STATIC URI ${ROOM_QML} VERSION 1.0 RESOURCE_PREFIX /qt/qml ${compiling}
            IMPORTS ${imports} DEPENDENCIES QtQuick SOURCES ${sources} QML_FILES ${markup})
        list(TRANSFORM sources REPLACE "/[^/]*$" "" OUTPUT_VARIABLE folders)
        list(REMOVE_DUPLICATES folders)
        target_include_directories(${name} PRIVATE ${folders}) # the generated registration names headers without folder
    else()
        add_library(${name} STATIC ${sources})
    endif()
    file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/rooms/${name})
    file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${CMAKE_BINARY_DIR}/rooms/${name}/${name} SYMBOLIC)
    target_include_directories(${name} PUBLIC ${CMAKE_BINARY_DIR}/rooms/${name})
    target_link_libraries(${name} PUBLIC ${ROOM_SEES} PRIVATE ${ROOM_OWN})
    target_precompile_headers(${name} PRIVATE ${common_headers})
    notice_new_files(${name})
endfunction()

# shows_markup(TARGET ROOM): for a program that shows markup of that room. The linker would leave out the modules that
# only markup names.
function(shows_markup target room)
    get_property(modules GLOBAL PROPERTY MODULES_OF_${room})
    set(imports "#include <QtQml/qqmlextensionplugin.h>\n")
    foreach(module ${modules}) # Quillmark.Views: the library viewsplugin, the class Quillmark_ViewsPlugin
        string(REPLACE . _ class ${module})
        string(APPEND imports "Q_IMPORT_QML_PLUGIN(${class}Plugin)\n")
        string(REGEX REPLACE ".*\\." "" library ${module})
        string(TOLOWER ${library} library)
        target_link_libraries(${target} PRIVATE ${library}plugin)
    endforeach()
    file(CONFIGURE OUTPUT ${target}_modules.cpp CONTENT "${imports}")
    target_sources(${target} PRIVATE ${CMAKE_CURRENT_BINARY_DIR}/${target}_modules.cpp)
endfunction()

# room_tests(NAME [libraries …]): one test program for the folder tests/NAME.
function(room_tests name)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    add_executable(${name}_tests ${sources})
    target_link_libraries(${name}_tests PRIVATE ${name} test_support ${ARGN})
    target_precompile_headers(${name}_tests REUSE_FROM test_support)
    notice_new_files(${name}_tests)
    gtest_discover_tests(${name}_tests TEST_PREFIX ${name}. DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 120)
endfunction()

# also_by_opengl(NAME tests …): runs these tests of the room once more, drawn by OpenGL and on a thread of its own, as on a
# computer with a graphics card.
function(also_by_opengl name)
    list(LENGTH ARGN count)
    list(JOIN ARGN : tests)
    add_test(NAME ${name}.byOpenGL COMMAND xvfb-run -a $<TARGET_FILE:${name}_tests> --gtest_filter=${tests})
    set_tests_properties(${name}.byOpenGL PROPERTIES TIMEOUT 120 SKIP_REGULAR_EXPRESSION "SKIPPED"
        PASS_REGULAR_EXPRESSION "PASSED  . ${count} test" # also fails when one has got another name
        ENVIRONMENT "BY_OPENGL=1;QSG_RENDER_LOOP=threaded;ASAN_OPTIONS=detect_leaks=0") # those of the driver are not ours
endfunction()

# room_benchmarks(NAME [libraries …]): one benchmark program for the folder benchmarks/NAME.
function(room_benchmarks name)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    add_executable(${name}_benchmarks ${sources})
    target_link_libraries(${name}_benchmarks PRIVATE ${name} benchmark::benchmark ${ARGN})
endfunction()
