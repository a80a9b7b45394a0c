/*
 * Ties a texture to its file name and sampling modes. Load and the two mode setters push the
 * slot's modes onto the texture, while SetTexture goes the other way and takes the modes that the
 * texture has. TextureFolderScope changes the folder list of the current texture cache for a while
 * and then puts back the text it found.
 */
#include "kit/engine/object/texture_slot.h"

#include "kit/engine/device/texture_cache.h"

namespace quorli {
namespace {

// Only an extension of up to three letters is cut.
std::string_view WithoutShortExtension(std::string_view name) {
  const size_t dot = name.rfind('.');
  // The length includes the dot: "wall.dds" gives 4 and is cut, "wall.jpeg" gives 5 and stays.
  return dot != std::string_view::npos && name.size() - dot <= 4 ? name.substr(0, dot) : name;
}

}  // namespace

bool TextureSlot::Load(const std::string& file_name) {
  RefPtr<DcTexture> texture =
      file_name.empty() ? nullptr : LoadTexture(WithoutShortExtension(file_name));
  if (!texture) return false;
  texture_ = std::move(texture);
  file_name_ = file_name;
  ApplyModes();
  return true;
}

void TextureSlot::SetTexture(RefPtr<DcTexture> texture) {
  texture_ = std::move(texture);
  file_name_ = texture_ ? texture_->name() : "";
  // Without a texture the modes stay, and the next Load applies them.
  if (!texture_) return;
  const bool clamps_v = texture_->address_v == TextureAddress::kClamp;
  if (texture_->address_u == TextureAddress::kClamp) {
    wrap_ = clamps_v ? Wrap::kClamp : Wrap::kClampU;
  } else {
    wrap_ = clamps_v ? Wrap::kClampV : Wrap::kRepeat;
  }
  filter_ = texture_->filter;
}

void TextureSlot::SetAddressMode(Wrap wrap) {
  wrap_ = wrap;
  ApplyModes();
}

void TextureSlot::SetFilterMode(TextureFilter filter) {
  filter_ = filter;
  ApplyModes();
}

// Unknown values are kept for saving, but don't reach the texture.
void TextureSlot::ApplyModes() {
  using enum TextureAddress;
  if (!texture_) return;
  if (wrap_ >= Wrap::kRepeat && wrap_ <= Wrap::kBorder) {
    // kClampU clamps only u and kClampV only v. kBorder clamps both, so SetTexture reads it back
    // as kClamp.
    texture_->address_u = wrap_ == Wrap::kRepeat || wrap_ == Wrap::kClampV ? kWrap : kClamp;
    texture_->address_v = wrap_ == Wrap::kRepeat || wrap_ == Wrap::kClampU ? kWrap : kClamp;
  }
  if (filter_ >= TextureFilter::kPoint && filter_ <= TextureFilter::kMipmap) {
    texture_->filter = filter_;
  }
}

int64_t TextureSlot::GetMemorySize() const { return texture_ ? texture_->GetMemorySize() : 0; }

bool TextureSlot::Serialize(TextForm form) {
  std::string_view text = form.node().value();
  // The element's text gives the name first, and a "FileName" field replaces it. The modes are
  // read before Load, which applies them.
  std::string name(form.saving() ? file_name_ : TakeWord(text));
  form.Field("AddressMode", wrap_);
  form.Field("FilterMode", filter_);
  form.Field("FileName", name);
  return form.saving() || Load(name);
}

// --- TextureFolderScope ---

TextureFolderScope::TextureFolderScope(std::string_view folders, Mode mode) {
  TextureCache* cache = TextureCache::Current();
  if (!cache) return;
  outer_folders_ = cache->GetFolderText();
  // Appending "b" to "a" gives "a;b". Nested scopes must end in reverse order, as each restores
  // what it found.
  cache->SetFolderText((mode == Mode::kAppend ? outer_folders_ + ';' : "") + std::string(folders));
}

TextureFolderScope::~TextureFolderScope() {
  if (TextureCache* cache = TextureCache::Current()) cache->SetFolderText(outer_folders_);
}

}  // namespace quorli
