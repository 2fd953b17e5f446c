find_package(PkgConfig REQUIRED)
pkg_check_modules(GLES REQUIRED IMPORTED_TARGET glesv2)
pkg_check_modules(FONTS REQUIRED IMPORTED_TARGET freetype2 fontconfig)
target_link_libraries(${library} ${scope} PkgConfig::GLES PkgConfig::FONTS)

# The interface's fonts stand among the data files, so that the app is complete without installed fonts.
file(MAKE_DIRECTORY ${PROJECT_SOURCE_DIR}/data/fonts)
foreach(file fonts/opentype/noto/NotoSansCJK-Regular.ttc fonts/opentype/noto/NotoSansCJK-Bold.ttc doc/fonts-noto-cjk/copyright)
  get_filename_component(name ${file} NAME)
  file(COPY_FILE /usr/share/${file} ${PROJECT_SOURCE_DIR}/data/fonts/${name} ONLY_IF_DIFFERENT RESULT fault)
  if(fault)
    message(WARNING "/usr/share/${file}: ${fault}")
  endif()
endforeach()
