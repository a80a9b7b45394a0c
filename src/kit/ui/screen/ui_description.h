#pragma once

#include <vector>

namespace quorli {

class DocNode;
class UI;
class UIManager;

// Lists of screens in documents: a "UIList" node with a description of each, named by its class.
void WriteUIList(const std::vector<UI*>& screens, DocNode& node);
// The screens that could be made, open and hidden.
std::vector<UI*> ReadUIList(const DocNode& node, UIManager& manager);

}  // namespace quorli
