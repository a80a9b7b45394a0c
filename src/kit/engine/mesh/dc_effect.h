#pragma once

#include <string>
#include <string_view>

#include "kit/engine/device/dx_resource.h"

namespace quorli {

class RenderMaterial;

// An effect in the form that a device runs.
class CompiledEffect : public RefCountable {
 public:
  virtual bool Begin() = 0;
};

// Takes the place of a material's own set-up; triangles whose effect doesn't begin aren't drawn.
// No device here compiles effect files, so only a subclass that overrides Compile ever begins.
class DcEffect : public DxResource {
 public:
  explicit DcEffect(std::string file_name = {}, std::string directory = {})
      : file_name_(std::move(file_name)), directory_(std::move(directory)) {}
  // Shares the compiled effect and the file name, but not the directory.
  DcEffect(const DcEffect& other)
      : DxResource(other), file_name_(other.file_name_), compiled_(other.compiled_) {}

  virtual RefPtr<DcEffect> Clone() const { return MakeRef<DcEffect>(*this); }
  virtual std::string_view GetTypeName() const { return "DcEffect"; }

  // Loads the file the first time.
  bool Begin(const RenderMaterial& material);
  void End() {}

  // Tries once only.
  bool Load();
  bool LoadFile(const std::string& file_name);

 protected:
  virtual RefPtr<CompiledEffect> Compile(std::string_view source) { return nullptr; }
  virtual bool BindParameters(CompiledEffect&, const RenderMaterial&) { return true; }

 private:
  std::string file_name_;
  std::string directory_;
  RefPtr<CompiledEffect> compiled_;
  bool load_attempted_ = false;
};

}  // namespace quorli
