# Installs the library into a folder of its own, builds a small program against it as an application would, and runs it.
set(folder ${build}/installed-test)
file(REMOVE_RECURSE ${folder})

function(run)
    execute_process(COMMAND ${ARGN} COMMAND_ERROR_IS_FATAL ANY)
endfunction()

set(ENV{CXX} ${compiler})
run(${CMAKE_COMMAND} --install ${build} --component vexcore --prefix ${folder}/prefix)
run(${CMAKE_COMMAND} -G Ninja -S ${CMAKE_CURRENT_LIST_DIR} -B ${folder}/build -D CMAKE_CXX_COMPILER=${compiler}
    -D CMAKE_PREFIX_PATH=${folder}/prefix)
run(${CMAKE_COMMAND} --build ${folder}/build)
run(${folder}/build/program)
run(${python} ${CMAKE_CURRENT_LIST_DIR}/functions.py ${folder}/prefix/include ${build}/vexcore/libvexcore.so)
run(${python} ${CMAKE_CURRENT_LIST_DIR}/readme_programs.py ${folder}/readme ${folder}/prefix)

# The program asks for the library with exactly these records.
execute_process(COMMAND readelf --dynamic ${folder}/build/program OUTPUT_VARIABLE needs COMMAND_ERROR_IS_FATAL ANY)
if(NOT needs MATCHES "libvexcore\\.so\\.1\\.5\\.[0-9]+")
    message(FATAL_ERROR "The library's name lacks its full version:\n${needs}")
endif()
