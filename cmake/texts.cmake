# text_ids: a constant for every text of the text table, in the made header "kit/base/text_ids.h".
set(text_table ${PROJECT_SOURCE_DIR}/assets/texts/string.txt)
set(text_ids_folder ${PROJECT_BINARY_DIR}/generated/text_ids)
set(text_ids_header ${text_ids_folder}/kit/base/text_ids.h)
file(MAKE_DIRECTORY ${text_ids_folder}/kit/base)

add_executable(make_text_ids ${PROJECT_SOURCE_DIR}/tools/make_text_ids.cpp)
add_custom_command(
  OUTPUT ${text_ids_header}
  COMMAND make_text_ids ${text_table} ${text_ids_header}
  DEPENDS make_text_ids ${text_table}
  VERBATIM)
add_custom_target(text_ids_made DEPENDS ${text_ids_header})

add_library(text_ids INTERFACE)
target_include_directories(text_ids INTERFACE ${text_ids_folder})
add_dependencies(text_ids text_ids_made)
