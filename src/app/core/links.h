#pragma once

#include <string>

namespace quorli {

class ContentData;

// Opens an address that someone has sent or written: a channel's page in the program, films and
// sounds in the player, documents and pages in the window, or with `outside` these in the system's
// browser. False when it wasn't opened, as is anything but a web address.
bool OpenLink(const std::string& address, bool outside = false);
// Shown inside the window, it has its name as the title. So is a PDF that isn't to be saved.
bool OpenFile(const ContentData& file, bool outside, bool may_save);
// One that the server has named for an order.
bool OpenPaymentPage(const std::string& address);

// The name of a file with the ending that it really has, behind its host when it isn't kept by this
// community.
std::string GetFileName(const ContentData& file);
// The same as a link.
std::string MarkupFile(const ContentData& file);

// Returns whether the web view may navigate there. Our server reports the result of a payment by
// such a navigation of the payment page.
bool AppFilterWebNavigation(const std::string& address);

}  // namespace quorli
