/*
 * Joins names onto SOURCE_FOLDER and BUILD_FOLDER, which the build must define as string literals,
 * because they are concatenated at compile time.
 */
#include "tests/support/paths.h"

namespace quorli {

std::string SourceFile(const std::string& path) { return SOURCE_FOLDER "/" + path; }
std::string BuiltFile(const std::string& name) { return BUILD_FOLDER "/bin/" + name; }
std::string AssetArchiveFile() { return BuiltFile("quorle_assets.zip"); }
std::string TextTableFile() { return BUILD_FOLDER "/generated/texts/string.txt"; }

}  // namespace quorli
