#pragma once

#include <string>
#include <vector>

namespace quorli {

class DocNode;
class UI;
class UIManager;

// Lists of screens in documents: a "UIList" node with a description of each, named by its class.
void WriteUIList(const std::vector<UI*>& screens, DocNode& node);
// The screens that could be made, open and not yet drawn.
std::vector<UI*> ReadUIList(const DocNode& node, UIManager& manager);

// Such a list as a file of its own. Loading closes the listed screens and lists the new ones; a
// file that can't be read changes nothing.
bool SaveUIListFile(const std::vector<UI*>& screens, const std::string& path);
bool LoadUIListFile(const std::string& path, UIManager& manager, std::vector<UI*>* screens);

}  // namespace quorli
