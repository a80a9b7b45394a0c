# texts: the table of all texts, and their constants in the made headers "texts/<feature>.h".
file(GLOB text_files CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/assets/texts/strings/*.txt)
set(look ${PROJECT_SOURCE_DIR}/assets/look.style)
set(texts_folder ${PROJECT_BINARY_DIR}/generated/texts)
set(text_table ${texts_folder}/string.txt)
list(TRANSFORM text_files REPLACE ".*/(.*)\\.txt" "${texts_folder}/\\1.h" OUTPUT_VARIABLE text_headers)
file(MAKE_DIRECTORY ${texts_folder})

add_executable(make_texts ${PROJECT_SOURCE_DIR}/tools/make_texts.cpp)
add_custom_command(
  OUTPUT ${text_table} ${text_headers}
  COMMAND make_texts ${texts_folder} ${look} ${text_files}
  DEPENDS make_texts ${look} ${text_files}
  VERBATIM)
add_custom_target(texts_made DEPENDS ${text_table})

add_library(texts INTERFACE)
target_include_directories(texts INTERFACE ${PROJECT_BINARY_DIR}/generated)
add_dependencies(texts texts_made)
