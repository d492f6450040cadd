# embed_folder(<name> <folder> DEPENDS file...) makes the library <name>, which carries the folder's files. Its header
# <name>.h declares std::span<const EmbeddedFile> <name>(). The folder is read again when one of the files changes, comes
# or goes.
#
# The same file is the script that writes the library's source: how many files there are is only known when it builds.
if(NOT CMAKE_SCRIPT_MODE_FILE)
    function(embed_folder name folder)
        cmake_parse_arguments(ARG "" "" "DEPENDS" ${ARGN})
        set(output ${CMAKE_CURRENT_BINARY_DIR}/${name})
        # Changing the list runs the command again, also when only a file was deleted.
        string(MD5 files "${ARG_DEPENDS}")
        add_custom_command(
            OUTPUT ${output}/${name}.cpp
            COMMAND ${CMAKE_COMMAND} -D NAME=${name} -D FOLDER=${folder} -D OUTPUT=${output} -D FILES=${files}
                    -P ${CMAKE_SOURCE_DIR}/cmake/embed.cmake
            DEPENDS ${ARG_DEPENDS} ${CMAKE_SOURCE_DIR}/cmake/embed.cmake
            VERBATIM)
        add_library(${name} STATIC ${output}/${name}.cpp)
        target_include_directories(${name} PUBLIC ${output})
        target_link_libraries(${name} PUBLIC base)
    endfunction()
    return()
endif()

file(GLOB_RECURSE files RELATIVE ${FOLDER} ${FOLDER}/*)
foreach(file ${files})
    string(MAKE_C_IDENTIFIER "${NAME}_${file}" symbol)
    file(SIZE ${FOLDER}/${file} size)
    string(APPEND bytes "    \"${symbol}: .incbin \\\"${FOLDER}/${file}\\\"\\n\"\n")
    string(APPEND symbols "extern \"C\" __attribute__((visibility(\"hidden\"))) const char ${symbol}[];\n")
    string(APPEND rows "    {\"/${file}\", {${symbol}, ${size}}},\n")
endforeach()

# Written only if it changes. Otherwise a second build would compile and link again whatever includes it.
file(CONFIGURE OUTPUT ${OUTPUT}/${NAME}.h @ONLY CONTENT "#pragma once

#include <span>

#include \"embedded_file.h\"

namespace tallowick {

std::span<const EmbeddedFile> ${NAME}();

}  // namespace tallowick
")
file(WRITE ${OUTPUT}/${NAME}.cpp "#include \"${NAME}.h\"

__asm__(
    \".section .rodata\\n\"
${bytes}    \".previous\\n\");

${symbols}
static const tallowick::EmbeddedFile files[] = {
${rows}};

std::span<const tallowick::EmbeddedFile> tallowick::${NAME}() { return files; }
")
