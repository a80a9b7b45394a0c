#pragma once

#include <vector>

#include "app/screens/chat/messages/message_painter.h"
#include "app/screens/posts/board/post_item.h"
#include "app/screens/posts/file_plate.h"

namespace quorli {

// Draws PostItems as cards: who and when, the body, files, and a footer with the likes. The
// layout's hidden controls stand where a first post would have them.
class PostPainter final : public MessagePainter {
 public:
  explicit PostPainter(KW_Project& project);

  bool names_channels = false;  // among the posts of several

  void Measure(MessageItem& item) const override;
  void Draw(MessageItem& item, const Rect& place, bool is_pressed) const override;
  std::vector<MessageArea> GetAreas(MessageItem& item, const Rect& place) const override;

  // Between two cards.
  int GetGap() const;

 private:
  int GetMaxPictureHeight() const override;
  Size GetMissingPictureSize(int widest) const override;

  void BuildStockLinks(PostItem& item) const;
  std::string GetName(const PostItem& item) const;
  // These are in the window.
  Rect GetFilePlace(const PostItem& item, const Rect& place, size_t index) const;
  Point GetStockLinksOrigin(const PostItem& item, const Rect& place) const;

  void DrawUnreadLine(const Rect& place) const;
  // `shift` is how far below the layout's place the controls are drawn.
  void DrawHeader(const PostItem& item, int shift) const;
  void DrawPlates(PostItem& item, const Rect& place) const;
  void DrawFooter(const PostItem& item, int shift) const;
  void DrawLikes(const Post& post, int shift) const;

  const FilePlate file_plate_;
  KW_Control* const background_;  // the hidden controls are placed relative to its top
  KW_Control* const card_;
  KW_Label* const name_;
  KW_Label* const time_;
  KW_Label* const unread_;
  KW_Control* const bookmark_;
  KW_Control* const more_;
  const std::vector<KW_Control*> offer_;  // the plate first
  KW_Control* const footer_;
  KW_Control* const like_button_;
  KW_Control* const like_icon_;
  KW_Control* const liked_icon_;
  KW_Label* const like_label_;
  const std::vector<KW_Control*> reply_;  // the area that can be pressed first
  KW_Control* const emoji_;
  KW_Label* const like_count_;
};

}  // namespace quorli
