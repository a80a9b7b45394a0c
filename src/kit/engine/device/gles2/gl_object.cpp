/*
 * Keeps track of the GL names that objects own, so that each is deleted only in the context that
 * made it. Create enters the current context and registers the object as living; Delete frees the
 * name at once or, away from that context, leaves it among the orphans for the next EnterContext.
 * A marker shader tells whether the context is still the same. One mutex guards all of this, and
 * as it isn't recursive, Create calls Delete and EnterContext before locking it.
 */
#include "kit/engine/device/gles2/gl_object.h"

#include <cstring>
#include <mutex>
#include <set>
#include <utility>
#include <vector>

namespace quorli {
namespace {

using enum GlObject::Kind;

// A new context hands out the old names again, to the 2D painter for instance. A shader with this
// text, never compiled, tells whether the current context is still the one that knows ours.
constexpr char kMarkerText[] = "// engine";

struct Registry {
  std::mutex mutex;
  GLuint marker = 0;
  std::set<GlObject*> living;
  std::vector<std::pair<GlObject::Kind, GLuint>> orphans;  // Dropped away from the context.
};

// Never destroyed: resources may outlive any other static object.
Registry& GetRegistry() {
  static auto* const registry = new Registry;
  return *registry;
}

bool IsMarkedContextCurrent(GLuint marker) {
  // Asking for the source of a name that is no shader would raise a GL error.
  if (!marker || !glIsShader(marker)) return false;
  // One character more than the marker needs, so that a longer text isn't cut to an equal one.
  char text[sizeof kMarkerText + 1] = "";
  glGetShaderSource(marker, sizeof text, nullptr, text);
  return std::strcmp(text, kMarkerText) == 0;
}

GLuint CreateMarker() {
  const GLuint marker = glCreateShader(GL_VERTEX_SHADER);
  const char* text = kMarkerText;
  glShaderSource(marker, 1, &text, nullptr);
  return marker;
}

void DeleteName(GlObject::Kind kind, GLuint name) {
  switch (kind) {
    case kBuffer:
      return glDeleteBuffers(1, &name);
    case kTexture:
      return glDeleteTextures(1, &name);
    case kRenderbuffer:
      return glDeleteRenderbuffers(1, &name);
    case kFramebuffer:
      return glDeleteFramebuffers(1, &name);
    case kShader:
      return glDeleteShader(name);
    case kProgram:
      return glDeleteProgram(name);
  }
}

GLuint CreateName(GlObject::Kind kind, GLenum shader_type) {
  GLuint name = 0;
  if (kind == kBuffer) glGenBuffers(1, &name);
  if (kind == kTexture) glGenTextures(1, &name);
  if (kind == kRenderbuffer) glGenRenderbuffers(1, &name);
  if (kind == kFramebuffer) glGenFramebuffers(1, &name);
  if (kind == kShader) name = glCreateShader(shader_type);
  if (kind == kProgram) name = glCreateProgram();
  return name;
}

}  // namespace

void GlObject::Create(GLenum shader_type) {
  Delete();
  if (!EnterContext()) return;
  Registry& registry = GetRegistry();
  const std::lock_guard guard(registry.mutex);
  name_ = CreateName(kind_, shader_type);
  if (name_) registry.living.insert(this);
}

void GlObject::Delete() {
  Registry& registry = GetRegistry();
  const std::lock_guard guard(registry.mutex);
  if (!name_) return;
  registry.living.erase(this);
  if (IsMarkedContextCurrent(registry.marker)) {
    DeleteName(kind_, name_);
  } else {
    registry.orphans.emplace_back(kind_, name_);
  }
  name_ = 0;
}

bool GlObject::EnterContext() {
  // GL returns null here when the thread has no current context.
  if (!glGetString(GL_VERSION)) return false;
  Registry& registry = GetRegistry();
  const std::lock_guard guard(registry.mutex);
  if (IsMarkedContextCurrent(registry.marker)) {
    for (const auto& [kind, name] : registry.orphans) DeleteName(kind, name);
  } else {
    // The names are dropped without deletion, because in the new context they may belong to
    // something else. For the same reason the orphans are cleared below in both cases.
    for (GlObject* object : std::exchange(registry.living, {})) object->name_ = 0;
    registry.marker = CreateMarker();
  }
  registry.orphans.clear();
  return true;
}

void GlObject::DeleteAll() {
  Registry& registry = GetRegistry();
  const std::lock_guard guard(registry.mutex);
  // Everything becomes an orphan first. If the context isn't current, the names then wait for
  // EnterContext.
  for (GlObject* object : std::exchange(registry.living, {})) {
    registry.orphans.emplace_back(object->kind_, std::exchange(object->name_, 0));
  }
  if (!IsMarkedContextCurrent(registry.marker)) return;
  for (const auto& [kind, name] : std::exchange(registry.orphans, {})) DeleteName(kind, name);
  glUseProgram(0);  // A program in use would outlive its deletion.
  // Without a marker, the next EnterContext starts afresh with a new one.
  glDeleteShader(std::exchange(registry.marker, 0));
}

}  // namespace quorli
