#pragma once

#include <string>

namespace quorli {

// The programs that the user has chosen for such things. False when there is no way to ask for
// them; when they don't open it, the user is told, and may save it if it is a file.

// For web addresses only.
bool OpenBrowser(const std::string& address);
bool ComposeMail(const std::string& to, const std::string& subject, const std::string& body);
// The same for a "mailto:" link. It can't attach files.
bool OpenMailLink(const std::string& link);

}  // namespace quorli
