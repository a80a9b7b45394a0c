#pragma once

#include <string>

// Only paths.cpp knows where the checkout is, so the compiler cache serves all other files to every
// checkout.

namespace quorli {

// SourceFile("assets/screens")
std::string SourceFile(const std::string& path);
// A program or another file of the build's bin folder: BuiltFile("quorli-server")
std::string BuiltFile(const std::string& name);
std::string AssetArchiveFile();
// All texts, as the build has joined them.
std::string TextTableFile();

}  // namespace quorli
