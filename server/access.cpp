/*
 * Looks up the asker's role for the subject that a call names, or for the fallback when that id is
 * empty, and turns it into a refusal state or 0.
 */
#include "server/access.h"

#include "server/call.h"

namespace quorli {

const Subject& Access::FindSubject(Call& call) const {
  return call.Get(subject_.field).empty() ? fallback_ : subject_;
}

const std::string& Access::GetSubjectId(Call& call) const {
  const std::string& id = call.Get(FindSubject(call).field);
  return id.empty() ? call.asker : id;
}

int Access::GetRefusal(Call& call) const {
  const Subject& subject = FindSubject(call);
  if (subject.role_query.empty()) return 0;
  const std::string& id = call.Get(subject.field);
  Rows role = call.database.Find(subject.role_query, {{"_subject", id}});
  // Without an id nothing was looked for, so the answer isn't kNotFound.
  if (!role.Next()) return id.empty() ? kNotAllowed : kNotFound;
  if (static_cast<Role>(role.GetNumber(0)) < role_) return kNotAllowed;
  return muted_refusal_ != 0 && role.GetNumber(1) == 0 ? muted_refusal_ : 0;
}

}  // namespace quorli
