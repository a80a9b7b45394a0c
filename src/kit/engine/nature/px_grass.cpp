/*
 * Makes a GrassField usable as an effect that is stored as text and placed in a scene. The form
 * holds the settings and the name of a blade file, which holds the matrices. Settings must be in
 * place before the blades are loaded, because the field bakes shape and texture rectangle into its
 * vertices.
 */
#include "kit/engine/nature/px_grass.h"

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/device/dx_device.h"
#include "kit/engine/nature/dc_terrain.h"
#include "kit/engine/scene/area.h"

namespace quorli {
namespace {

bool IsFileName(const std::string& name) { return name.size() > 3; }

}  // namespace

PxGrass::PxGrass(const PxGrass& other)
    : PxTexEffect(other), alpha_test(other.alpha_test), blade_file_(other.blade_file_) {
  // The copy takes no blades along; it has to load them from the file itself.
  field_->settings = other.field_->settings;
}

bool PxGrass::SerializeCommon(TextForm form) {
  PxTexEffect::SerializeCommon(form);
  GrassBladeShape& shape = field_->settings.shape;
  form.Field("Type", shape.type);
  form.Field("GRS", blade_file_);
  form.Field("BladeWidth", shape.blade_width);
  form.Field("BladeHeight", shape.blade_height);
  form.Field("AlphaTest", alpha_test);
  form.Field("Offset", shape.offset);
  form.Field("IsLit", field_->settings.is_lit);
  return true;
}

void PxGrass::SerializeProperties(TextForm form) {
  PxTexEffect::SerializeProperties(form);
  form.Field("WaveDir", field_->settings.wave_dir);
  form.Field("WaveFreq", field_->settings.wave_freq);
  if (!form.saving()) PassOnTextureRectangle();
}

void PxGrass::PassOnTextureRectangle() {
  field_->settings.shape.uv_origin = uv_offset;
  field_->settings.shape.uv_size = uv_size;
}

void PxGrass::SetScene(WorldBase* world) {
  PxTexEffect::SetScene(world);
  if (!world) return field_->Clear();
  ReloadGrass();
  // Comes after the reload, since it sets the normals of the blades that are already there.
  if (const auto* terrain = dynamic_cast<DcTerrain*>(world)) field_->AlignToTerrain(*terrain);
}

void PxGrass::Render() {
  if (!IsMainView()) return;
  const DxStateGuard outer_states;
  if (!BeginRender()) return;
  DxDevice& device = GetDxDevice();
  device.SetRenderState(RenderState::kAlphaTest, alpha_test != 0);
  // Without the alpha test, writing depth would let a blade's clear parts hide what is drawn
  // behind it later.
  device.SetRenderState(RenderState::kDepthWrite, alpha_test != 0);
  device.SetAlphaTest(CompareFunc::kGreater, alpha_test);
  field_->Render();
  EndRender();
}

ResourceStats PxGrass::GetResourceStats() const {
  return PxTexEffect::GetResourceStats() += field_->GetResourceStats();
}

bool PxGrass::LoadGrass(std::string file) {
  // Cleared before anything can fail, so a failed load leaves an empty field. The new name is kept
  // even when its file can't be read.
  field_->Clear();
  if (!IsFileName(file)) return false;
  blade_file_ = std::move(file);
  const std::optional<std::string> bytes = ReadWholeFile(blade_file_);
  if (!bytes) return false;
  const auto matrices = ReadBladeFile(*bytes);
  if (!matrices) {
    DebugLog("PxGrass: the blade file %s is damaged", blade_file_.c_str());
    return false;
  }
  // Has to precede AddBlades, which bakes the rectangle into the vertices.
  PassOnTextureRectangle();
  return field_->AddBlades(*matrices);
}

bool PxGrass::SaveGrass(std::string file) {
  if (!IsFileName(file) || !SaveFileAtomically(file, WriteBladeFile(field_->LiveMatrices()))) {
    return false;
  }
  // Reached only once the file is written, so a failed save keeps the old name.
  blade_file_ = std::move(file);
  return true;
}

}  // namespace quorli
