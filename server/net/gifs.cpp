/*
 * Answers the search for moving pictures from a plain text list. Both searches read the list anew,
 * so a changed file counts at once and calls share no state. They build a tree of DocNodes, which
 * WriteJson turns into the answer.
 */
#include "server/net/gifs.h"

#include <algorithm>
#include <fstream>
#include <vector>

#include "kit/base/documents/json.h"
#include "server/seed/section_file.h"

namespace quorli {
namespace {

struct Gif {
  std::string name;
  std::vector<std::string> words;
};

// The lines of animations.txt: name, sticker, motion, words.
std::vector<Gif> ReadGifs(const std::string& folder) {
  std::vector<Gif> gifs;
  std::ifstream file(folder + "/animations.txt");
  for (std::string line; std::getline(file, line);) {
    if (line.empty() || line.starts_with('#')) continue;
    std::vector<std::string> words = SplitWords(line, ' ');
    std::erase(words, "");
    // The first word names the picture, and those from the fourth on are what it is found by: "a b
    // c d e" gives a, with the words d and e.
    gifs.push_back({words.at(0), {words.begin() + 3, words.end()}});
  }
  return gifs;
}

DocNode& AddElement(DocNode& parent, std::string_view name) {
  DocNode& element = parent.AddChild(name);
  element.set_comment("array");
  return element;
}

}  // namespace

std::string ListGifCategories(const std::string& folder, const std::string& address) {
  DocNode answer;
  for (const Gif& gif : ReadGifs(folder)) {
    DocNode& tag = AddElement(answer, "tags");
    const std::string& word = gif.words.front();
    tag.AddChild("searchterm").set_value(word);
    tag.AddChild("path").set_value("/v1/search?tag=" + word);
    tag.AddChild("image").set_value(address + gif.name + ".gif");
  }
  return WriteJson(answer);
}

std::string SearchGifs(const std::string& folder, const std::string& address,
                       const std::string& words, int limit) {
  DocNode answer;
  for (const Gif& gif : ReadGifs(folder)) {
    // Either may contain the other, so "cat" finds "cats" and the other way round. An empty search
    // finds each picture that has a word.
    const bool fits = std::ranges::any_of(gif.words, [&](const std::string& word) {
      return words.find(word) != std::string::npos || word.find(words) != std::string::npos;
    });
    // Only fitting pictures use up the limit, because the first condition cuts off the second.
    if (!fits || limit-- <= 0) continue;
    DocNode& medium = AddElement(AddElement(answer, "results"), "media");
    medium.AddChild("tinygif").AddChild("url").set_value(address + gif.name + ".gif");
  }
  // An answer without a member would be taken for a broken one.
  answer.AddChild("next").set_value("");
  return WriteJson(answer);
}

}  // namespace quorli
