# Carried files: what the program holds inside itself. base/carried.hpp hands them out by their names.
# The bytes go in through the assembler: as C arrays the fonts alone would take half a minute to compile.

# folvane_carry(target table prefix folder file …) carries the named files of the folder, each under the prefix and its
# path there. base/carried.cpp knows the tables.
function(folvane_carry target table prefix folder)
    set(names ${ARGN})
    list(SORT names) # the program looks them up by halving
    set(labels "") # close together: a search touches many of them
    set(data "")
    set(rows "")
    set(count 0)
    foreach(name IN LISTS names)
        string(APPEND labels "name_${count}: .asciz \"${prefix}${name}\"\n")
        string(APPEND data ".balign 16\nfile_${count}: .incbin \"${folder}/${name}\"\nend_${count}: .byte 0\n")
        string(APPEND rows ".quad name_${count}, file_${count}, end_${count} - file_${count}\n")
        math(EXPR count "${count} + 1")
    endforeach()
    set(assembly "${CMAKE_CURRENT_BINARY_DIR}/${table}.S")
    file(CONFIGURE OUTPUT "${assembly}" @ONLY CONTENT
".section .rodata
${labels}
${data}
.section .data.rel.ro,\"aw\"
.balign 8
.globl ${table}, ${table}_end
${table}:
${rows}
${table}_end:
.section .note.GNU-stack,\"\",%progbits
")
    # Without this a changed file would not be noticed.
    list(TRANSFORM names PREPEND "${folder}/" OUTPUT_VARIABLE paths)
    set_source_files_properties("${assembly}" PROPERTIES OBJECT_DEPENDS "${paths}")
    target_sources(${target} PRIVATE "${assembly}")
endfunction()
