#pragma once

#include <string>
#include <string_view>

namespace quorli {

class Call;

// What the asking user is to a channel, or to something in it. Each role includes those before it.
// The numbers are those of the view "my_role".
enum class Role {
  kOutsider = 0,
  kVisitor = 1,  // not a member, but the channel is public
  kMember = 2,
  kReader = 3,  // has paid or need not; for a class: may attend it
  kManager = 4,
};

// A kind of thing that a request names by its id.
struct Subject {
  std::string_view field;  // of the request
  // Finds the asker's role for the id ":_subject", 0 for an outsider, and nothing when there is no
  // such thing. The second column is whether the asker may also speak there.
  std::string_view role_query;

  // For calls that have the id in another field.
  constexpr Subject In(std::string_view other_field) const { return {other_field, role_query}; }
};

inline constexpr Subject kChannel{"channel_sn",
                                  "SELECT role, speaks FROM my_role WHERE channel_id = :_subject"};

// Who may make a call. The backend checks it before the call runs.
class Access {
 public:
  constexpr Access(Role role, Subject subject) : role_(role), subject_(subject) {}

  // When the request leaves the id empty, the role is needed for this subject instead.
  constexpr Access OrElse(Subject fallback) const {
    Access access = *this;
    access.fallback_ = fallback;
    return access;
  }
  // When the request leaves the id empty, no role is needed.
  constexpr Access IfGiven() const { return OrElse({}); }
  // Others notice the call, so whoever is muted may not make it: they get this state.
  constexpr Access Speaking(int refusal = 10) const {
    Access access = *this;
    access.muted_refusal_ = refusal;
    return access;
  }

  bool Allows(Call& call) const { return GetRefusal(call) == 0; }
  // Of what the request names, or else of who asks.
  const std::string& GetSubjectId(Call& call) const;
  // The state that refuses the call: there is no such thing, or the asker may not do that with it.
  // 0 when it is allowed.
  int GetRefusal(Call& call) const;

 private:
  const Subject& FindSubject(Call& call) const;

  Role role_;
  Subject subject_;
  Subject fallback_ = subject_;
  int muted_refusal_ = 0;  // 0 when the muted may do it, too
};

// The answer is the same for everybody, or the call checks a password or code by itself.
inline constexpr Access kPublic{Role::kOutsider, {}};
// The call's statements reach only the rows of asker(), directly or through a "my_" view.
inline constexpr Access kOwnData{Role::kOutsider, {}};

constexpr Access VisitorOf(Subject subject) { return {Role::kVisitor, subject}; }
constexpr Access MemberOf(Subject subject) { return {Role::kMember, subject}; }
constexpr Access ReaderOf(Subject subject) { return {Role::kReader, subject}; }
constexpr Access ManagerOf(Subject subject) { return {Role::kManager, subject}; }

}  // namespace quorli
