# Writes the program's launcher into the desktop's menu. Desktops find a program by its name only in the folders that
# were known at login, which a new ~/.local/bin is not: outside the system's own folders the launcher names the place.
get_filename_component(prefix "${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
set(PROGRAM quillmark)
if(NOT prefix MATCHES "^/usr(/local)?$")
    set(PROGRAM "${prefix}/bin/quillmark")
    if(PROGRAM MATCHES "[^A-Za-z0-9/._+-]") # only then: xdg-open 1.1.3 takes quotes for a part of the name
        set(PROGRAM "\"${PROGRAM}\"")
    endif()
endif()
set(launcher "${prefix}/share/applications/quillmark.desktop")
message(STATUS "Installing: $ENV{DESTDIR}${launcher}")
configure_file("${CMAKE_CURRENT_LIST_DIR}/quillmark.desktop.in" "$ENV{DESTDIR}${launcher}" @ONLY)
list(APPEND CMAKE_INSTALL_MANIFEST_FILES "${launcher}")
