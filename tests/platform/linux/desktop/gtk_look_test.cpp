/*
 * Shows hosts in a GTK label at many widths and checks that a shortened one can't pass for
 * another. What is left of a name must begin where a name of the host begins, and a visible end
 * must be whole names.
 */
#include "platform/linux/desktop/gtk_look.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/linux/desktop/gtk_host.h"
#include "tests/platform/linux/desktop_session.h"

namespace quorli {
namespace {

TEST(GtkLookTest, NoHostIsCutToTheEndOfAnother) {
  DesktopSession::Get();
  ASSERT_TRUE(GtkHost::Init());
  GtkWidget* const label = gtk_label_new("");
  g_object_ref_sink(label);
  const std::string name(40, 'z');
  for (const std::string& host : {std::string("www.mybank.example"), name + "-mybank.example",
                                  name + ".www.mybank.example:80", name + "." + name + ".example",
                                  std::string("127.0.0.1:8080"), name}) {
    for (int width = 0; width < 1000; width += 7) {
      ShowHost(label, host, width);
      const std::string shown = gtk_label_get_text(GTK_LABEL(label));
      int needed = 0;
      gtk_widget_get_preferred_width(label, nullptr, &needed);
      const std::string cut = "…";
      // The dot put before both sides lets the rest match only at the start of a name.
      if (shown.ends_with(cut)) {  // not even its last name fits
        EXPECT_TRUE(("." + host).find("." + shown.substr(0, shown.size() - cut.size())) !=
                    host.npos);
        continue;
      }
      EXPECT_LE(needed, width) << host;
      if (shown == host) continue;
      const size_t start = shown.find(cut);
      const std::string end = shown.substr(start + cut.size());
      EXPECT_TRUE(host.ends_with(start == 0 ? "." + end : end)) << shown;
      if (start > 0) {
        EXPECT_TRUE(end.starts_with('.') &&
                    ("." + host).find("." + shown.substr(0, start)) != host.npos)
            << shown;
      }
    }
  }
  g_object_unref(label);
}

}  // namespace
}  // namespace quorli
