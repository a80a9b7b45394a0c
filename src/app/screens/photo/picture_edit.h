#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "kit/base/geometry.h"
#include "kit/base/tasks/async_task.h"
#include "kit/graphics/pixel_buffer.h"

namespace quorli {

// Changes what a picture's file holds, step by step on a thread of its own, and keeps the outcome
// in a new file.
class PictureEdit {
 public:
  // The picture has to have that size still.
  void Begin(const std::string& file, Size size);
  using Step = std::function<PixelBuffer(PixelBuffer)>;
  void Add(Step step);
  // The function gets the new file on the main thread, or an empty text when anything failed.
  void Save(std::function<void(const std::string& file)> on_saved);
  void Cancel() { picture_ = nullptr; }

 private:
  std::string file_;
  // Belongs to the worker; empty when the file can't be read.
  std::shared_ptr<std::optional<PixelBuffer>> picture_;
  TaskScheduler worker_;
};

}  // namespace quorli
