# Each header compiles alone. Most have a source that includes them first, which proves it; for the others the build
# makes one that includes nothing else.
file(GLOB_RECURSE headers CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} base/*.hpp folvane/*.hpp folvane-app/*.hpp typst/*.hpp pdf_builder/*.hpp pdf_export/*.hpp)
set(header_sources "")
foreach(header IN LISTS headers)
    string(REGEX REPLACE "\\.hpp$" ".cpp" own_source "${CMAKE_SOURCE_DIR}/${header}")
    if(EXISTS "${own_source}")
        file(STRINGS "${own_source}" first_line LIMIT_COUNT 1)
        if(first_line STREQUAL "#include \"${header}\"")
            continue()
        endif()
    endif()
    string(REGEX REPLACE "\\.hpp$" ".cpp" source "${CMAKE_BINARY_DIR}/headers/${header}")
    file(CONFIGURE OUTPUT "${source}" CONTENT "#include \"${header}\"\n")
    list(APPEND header_sources "${source}")
endforeach()
add_library(each_header_alone OBJECT ${header_sources})
target_link_libraries(each_header_alone PRIVATE folvane_warnings folvane_app
    PkgConfig::GTK PkgConfig::HARFBUZZ PkgConfig::FREETYPE PkgConfig::FONTCONFIG PkgConfig::RSVG PkgConfig::QPDF PkgConfig::GIT PkgConfig::LCMS
    PkgConfig::ZIP PkgConfig::EXPAT TBB::tbb)
target_compile_options(each_header_alone PRIVATE -O0 -g0)
