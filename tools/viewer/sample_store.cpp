/*
 * Keeps one signed-in store and its scripted server as a pair, made on the first GetSampleStore
 * and kept until DropSampleStore.
 */
#include "tools/viewer/sample_store.h"

#include "kit/base/tasks/async_task.h"
#include "tests/support/scripted_server.h"

namespace quorli {
namespace {

struct SampleStore {
  SampleStore() {
    store.signIn(AuthType::kMember, "ting@example.com", "secret12");
    server.Answer("signIn", R"("uid":"1000000001","otp":"otp1","key":"key1","is_nimbra_member":1)");
    server.Answer("searchChannels");
    store.user.name = "許庭瑜";
  }

  // Declared before the store that uses it as its connection, so it is built first and destroyed
  // last.
  ScriptedServer server;
  GameCenter store{GameCenter::Host{.connection = server}};
};

std::unique_ptr<SampleStore>& TheSampleStore() {
  static std::unique_ptr<SampleStore> sample;
  return sample;
}

}  // namespace

GameCenter& GetSampleStore() {
  if (!TheSampleStore()) TheSampleStore() = std::make_unique<SampleStore>();
  return TheSampleStore()->store;
}

void AnswerSampleCall(const std::string& call, const std::string& members) {
  // Needs an earlier GetSampleStore, as this doesn't make the store.
  TheSampleStore()->server.Answer(call, members);
}

void DropSampleStore() { TheSampleStore().reset(); }

}  // namespace quorli
