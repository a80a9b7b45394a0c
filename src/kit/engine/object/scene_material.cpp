/*
 * Puts a scene's own values over the materials of a mesh or world. Each override reads its fixed
 * part in Serialize and the part that tracks can drive in SerializeValues, and ApplyTo then writes
 * the values that its flags turn on into a render material. MaterialList owns the overrides:
 * Update runs their tracks, which write back into the overrides' own fields, and ApplyTo then
 * carries the result to the copies that are drawn.
 */
#include "kit/engine/object/scene_material.h"

#include <algorithm>

#include "kit/base/random.h"

namespace quorli {

// --- SceneMaterial ---

void SceneMaterial::Serialize(TextForm form) {
  form.Field("Name", name);
  form.Field("RefMaterial", ref_material);
  // Has to come before the slots and SerializeValues, because it replaces the whole word and they
  // set or clear single bits in it.
  form.Field("Flags", flags);
  SerializeSlot(form, "Texture0", 0, kBaseTexture);
  SerializeSlot(form, "Texture1", 1, kLayerTexture);
  if (const auto child = form.Child("Tracks", tracks.HasTracks())) tracks.Serialize(*child);
  if (!form.saving() || alpha_test_threshold > 0) {
    form.Field("AlphaTestThreshold", alpha_test_threshold);
  }
}

void SceneMaterial::SerializeSlot(TextForm form, std::string_view element, int slot, Flag flag) {
  // Reading starts from an empty slot, so the flag ends up set only if a texture was really
  // loaded, whatever "Flags" said.
  if (!form.saving()) {
    slots[slot].SetTexture(nullptr);
    flags &= ~flag;
  }
  const auto child = form.Child(element, slots[slot].texture().IsSet());
  if (child && slots[slot].Serialize(*child) && !form.saving()) flags |= flag;
}

void SceneMaterial::SerializeValues(TextForm form) {
  // Reading a colour switches the override on, so one that doesn't count isn't written.
  if (!form.saving() || flags & kColor) {
    // Tracks come through here as well: one that drives only "Opacity" also brings in the colour,
    // which is white unless it was set.
    if (form.Field("Color", color)) flags |= kColor;
    if (form.Field("Opacity", opacity)) flags |= kColor;
  }
  form.Field("uvOffset0", uv_offset0);
  form.Field("uvOffset1", uv_offset1);
  form.Field("BlendFactor", blend_factor);
}

void SceneMaterial::ApplyTo(RenderMaterial& material, bool with_offsets) const {
  if (flags & kColor) material.SetColour(color, opacity);
  if (flags & kBaseTexture) ApplyBaseTextures(material);
  if (auto* layered = dynamic_cast<LayeredMaterial*>(&material); layered && flags & kLayerTexture) {
    ApplyLayers(*layered);
  }
  if (with_offsets && flags & kBaseOffset) material.SetUVOffset(0, {uv_offset0.x, uv_offset0.y});
  if (with_offsets && flags & kLayerOffset) material.SetUVOffset(1, {uv_offset1.x, uv_offset1.y});
  // These two are set without a flag of their own, so even an override with no flags replaces
  // them. A threshold of 0.5 gives 127.5 before it is stored, and anything above 1 counts as 1.
  material.depth_write = !(flags & kNoDepthWrite);
  material.alpha_ref = alpha_test_threshold > 0 ? std::min(alpha_test_threshold, 1.f) * 255 : 0;
}

void SceneMaterial::ApplyBaseTextures(RenderMaterial& material) const {
  auto& textures = material.textures;
  if (slots[0].texture()) textures[0] = slots[0].texture();
  // Keeps the textures without gaps. With a base texture and only slot 3 filled, slot 3 goes to
  // index 1 and index 2 is emptied.
  const int next = textures[0] ? 1 : 0;
  const bool has_first = slots[2].texture().IsSet();
  textures[next] = slots[has_first ? 2 : 3].texture();
  textures[next + 1] = has_first ? slots[3].texture() : nullptr;
}

void SceneMaterial::ApplyLayers(LayeredMaterial& material) const {
  auto& layers = material.layers;
  layers[0].texture = slots[1].texture();
  layers[0].mask.Release();
  layers[0].factor = blend_factor;
  material.light_after_layers = !(flags & kLightBeforeLayers);
  material.ignore_layer_factor = !(flags & kBlendLayer);

  // The layers are packed too: an empty slot 4 leaves the index to slot 5. The loop may write only
  // layers[next], so the one after it is emptied first, or a texture of the mesh's own material
  // could stay there.
  int next = layers[0].texture ? 1 : 0;
  layers[next + 1].texture.Release();
  for (const auto& [slot, offset_flag] : {std::pair{4, kSlot4Offset}, {5, kSlot5Offset}}) {
    layers[next].texture = slots[slot].texture();
    if (!layers[next].texture) continue;
    layers[next].tex_coord_set = layers[0].tex_coord_set;
    ++next;
    // UV offset 0 belongs to the base, so layer n uses offset n + 1; next has already been raised
    // here.
    if (flags & offset_flag) material.SetUVOffset(next, {uv_offset1.x, uv_offset1.y});
  }
}

// --- MaterialList ---

MaterialList& MaterialList::operator=(const MaterialList& other) {
  materials_ = other.materials_;
  StartAtRandomTime();
  return *this;
}

void MaterialList::StartAtRandomTime() { time_ = RandomInt() * 0.1f; }

bool MaterialList::Remove(const SceneMaterial& material) {
  // Compares addresses, so the argument must be an element of materials() and not a copy. Erasing
  // moves the later elements, and references to them then show another material.
  const auto place =
      std::ranges::find_if(materials_, [&](const auto& listed) { return &listed == &material; });
  if (place == materials_.end()) return false;
  materials_.erase(place);
  return true;
}

void MaterialList::Serialize(TextForm form) {
  const auto serialize = [](SceneMaterial& material, TextForm element) {
    material.Serialize(element);
    material.SerializeValues(element);
  };
  if (form.saving()) {
    for (SceneMaterial& material : materials_) serialize(material, form.Append("Material"));
    return;
  }
  Clear();
  form.ForEach("Material", [&](const DocNode& node) {
    serialize(materials_.emplace_back(), TextForm::Reading(node));
  });
  // Nothing else starts a material, so it plays also without AutoPlay.
  for (SceneMaterial& material : materials_) material.tracks.Start();
  StartAtRandomTime();
}

void MaterialList::Update(float seconds) {
  for (SceneMaterial& material : materials_) material.tracks.Update(seconds, material);
  time_ += seconds;
}

void MaterialList::ApplyTo(MaterialSpan copies, bool with_offsets) const {
  for (const SceneMaterial& material : materials_) {
    // A negative index becomes a huge unsigned number and fails the range check. If two overrides
    // name the same material, the later one is applied on top.
    const size_t index = material.ref_material;
    if (index < copies.size()) material.ApplyTo(*copies[index], with_offsets);
  }
}

}  // namespace quorli
