#pragma once

#include <string>

namespace quorli {

// The search for moving pictures: what there is to look for, and what a word finds. "folder" holds
// the example community, and "address" is where its animations can be fetched.
std::string ListGifCategories(const std::string& folder, const std::string& address);
std::string SearchGifs(const std::string& folder, const std::string& address,
                       const std::string& words, int limit);

}  // namespace quorli
