#pragma once

#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace quorli {

class CustomUI;
class KW_Control;

// The bands of a form or a dialog that can collapse. Each is a panel of the layout, with every
// control whose middle lies between the panel's top and bottom. The controls below follow, and the
// screen's anchor changes its height. Unlike a ListItemGroup, a section may grow with its fields
// and may change while the screen is hidden.
class FormSections {
 public:
  // For BindControls. The panels must not overlap.
  void Bind(CustomUI& screen, KW_Control& anchor, std::initializer_list<std::string_view> panels);

  // A collapsed section keeps its controls hidden: show, hide and resize them only while it is
  // open.
  void Show(std::string_view panel, bool shown);
  void CollapseAll();
  bool IsShown(std::string_view panel) const { return sections_.find(panel)->second.is_shown; }

 private:
  struct Member {
    KW_Control* control;
    // While the section is collapsed:
    int top = 0;  // below the panel's top
    int height = 0;
    bool was_visible = false;
  };
  struct Section {
    KW_Control* panel = nullptr;
    std::vector<Member> members = {};  // the panel is the first
    std::vector<KW_Control*> below = {};
    bool is_shown = true;
  };

  CustomUI* screen_ = nullptr;
  KW_Control* anchor_ = nullptr;
  std::map<std::string, Section, std::less<>> sections_;
};

}  // namespace quorli
