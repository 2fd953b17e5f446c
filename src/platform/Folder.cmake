find_package(PkgConfig REQUIRED)
pkg_check_modules(GLES REQUIRED IMPORTED_TARGET glesv2)
target_link_libraries(${library} ${scope} PkgConfig::GLES)
