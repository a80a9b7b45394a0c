#pragma once

#include <source_location>
#include <string>

namespace quorli {

class CS_Lock;

// Shows which threads block each other. Once enabled it notes every place where a thread holds or
// awaits a CS_Lock. Nothing in the program turns it on: call Enable early in a run that hangs, and
// Dump from a thread that doesn't.
class LockTracer {
 public:
  // Starts with nothing noted.
  static void Enable();
  static void Disable();

  // Writes the places of all threads, newest first, and the deadlock that is among them, if any.
  // False when the file can't be written.
  static bool Dump(const std::string& path);

 private:
  friend class CS_Lock;

  // A lock calls these before it waits, once it is held and before it is left.
  static void Push(const CS_Lock& lock, const std::source_location& place);
  static void MarkHeld(const CS_Lock& lock);
  static void Pop(const CS_Lock& lock);
};

}  // namespace quorli
