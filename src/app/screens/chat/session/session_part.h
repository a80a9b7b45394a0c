#pragma once

#include <string>
#include <vector>

#include "app/core/overlays/clipboard_menu_ui.h"
#include "app/core/screen/page_bars.h"
#include "app/screens/chat/messages/message_painter.h"

namespace quorli {

class ChatSessionUI;

// One feature of ChatSessionUI. The constructor runs in the screen's BindControls: it binds the
// part's controls and registers its handlers with the screen. A part owns its child screens.
class SessionPart {
 public:
  explicit SessionPart(ChatSessionUI& screen) : screen_(screen) {}
  SessionPart(const SessionPart&) = delete;
  SessionPart& operator=(const SessionPart&) = delete;
  virtual ~SessionPart() = default;

  // The screen has been shown, also after a child screen, or has got another room while shown.
  virtual void OnOpened() {}
  // The screen is about to leave its channel or room for another. It may be hidden.
  virtual void Reset() {}

  // These are offered to the parts in their order, until one returns true.
  virtual bool OnTap(const MessageHit& hit) { return false; }
  virtual bool OnLink(MessageItem& item, const std::string& link) { return false; }
  virtual bool OnBack() { return false; }

  // Buttons of the top bar. Call the screen's UpdateBars when they change.
  virtual void AddButtons(std::vector<BarButton>& buttons) {}
  // Entries of the menu of a message that is stored and not locked.
  virtual void AddMenuActions(const MessageHit& hit, ClipboardMenuUI::Actions& actions) {}
  // Places the part's bar at an edge of the list's area, and takes its height off that area. Call
  // the screen's FitToPage when the height changes.
  virtual void PlaceBar(Rect& area) {}

 protected:
  ChatSessionUI& screen_;
};

// Adds its parts to a screen; see session_parts.cpp.
void AddSessionParts(ChatSessionUI& screen);

}  // namespace quorli
