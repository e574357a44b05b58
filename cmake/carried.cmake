# Carried files: what the program holds inside itself. base/carried.hpp hands them out by their names.
# The bytes go in through the assembler: as C arrays the fonts alone would take half a minute to compile.

# folvane_carry(target FOLDER folder BUILT prefix folder file …) carries every file below the first folder under its
# path there, and the named files, which the build makes, under their prefix.
function(folvane_carry target)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "FOLDER" "BUILT")
    file(GLOB_RECURSE names CONFIGURE_DEPENDS RELATIVE "${arg_FOLDER}" "${arg_FOLDER}/*")
    foreach(name IN LISTS names)
        string(MD5 key "${name}")
        set(path_${key} "${arg_FOLDER}/${name}")
    endforeach()
    list(POP_FRONT arg_BUILT prefix folder)
    foreach(file IN LISTS arg_BUILT)
        list(APPEND names "${prefix}${file}")
        string(MD5 key "${prefix}${file}")
        set(path_${key} "${folder}/${file}")
    endforeach()
    list(SORT names) # the program looks them up by halving

    set(data "")
    set(rows "")
    set(paths "")
    set(count 0)
    foreach(name IN LISTS names)
        string(MD5 key "${name}")
        set(path "${path_${key}}")
        string(APPEND data "name_${count}: .asciz \"${name}\"\n.balign 16\nfile_${count}: .incbin \"${path}\"\nend_${count}: .byte 0\n")
        string(APPEND rows ".quad name_${count}, file_${count}, end_${count} - file_${count}\n")
        list(APPEND paths "${path}")
        math(EXPR count "${count} + 1")
    endforeach()
    set(assembly "${CMAKE_CURRENT_BINARY_DIR}/carried_files.S")
    file(CONFIGURE OUTPUT "${assembly}" @ONLY CONTENT
".section .rodata
${data}
.section .data.rel.ro,\"aw\"
.balign 8
.globl folvane_carried_files
folvane_carried_files:
${rows}
.globl folvane_carried_count
folvane_carried_count: .quad ${count}
.section .note.GNU-stack,\"\",%progbits
")
    # Without this a changed file would not be noticed.
    set_source_files_properties("${assembly}" PROPERTIES OBJECT_DEPENDS "${paths}")
    target_sources(${target} PRIVATE "${assembly}")
endfunction()
