# Each header compiles alone. Most have a source that includes them first, which proves it; for the others the build
# makes one that includes nothing else.
set(folders base folvane folvane-app typst pdf_builder pdf_export)
list(TRANSFORM folders APPEND /*.hpp OUTPUT_VARIABLE header_patterns)
list(TRANSFORM folders APPEND /*.cpp OUTPUT_VARIABLE source_patterns)
file(GLOB_RECURSE headers CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${header_patterns})
file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${source_patterns})
foreach(source IN LISTS sources)
    file(STRINGS "${source}" first_include LIMIT_COUNT 1 REGEX "^#include")
    if(first_include MATCHES "\"(.+)\"")
        list(REMOVE_ITEM headers "${CMAKE_MATCH_1}")
    endif()
endforeach()

set(header_sources "")
foreach(header IN LISTS headers)
    string(REGEX REPLACE "\\.hpp$" ".cpp" source "${CMAKE_BINARY_DIR}/headers/${header}")
    file(CONFIGURE OUTPUT "${source}" CONTENT "#include \"${header}\"\n")
    list(APPEND header_sources "${source}")
endforeach()
add_library(each_header_alone OBJECT ${header_sources})
target_link_libraries(each_header_alone PRIVATE folvane_warnings folvane_app
    PkgConfig::GTK PkgConfig::HARFBUZZ PkgConfig::FREETYPE PkgConfig::FONTCONFIG PkgConfig::RSVG PkgConfig::QPDF PkgConfig::GIT PkgConfig::LCMS
    PkgConfig::ZIP PkgConfig::EXPAT TBB::tbb)
target_compile_options(each_header_alone PRIVATE -O0 -g0)
