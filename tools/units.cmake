# How sources are compiled so that little is compiled at all: in units, behind a precompiled header, through a cache that all copies of
# the project share. For that, nothing that the compiler reads or is told may hold the path of this copy.

find_program(CCACHE ccache)
if(CCACHE)
    # Only what isn't in the cache waits for a slot. It is named without its path, which ccache would split at blanks.
    set(CMAKE_CXX_COMPILER_LAUNCHER env
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
        CCACHE_INODECACHE=1 CCACHE_MAXSIZE=20G CCACHE_BASEDIR=${CMAKE_SOURCE_DIR}
        CCACHE_PATH=${CMAKE_SOURCE_DIR}/tools CCACHE_PREFIX=slot ${CCACHE})
else()
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_SOURCE_DIR}/tools/slot)
endif()

# add_manner(NAME OPTIONS... HEADERS files...): a library to link to. Who does is compiled with the options, behind the system's headers
# that the files include. A precompiled header remembers where its source lay, so that source lies outside the project.
function(add_manner name)
    cmake_parse_arguments(PARSE_ARGV 1 manner "" "" "OPTIONS;HEADERS")
    set(text "")
    foreach(header ${manner_HEADERS})
        set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${header})
        file(STRINGS ${header} includes REGEX "^#include <")
        list(JOIN includes "\n" includes)
        string(APPEND text "${includes}\n")
    endforeach()
    string(MD5 digest "${text}")
    set(source $ENV{HOME}/.cache/ferrowmark/headers/${digest}.h)
    file(CONFIGURE OUTPUT ${source} CONTENT "${text}")
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${source})  # made again once the home's caches were cleared

    set(compiled ${CMAKE_BINARY_DIR}/${name}.pch)
    add_custom_command(OUTPUT ${compiled} DEPENDS ${source} DEPFILE ${compiled}.d WORKING_DIRECTORY ${CMAKE_BINARY_DIR} VERBATIM
        COMMAND ${CMAKE_CXX_COMPILER_LAUNCHER} ${CMAKE_CXX_COMPILER} ${commonOptions} ${manner_OPTIONS} -fpch-instantiate-templates
            -Xclang -fno-pch-timestamp -MD -MF ${name}.pch.d -x c++-header -c ${source} -o ${name}.pch)
    add_custom_target(${name}-header DEPENDS ${compiled})
    add_library(${name} INTERFACE)
    add_dependencies(${name} ${name}-header)
    if(NOT CMAKE_GENERATOR STREQUAL Ninja)
        set(headerFolder ${CMAKE_BINARY_DIR}/)  # make compiles the tests in a folder of their own
    endif()
    target_compile_options(${name} INTERFACE ${manner_OPTIONS} "SHELL:-Xclang -include-pch -Xclang ${headerFolder}${name}.pch")
endfunction()

# find_units(RESULT folders... [BUT pattern]): the sources in and below the folders, those of each folder joined into one.
# A large folder is halved until its units are small. A file's name alone picks its half: a new file changes one unit, and two
# files that were apart never meet.
set(filesOfUnit 8)
function(find_units result)
    cmake_parse_arguments(PARSE_ARGV 1 find "" BUT "")
    list(TRANSFORM find_UNPARSED_ARGUMENTS APPEND /*.cpp OUTPUT_VARIABLE patterns)
    file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${patterns})
    if(find_BUT)
        list(FILTER files EXCLUDE REGEX ${find_BUT})
    endif()
    list(TRANSFORM files REPLACE "/[^/]*$" "" OUTPUT_VARIABLE folders)
    list(REMOVE_DUPLICATES folders)

    set(units "")
    foreach(folder ${folders})
        set(own ${files})
        list(FILTER own INCLUDE REGEX "^${folder}/[^/]*$")
        list(LENGTH own count)
        set(parts 1)
        while(count GREATER filesOfUnit)
            math(EXPR parts "${parts} * 2")
            math(EXPR count "(${count} + 1) / 2")
        endwhile()
        string(REPLACE / - stem ${folder})
        foreach(file ${own})
            string(MD5 digest ${file})
            string(SUBSTRING ${digest} 0 4 digest)
            math(EXPR part "0x${digest} % ${parts}")
            list(APPEND units ${stem}-${part})
            string(APPEND text-${stem}-${part} "#include \"${file}\"\n")
        endforeach()
    endforeach()

    list(REMOVE_DUPLICATES units)
    foreach(unit ${units})
        file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/units/${unit}.cpp CONTENT "${text-${unit}}")
    endforeach()
    list(TRANSFORM units REPLACE ".+" "${CMAKE_BINARY_DIR}/units/\\0.cpp")
    set(${result} ${units} PARENT_SCOPE)
endfunction()
