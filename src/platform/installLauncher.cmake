# Installs the .desktop file. Outside of /usr, it contains the absolute path of the program, because the desktop only
# has ~/.local/bin in its PATH if that existed at login.
get_filename_component(prefix "${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
set(PROGRAM quillmark)
if(NOT prefix MATCHES "^/usr(/local)?$")
    set(PROGRAM "${prefix}/bin/quillmark")
    if(PROGRAM MATCHES "[^A-Za-z0-9/._+-]") # xdg-open 1.1.3 would search for a name with quotes
        set(PROGRAM "\"${PROGRAM}\"")
    endif()
endif()
set(launcher "${prefix}/share/applications/quillmark.desktop")
message(STATUS "Installing: $ENV{DESTDIR}${launcher}")
configure_file("${CMAKE_CURRENT_LIST_DIR}/quillmark.desktop.in" "$ENV{DESTDIR}${launcher}" @ONLY)
list(APPEND CMAKE_INSTALL_MANIFEST_FILES "${launcher}")
