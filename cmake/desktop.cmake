# Where Linux desktops look for programs:
#
#   cmake --install build/release --prefix ~/.local
#
# house_desktop(tessavel com.halvorsine.tessavel drawing.svg) is for a folder with the program's menu entry
# (NAME.desktop) and its file types (NAME.xml). The drawing becomes its icon, in all sizes.
function(house_desktop program name drawing)
    install(TARGETS ${program})
    install(FILES ${name}.desktop DESTINATION share/applications)
    install(FILES ${name}.xml DESTINATION share/mime/packages)

    get_filename_component(drawing ${drawing} ABSOLUTE)
    set(icons ${CMAKE_CURRENT_BINARY_DIR}/hicolor)
    if(NOT TARGET drawicons)
        add_executable(drawicons ${CMAKE_SOURCE_DIR}/tools/drawicons.cpp)
        target_link_libraries(drawicons PRIVATE platform)
    endif()
    add_custom_command(OUTPUT ${icons}
        COMMAND ${CMAKE_SOURCE_DIR}/tools/run-test $<TARGET_FILE:drawicons> ${drawing} ${icons} ${name}
        DEPENDS ${drawing} drawicons)
    add_custom_target(${program}_icons ALL DEPENDS ${icons})
    add_dependencies(${program} ${program}_icons)  # so that it can be installed as soon as it is built
    install(DIRECTORY ${icons} DESTINATION share/icons)
    install(FILES ${drawing} DESTINATION share/icons/hicolor/scalable/apps RENAME ${name}.svg)

    # The menu's PATH may lack the folder of the program. Packages have their own way to tell the desktop, and
    # unpack under DESTDIR.
    string(CONFIGURE [[
        get_filename_component(prefix "${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
        set(entry "$ENV{DESTDIR}${prefix}/share/applications/@name@.desktop")
        file(READ "${entry}" text)
        string(REPLACE "Exec=@program@ " "Exec=\"${prefix}/bin/@program@\" " text "${text}")
        file(WRITE "${entry}" "${text}")

        if(NOT "$ENV{DESTDIR}")
            foreach(update "update-mime-database;mime;shared-mime-info" "update-desktop-database;applications;desktop-file-utils")
                list(GET update 0 command)
                list(GET update 1 folder)
                list(GET update 2 package)
                execute_process(COMMAND ${command} ${prefix}/share/${folder} RESULT_VARIABLE failed OUTPUT_QUIET ERROR_QUIET)
                if(failed)
                    message("The desktop may not know the file types of @program@ yet: ${command} failed (${failed}). "
                        "It is in the package ${package}; install again when you have it.")
                endif()
            endforeach()
        endif()
    ]] code @ONLY)
    install(CODE "${code}")
endfunction()
