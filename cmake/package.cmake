# The Debian package: tools/package makes it, and puts what isn't built into build/package/files.
# The program finds its assets beside itself, also when it is started through a link.
install(TARGETS quorli DESTINATION usr/lib/quorli)
install(FILES ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/quorle_assets.zip DESTINATION usr/lib/quorli)
install(DIRECTORY ${PROJECT_SOURCE_DIR}/build/package/files/ DESTINATION .)

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGING_INSTALL_PREFIX /)
set(CPACK_STRIP_FILES ON)
set(CPACK_PACKAGE_DIRECTORY ${PROJECT_SOURCE_DIR}/build/package)
set(CPACK_PACKAGE_CONTACT "The Quorli team <team@quorli.example>")
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION net)
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS pkexec)
set(CPACK_DEBIAN_COMPRESSION_TYPE xz)
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "where a community meets")
set(CPACK_DEBIAN_PACKAGE_DESCRIPTION
  "Channels and chats, posts and votes, quizzes, classes, stock charts, and\nnow and then a little fishing.")
include(CPack)
