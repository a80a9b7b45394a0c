#pragma once

namespace quorli {

// What the photo editor does with the pointer. A tool's button is "FuncButton" and its number + 1.
enum class PhotoTool { kView = -1, kCrop, kPen, kLine, kArrow, kRectangle, kText, kSticker, kMove };

inline constexpr PhotoTool kDrawingTools[] = {
    PhotoTool::kPen,  PhotoTool::kLine,    PhotoTool::kArrow, PhotoTool::kRectangle,
    PhotoTool::kText, PhotoTool::kSticker, PhotoTool::kMove};

inline bool IsDrawingTool(PhotoTool tool) { return tool >= PhotoTool::kPen; }

}  // namespace quorli
