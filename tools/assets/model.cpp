/*
 * Reads a model file line by line into bones, cards and clips. The first word of a line picks the
 * method of ModelReader that takes the rest, and order matters: an origin shifts the places below
 * it, a bone must stand above the lines that name it, and keys go to the latest clip. An error
 * doesn't stop the reading, so that further ones are found too. ReadModel returns nothing if it
 * added any, so values that stand in for bad ones don't reach the caller.
 */
#include "tools/assets/model.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <span>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

constexpr int kMaxGridCells = 128;
constexpr int kMaxFrames = 30 * 600;
constexpr size_t kMaxBones = 255;

std::optional<float> ReadFloat(std::string_view text) {
  float number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  const bool is_whole = error == std::errc() && end == text.data() + text.size();
  // from_chars also accepts "inf" and "nan", which are refused here.
  return is_whole && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

// Reads a model line by line. Each slip is reported, and stands in as a harmless value.
class ModelReader {
 public:
  explicit ModelReader(SourceErrors& errors) : errors_(errors) {}

  void Read(const SourceLine& line) {
    // Kept for Fail, so that the methods below needn't pass the place along.
    place_ = line.place;
    const std::string& kind = line.words[0];
    const Words words = Words(line.words).subspan(1);
    if (kind == "origin") {
      if (words.size() != 2) return Fail("an origin needs x and y");
      // Only lines below are measured from here. Bones and cards already read keep their places,
      // and a second origin replaces the first.
      origin_ = {Number(words[0]), Number(words[1])};
    } else if (kind == "bone") {
      words.size() >= 3 ? ReadBone(words) : Fail("a bone needs a name, x and y");
    } else if (kind == "card") {
      words.size() >= 5 ? ReadCard(words) : Fail("a card needs a name, x, y, width and height");
    } else if (kind == "clip") {
      words.size() >= 2 ? ReadClip(words) : Fail("a clip needs a name and frames=");
    } else if (kind == "key") {
      words.size() >= 2 ? ReadKeys(words) : Fail("a key needs a bone and a frame");
    } else {
      Fail("\"" + kind + "\" is none of origin, bone, card, clip and key");
    }
  }

  Model& model() { return model_; }

 private:
  using Words = std::span<const std::string>;

  void Fail(const std::string& message) { errors_.Add(place_, message); }

  // `apply` returns whether it knows the setting.
  template <typename Apply>
  void ReadSettings(Words words, Apply apply) {
    for (const std::string& word : words) {
      const std::optional<Setting> setting = ReadSetting(word, place_, errors_);
      if (setting && !apply(setting->name, setting->value)) {
        Fail("there is no setting " + setting->name + " here");
      }
    }
  }

  float Number(const std::string& text) {
    const std::optional<float> number = ReadFloat(text);
    if (!number) Fail("\"" + text + "\" is no number");
    return number.value_or(0);
  }

  int Count(const std::string& text, int least, int most) {
    // Text that isn't a number becomes the value just below the range, so it fails the same test
    // as a number that is too small.
    const int count = ReadNumber(text).value_or(least - 1);
    if (count >= least && count <= most) return count;
    Fail("\"" + text + "\" is no whole number from " + std::to_string(least) + " to " +
         std::to_string(most));
    return least;
  }

  // With the origin at 10,20 the place 15,50 becomes 5,30. Sizes and moves are no places and don't
  // go through here.
  Model::Pair Place(const std::string& x, const std::string& y) {
    return Model::Pair{Number(x), Number(y)} - origin_;
  }

  // "3,4", or "3" for both.
  Model::Pair Pair(const std::string& text) {
    // Without a comma, substr gets npos and takes the whole text. Using x again also means that a
    // bad number is reported only once.
    const size_t comma = text.find(',');
    const float x = Number(text.substr(0, comma));
    return {x, comma == text.npos ? x : Number(text.substr(comma + 1))};
  }

  Color HexColor(const std::string& text) {
    // "#112233" becomes "#112233ff", which is opaque. With eight digits the added "ff" is cut off
    // again.
    const std::string digits = (text + "ff").substr(0, 9);
    uint32_t rgba = 0;
    const char* const end = digits.data() + digits.size();
    if (text[0] != '#' || (text.size() != 7 && text.size() != 9) ||
        std::from_chars(digits.data() + 1, end, rgba, 16).ptr != end) {
      Fail("\"" + text + "\" is no colour like #rrggbb or #rrggbbaa");
    }
    // The first digits read are the highest byte, but a packed colour has red in the lowest:
    // 0x112233ff becomes 0xff332211.
    return UnpackColor(__builtin_bswap32(rgba));
  }

  bool IsSmooth(const std::string& ease) {
    if (ease != "smooth" && ease != "linear") Fail("ease is smooth or linear");
    return ease == "smooth";
  }

  int FindBone(const std::string& name) const {
    // ReadBone stores names in lower case, so only the name looked for has to be converted.
    const auto bone = std::ranges::find(model_.bones, LowerAscii(name), &Model::Bone::name);
    return bone == model_.bones.end() ? -1 : bone - model_.bones.begin();
  }

  // Returns -1 after reporting. Whoever uses the result as an index must test it first, as
  // ReadKeys does.
  int RequireBone(const std::string& name) {
    const int bone = FindBone(name);
    if (bone < 0) Fail("there is no bone " + name + " above this line");
    return bone;
  }

  void ReadBone(Words words) {
    Model::Bone bone{LowerAscii(words[0]), Place(words[1], words[2])};
    if (bone.name.empty() || FindBone(bone.name) >= 0) Fail("there are two bones " + bone.name);
    if (model_.bones.size() == kMaxBones) Fail("there are too many bones");
    ReadSettings(words.subspan(3), [&](const std::string& name, const std::string& value) {
      // The bone isn't in the list yet, so it can't be its own parent. Each parent comes before
      // its children, which rules out cycles.
      if (name == "parent") bone.parent = RequireBone(value);
      return name == "parent";
    });
    // Added even after an error, so that lines naming this bone don't cause further ones.
    model_.bones.push_back(std::move(bone));
  }

  void ReadCard(Words words) {
    Model::Card card{place_, Place(words[1], words[2]), {Number(words[3]), Number(words[4])}};
    if (card.size.x <= 0 || card.size.y <= 0) Fail("a card needs a width and a height above 0");
    ReadSettings(words.subspan(5), [&](const std::string& name, const std::string& value) {
      if (name == "picture") {
        card.picture = LowerAscii(value);
      } else if (name == "color") {
        for (const std::string& color : Split(value, ',')) card.colors.push_back(HexColor(color));
      } else if (name == "grid") {
        const size_t cross = value.find('x');
        // "8x4" gives 8 and 4. Without an "x" the second count reads an empty text, which is
        // reported.
        card.grid = {Count(value.substr(0, cross), 1, kMaxGridCells),
                     Count(cross == value.npos ? "" : value.substr(cross + 1), 1, kMaxGridCells)};
      } else if (name == "reach") {
        card.reach = Number(value);
      } else if (name == "bones") {
        for (const std::string& bone : Split(value, ',')) card.bones.push_back(RequireBone(bone));
      } else {
        return false;
      }
      return true;
    });
    if (card.colors.size() > 2) Fail("a card has one colour, or one each for top and bottom");
    if (card.picture.empty() && card.colors.empty()) Fail("a card needs a picture or a colour");
    model_.cards.push_back(std::move(card));
  }

  void ReadClip(Words words) {
    Model::Clip clip{place_, LowerAscii(words[0])};
    ReadSettings(words.subspan(1), [&](const std::string& name, const std::string& value) {
      if (name == "frames") clip.frames = Count(value, 1, kMaxFrames);
      if (name == "ease") clip.is_smooth = IsSmooth(value);
      return name == "frames" || name == "ease";
    });
    // Count gives at least 1 here, so 0 means that the setting was missing.
    if (clip.frames == 0) Fail("a clip needs frames=");
    if (model_.bones.empty()) Fail("a clip needs bones above it");
    model_.clips.push_back(std::move(clip));
  }

  void ReadKeys(Words words) {
    if (model_.clips.empty()) return Fail("keys belong below a clip");
    Model::Clip& clip = model_.clips.back();
    const int bone = RequireBone(words[0]);
    if (bone < 0) return;
    // Bones may have been added since the last key of this clip. The list only grows, as bones are
    // never removed, and it must do so before the reference below is taken.
    clip.keys_of_bones.resize(model_.bones.size());
    std::vector<Model::Key>& keys = clip.keys_of_bones[bone];
    // A word without "=" starts the next key. In "key tail 0 turn=5 10 turn=9" the first key is at
    // frame 0 with turn 5, the second at frame 10 with turn 9.
    const auto is_frame = [](const std::string& word) { return word.find('=') == word.npos; };
    for (auto word = words.begin() + 1; word != words.end();) {
      // What a key doesn't mention stays as it was.
      Model::Key key = keys.empty() ? Model::Key{} : keys.back();
      // Frames of a bone strictly rise, also across several key lines: after 10 the next is 11 or
      // later, up to the clip's length.
      key.frame = Count(*word, keys.empty() ? 0 : key.frame + 1, clip.frames);
      // The ease is not taken over from the key before; it starts from that of the clip each time.
      key.is_smooth = clip.is_smooth;
      const auto next = std::find_if(word + 1, words.end(), is_frame);
      ReadSettings({word + 1, next}, [&](const std::string& name, const std::string& value) {
        if (name == "turn") key.turn = Number(value);
        if (name == "move") key.move = Pair(value);
        if (name == "scale") key.scale = Pair(value);
        if (name == "ease") key.is_smooth = IsSmooth(value);
        return name == "turn" || name == "move" || name == "scale" || name == "ease";
      });
      keys.push_back(key);
      word = next;
    }
  }

  SourceErrors& errors_;
  SourcePlace place_;
  Model model_;
  Model::Pair origin_;
};

}  // namespace

std::optional<Model> ReadModel(const std::string& path, SourceErrors& errors) {
  // The errors are shared with other sources, so only those added from here on count against this
  // model.
  const int earlier_errors = errors.count();
  ModelReader reader(errors);
  for (const SourceLine& line : ReadSourceLines(path, errors)) reader.Read(line);
  Model& model = reader.model();
  if (model.cards.empty()) errors.Add({path, 1}, "a model needs a card");
  if (errors.count() > earlier_errors) return std::nullopt;
  // Gives every clip one list for each bone, empty where it has no keys, even for bones that were
  // added after the clip's last key.
  for (Model::Clip& clip : model.clips) clip.keys_of_bones.resize(model.bones.size());
  // `model` refers to a member of the reader, so without the move it would be copied.
  return std::move(model);
}

}  // namespace quorli
