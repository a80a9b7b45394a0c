#pragma once

#include <string>

#include "server/call.h"

namespace quorli {

// Who belongs to a community. Only the functions of this folder change that; the views that they
// and everybody else ask are in rights.cpp.

// How somebody may come into a community. Every further state refuses them: joinChannel answers it,
// and the program has a text for it in DescribeJoinRefusal.
enum class Entrance {
  kOpen = 1,     // at once
  kGuarded = 2,  // by paying, or by passing the community's check
  kBlocked = 7,
  kClosed = 11,  // nobody is left, or it isn't approved
};
// Whether somebody has a "subscription" or "place" in a community, or is a "member" or "reader".
bool Holds(Work& work, const std::string& channel, const std::string& uid, const std::string& what);
Entrance FindEntrance(Work& work, const std::string& channel, const std::string& uid);
bool MayComeIn(Entrance entrance);

// Makes somebody a member who has passed all checks, and refuses whom the entrance refuses. A guest
// of the owner need not pay.
void LetIn(Work& work, const std::string& channel, const std::string& uid, bool is_guest = false);
// Lets somebody with a new account into the communities that are open to newcomers.
void LetInNewcomer(Work& work, const std::string& uid);
// Asks the managers to let somebody in.
void AskToComeIn(Work& work, const std::string& channel, const std::string& uid,
                 const std::string& answer, const std::string& image);
void RejectApplicant(Work& work, const std::string& channel, const std::string& uid);

// However somebody goes, is put out or withdraws a request. What was paid for stays theirs until
// its time is over.
void EndMembership(Work& work, const std::string& channel, const std::string& uid);
// The asker goes. An owner stays while others are members, or have places in classes that are
// neither ended nor called off.
inline constexpr int kMembersStay = 5, kPlacesStay = 6;
void Leave(Work& work, const std::string& channel);
// Whoever is blocked is put out, and has nothing in the community until they are unblocked.
void Block(Work& work, const std::string& channel, const std::string& uid);
void Unblock(Work& work, const std::string& channel, const std::string& uid);

void MakeManager(Work& work, const std::string& channel, const std::string& uid);
void EndManagement(Work& work, const std::string& channel, const std::string& uid);
// The former owner stays a manager.
void MakeOwner(Work& work, const std::string& channel, const std::string& uid);
// The owner goes. The community passes to a manager, the oldest member, or else somebody who has
// paid or has a place and is away. Without any of them it is closed.
void EndOwnership(Work& work, const std::string& channel);

}  // namespace quorli
