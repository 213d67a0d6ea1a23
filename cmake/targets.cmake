# The kinds of targets. Each takes every source file of its folder, so that a new file needs no entry anywhere.
#
#   house_library(solids USES zuvcore)               a library
#   house_program(tessavel USES toolkit tvlmain)     a program
#   house_tests(solids)                              its tests: one program for each folder named tests/.
#                                                    With solids_PARTS set to 3, three of it run side by side
#   house_benchmark(spatialindex zuvcore)            a benchmark
#   house_resources(tessavel ../resources)           the folder that programs find as share/tessavel
#
#   USES     what its headers may include too: handed on to whoever links it
#   PRIVATE  what only its own source files see

# Lets others include the target's headers as "name/header.h" and, since the folder holds nothing but that
# link, only the headers of targets that they really link.
function(_house_includes target name)
    set(root ${CMAKE_BINARY_DIR}/include/${name})
    file(MAKE_DIRECTORY ${root})
    file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${root}/${name} SYMBOLIC)
    target_include_directories(${target} PUBLIC ${root})
endfunction()

# Where libraries are shared, an installed program needs them beside it.
function(_house_shared target)
    if(BUILD_SHARED_LIBS)
        install(TARGETS ${target} LIBRARY DESTINATION lib OPTIONAL)
    endif()
endfunction()

function(_house_sources result)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
    list(FILTER sources EXCLUDE REGEX "/(tests|testing)/")
    if(NOT sources)
        set(sources ${CMAKE_SOURCE_DIR}/cmake/headersonly.cpp)
    endif()
    set(${result} ${sources} PARENT_SCOPE)
endfunction()

# Test programs run offscreen, in a home folder of their own. Those of libraries above the platform layer can
# use its driver (platform/testing).
function(house_tests target)
    set(longest 3600)  # seconds: ends one that hangs, not one that a busy machine makes slow
    find_package(GTest REQUIRED)
    set(library ${target})
    if(TARGET ${target}_code)
        set(library ${target}_code)
    endif()
    set(main GTest::gtest_main)
    if(TARGET platform_testing)
        set(main platform_testing)
    endif()
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
    list(FILTER sources INCLUDE REGEX "/tests/")
    set(folders ${sources})
    list(TRANSFORM folders REPLACE "/tests/.*" "")
    list(REMOVE_DUPLICATES folders)
    foreach(folder ${folders})
        file(RELATIVE_PATH inner ${CMAKE_CURRENT_SOURCE_DIR} ${folder})
        string(REPLACE "/" "_" name "${target}/${inner}")
        string(REGEX REPLACE "_$" "" name ${name})
        set(own)
        foreach(source ${sources})
            string(FIND ${source} "${folder}/tests/" at)
            if(at EQUAL 0)
                list(APPEND own ${source})
            endif()
        endforeach()
        add_executable(${name}_tests ${own})
        target_link_libraries(${name}_tests PRIVATE ${library} ${ARGN} GTest::gtest ${main})
        # Found from the program: a path that names the checkout would keep others from sharing what is compiled.
        file(RELATIVE_PATH data ${CMAKE_RUNTIME_OUTPUT_DIRECTORY} ${folder}/tests)
        target_compile_definitions(${name}_tests PRIVATE
            "TEST_DATA=(std::filesystem::read_symlink(\"/proc/self/exe\").parent_path() / \"${data}\")")
        set(run ${CMAKE_SOURCE_DIR}/tools/run-test $<TARGET_FILE:${name}_tests>)
        if(${name}_PARTS)  # side by side, each with some of its tests
            foreach(part RANGE 1 ${${name}_PARTS})
                math(EXPR index "${part} - 1")
                add_test(NAME ${name}_${part} COMMAND ${run})
                set_tests_properties(${name}_${part} PROPERTIES TIMEOUT ${longest}
                    ENVIRONMENT "GTEST_TOTAL_SHARDS=${${name}_PARTS};GTEST_SHARD_INDEX=${index}")
            endforeach()
        else()
            add_test(NAME ${name} COMMAND ${run})
            set_tests_properties(${name} PROPERTIES TIMEOUT ${longest})
        endif()
    endforeach()
endfunction()

function(house_library target)
    cmake_parse_arguments(ARG "" "" "USES;PRIVATE" ${ARGN})
    _house_sources(sources)
    add_library(${target} ${sources})
    _house_includes(${target} ${target})
    _house_shared(${target})
    target_link_libraries(${target} PUBLIC ${ARG_USES} PRIVATE ${ARG_PRIVATE})
endfunction()

# The program's code is a library, so that tests can link it; main.cpp alone makes it a program.
function(house_program target)
    cmake_parse_arguments(ARG "" "" "USES;PRIVATE" ${ARGN})
    _house_sources(sources)
    list(REMOVE_ITEM sources ${CMAKE_CURRENT_SOURCE_DIR}/main.cpp)
    add_library(${target}_code ${sources})
    _house_includes(${target}_code ${target})
    _house_shared(${target}_code)
    target_link_libraries(${target}_code PUBLIC ${ARG_USES} PRIVATE ${ARG_PRIVATE})
    add_executable(${target} main.cpp)
    target_link_libraries(${target} PRIVATE ${target}_code)
endfunction()

# Programs look for their files in ../share, seen from where they stand: in the build folder as when installed.
function(house_resources name folder)
    file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/share)
    get_filename_component(folder ${folder} ABSOLUTE)
    file(CREATE_LINK ${folder} ${CMAKE_BINARY_DIR}/share/${name} SYMBOLIC)
    install(DIRECTORY ${folder}/ DESTINATION share/${name})
endfunction()

# A benchmark: one source file named after it, and what it links. Release builds only.
function(house_benchmark name)
    if(CMAKE_BUILD_TYPE STREQUAL "Release")
        find_package(benchmark REQUIRED)
        add_executable(${name}_benchmark ${name}.cpp)
        target_link_libraries(${name}_benchmark PRIVATE ${ARGN} benchmark::benchmark_main)
    endif()
endfunction()
