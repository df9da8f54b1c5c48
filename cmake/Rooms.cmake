# A room is a folder: its sources are a static library named after it (base/net is base_net), and the files of the
# same folder under tests/ are one test program (base_net_tests). Adding a file needs no change here.

function(room folder)
    cmake_parse_arguments(PARSE_ARGV 1 ROOM "" "" "USES;SOURCES")
    string(REPLACE "/" "_" name ${folder})
    file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*.cpp)
    list(APPEND sources ${ROOM_SOURCES})
    set(uses)
    foreach(used IN LISTS ROOM_USES)
        if(NOT used MATCHES "^/") # a library's path stays as it is
            string(REGEX REPLACE "([a-z])/" "\\1_" used ${used})
        endif()
        list(APPEND uses ${used})
    endforeach()
    if(sources)
        add_library(${name} STATIC ${sources})
        target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_BINARY_DIR}/generated)
        target_link_libraries(${name} PUBLIC ${uses})
    else()
        add_library(${name} INTERFACE)
        target_include_directories(${name} INTERFACE ${PROJECT_SOURCE_DIR} ${PROJECT_BINARY_DIR}/generated)
        target_link_libraries(${name} INTERFACE ${uses})
    endif()
    set_property(GLOBAL APPEND PROPERTY ROOMS ${name})
    room_tests(${folder} USES ${name})
endfunction()

function(room_tests folder)
    cmake_parse_arguments(PARSE_ARGV 1 ROOM "" "" "USES")
    file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${folder}/*.cpp)
    if(NOT VEX_TESTS OR NOT sources)
        return()
    endif()
    string(REPLACE "/" "_" name ${folder}_tests)
    add_executable(${name} ${sources})
    target_link_libraries(${name} PRIVATE ${ROOM_USES} test_folder GTest::gmock GTest::gtest GTest::gtest_main)
    if(GOLD) # links them in less than half the time of the usual linker
        target_link_options(${name} PRIVATE -fuse-ld=gold)
    endif()
    if(VEX_SANITIZE MATCHES undefined) # of these checks it has thousands, and they take a quarter of its compilation
        target_compile_options(${name} PRIVATE -fno-sanitize=null,alignment)
    endif()
    include(GoogleTest)
    gtest_discover_tests(${name} TEST_PREFIX "${folder}/" DISCOVERY_MODE PRE_TEST PROPERTIES TIMEOUT 600 LABELS ${name})
endfunction()

# The C++ of a deliverable's entries in the dictionary, its headers in generated/${folder}. It is produced while CMake
# configures, so that the build sees every file; a changed entry starts CMake anew.
function(produce_messages deliverable folder sources)
    file(GLOB entries CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/dictionary/${deliverable}/*.dict)
    file(GLOB generator CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/dictionary/generate/*.py)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${entries} ${generator})
    execute_process(
        COMMAND ${Python3_EXECUTABLE} ${PROJECT_SOURCE_DIR}/dictionary/generate/generate.py ${deliverable}
            ${PROJECT_BINARY_DIR}/generated/${folder} ${entries}
        OUTPUT_VARIABLE produced OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
    if(VEX_SANITIZE MATCHES undefined) # these are tables: nothing to check, and twice as long to compile
        set_source_files_properties(${produced} PROPERTIES COMPILE_OPTIONS -fno-sanitize=undefined)
    endif()
    set(${sources} ${produced} PARENT_SCOPE)
endfunction()
