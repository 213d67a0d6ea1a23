# How everything here is compiled.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_INSTALL_RPATH "$ORIGIN/../lib")

option(WARNINGS_ARE_ERRORS "Refuse code that the compiler warns about" OFF)

add_compile_options(-Wall -Wextra -Wshadow -Wnon-virtual-dtor -Wno-missing-field-initializers)
# Sums and products are rounded one by one: a picture is the same to the last bit on every processor.
add_compile_options(-ffp-contract=off)
if(WARNINGS_ARE_ERRORS)
    add_compile_options(-Werror)
endif()

set(CMAKE_CXX_FLAGS_CHECK "-g1 -O1 -fno-omit-frame-pointer -fsanitize=address,undefined -fno-sanitize-recover=undefined")
set(CMAKE_EXE_LINKER_FLAGS_CHECK "-fsanitize=address,undefined")
# Without it a shared library would take a function that nobody has written.
set(CMAKE_SHARED_LINKER_FLAGS_CHECK "-fsanitize=address,undefined -Wl,-z,defs")
set(CMAKE_CXX_FLAGS_THREADS "-g1 -O1 -fno-omit-frame-pointer -fsanitize=thread")
set(CMAKE_EXE_LINKER_FLAGS_THREADS "-fsanitize=thread")
set(CMAKE_SHARED_LINKER_FLAGS_THREADS "-fsanitize=thread")
# Nobody asks errno or the floating-point flags about a calculation; to keep them right would keep pixel loops
# from being vectorised.
# Functions begin on a cache line: else a loop over pixels can lose a fifth of its speed to whatever code was linked
# before it.
set(CMAKE_CXX_FLAGS_RELEASE "-O3 -DNDEBUG -fno-math-errno -fno-trapping-math -falign-functions=64")

# Paths count from the top folder, so that each clone and worktree takes from the cache what another has compiled.
add_compile_options(-ffile-prefix-map=${CMAKE_SOURCE_DIR}=.)
find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env
        CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
endif()
find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()
