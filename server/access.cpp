#include "server/access.h"

#include "server/call.h"

namespace quorli {

bool Access::Allows(Call& call) const {
  const Subject& subject = call.Get(subject_.field).empty() ? fallback_ : subject_;
  if (subject.role_query.empty()) return true;
  Rows role = call.database.Find(subject.role_query, {{"_subject", call.Get(subject.field)}});
  return role.Next() && static_cast<Role>(role.GetNumber(0)) >= role_;
}

}  // namespace quorli
