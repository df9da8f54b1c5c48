set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

# Only what is marked VEXCORE_API leaves the shared library.
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)

if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Release)
endif()
# Tables of the dictionary hold the places of members in classes with virtual functions, which g++ supports.
# g++ 12 gives false alarms of the kind "restrict" on plain additions of strings.
add_compile_options(-Wall -Wextra -Wshadow -Wnon-virtual-dtor -Wno-invalid-offsetof -Wno-restrict)

option(VEX_STRICT "Treat warnings as errors" OFF)
if(VEX_STRICT)
    add_compile_options(-Werror)
endif()

set(VEX_SANITIZE "" CACHE STRING "Sanitizers to build with, for instance address,undefined")
if(VEX_SANITIZE)
    add_compile_options(-fsanitize=${VEX_SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
    add_link_options(-fsanitize=${VEX_SANITIZE})
    if(VEX_SANITIZE MATCHES undefined) # it needs descriptors to look at an object, and some tests leave a program none
        add_compile_options(-fno-sanitize=vptr)
    endif()
endif()

find_program(GOLD ld.gold)
find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    # Another clone, and another folder of the same one, finds what this one has compiled.
    set(CMAKE_CXX_COMPILER_LAUNCHER /usr/bin/env
        CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
endif()
