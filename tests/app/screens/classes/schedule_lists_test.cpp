/*
 * Fills a store with classes and tickets and checks which of them the class calendar and the
 * ticket list show, and what a click or key on them opens. A typical test adds its data, opens the
 * screen and then looks for captions on the desktop. Where a click asks the server first, the test
 * supplies the reply by call name right after it, and only then looks for the result. The
 * fixture's class_ is moved to the present, so other classes are placed relative to the moment of
 * the run.
 */
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/screens/classes/schedule_captions.h"
#include "app/screens/classes/schedule_list_ui.h"
#include "app/screens/classes/schedule_ticket_list_ui.h"
#include "tests/app/screens/classes/class_fixture.h"
#include "tests/support/sight.h"
#include "texts/classes.h"

namespace quorli {
namespace {

class ScheduleListsTest : public ClassTest {
 protected:
  ScheduleListsTest() {
    page_.SetVisible(false);
    class_->start_time = LocalTimeNow();
  }
  bool Sees(const std::string& text) {
    // The search starts at the desktop, so text of a dialog or of another screen in sight counts
    // as well.
    return FindInSight(stage_.manager().desktop(), text, Wish::kSee).has_value();
  }
  void AddExpiredRecording(const std::string& name) {
    // Seventy days have passed and the ticket is good for seven, so the recording has run out
    // whenever the test runs.
    const RefPtr<Schedule> old = AddClass("old", name, -24 * 70);
    old->status = ScheduleStatus::kRecorded;
    old->price = 500;
    old->valid_days = 7;
    AddTicket(*old);
  }
};

TEST_F(ScheduleListsTest, TheCalendarHasTheMonthAndWhatElseCanBeBooked) {
  // No month is longer than 31 days, so forty days ahead is a later month on any date.
  AddClass("s2", "以後的課", 24 * 40);
  // This class and the next are placed in the present, so it is the status or the channel, not the
  // date, that keeps them out.
  AddClass("s3", "取消的課", 0)->status = ScheduleStatus::kClosed;
  AddClass("s4", "別人的課", 0)->channel_id = "8";
  AddClass("s5", "上過的課", -24 * 70)->status = ScheduleStatus::kRecorded;
  AddClass("s6", "沒開成的課", -24 * 70);
  auto& list = Open<ScheduleListUI>();
  EXPECT_TRUE(Sees(class_->name) && Sees("以後的課"));
  for (const char* name : {"取消的課", "別人的課", "上過的課", "沒開成的課"})
    EXPECT_FALSE(Sees(name));
  EXPECT_EQ(list.GetBars()->buttons.size(), 1u) << "only managers plan classes";

  // The button switches to one month at a time, so the class forty days ahead, seen a moment ago,
  // drops out.
  list.SendEvent(UIEventId::kOptionButtonClicked, static_cast<int>(OptionButton::kList));
  EXPECT_FALSE(Sees("以後的課"));
  // The previous month begins at most 61 days ago, so the classes from seventy days back cannot
  // fall into it.
  Click("CalPrevPanel");
  EXPECT_TRUE(Sees(GetText(Text::NoClassesThisMonth)));
  Click("CalNextPanel");
  Click(class_->name);
  EXPECT_TRUE(FindShown("ScheduleEditUI"));
}

TEST_F(ScheduleListsTest, TheKeysTurnMonthsAndReachTheClasses) {
  const std::tm today = LocalTimeNow();
  auto& list = Open<ScheduleListUI>();
  KW_Control& next = *list.Require("CalNextPanel");
  next.SetFocus();
  for (int i = 0; i < 12; ++i) Do("key=enter");
  EXPECT_TRUE(next.focused());
  // Twelve months on is the same month a year later. tm_year counts from 1900 and tm_mon from 0,
  // so March 2024 (124 and 2) must give 2025 and 3.
  EXPECT_TRUE(Sees(GetText(Text::YearAndMonth, today.tm_year + 1901, today.tm_mon + 1)));
  // Left moves to the control for earlier months; twelve presses there return to the current
  // month, where class_ can be reached with down.
  Do("key=left");
  for (int i = 0; i < 12; ++i) Do("key=enter");
  Do("key=down");
  Do("key=enter");
  stage_.Wait(0.6f);
  EXPECT_TRUE(FindShown("ScheduleEditUI"));
}

TEST_F(ScheduleListsTest, TheCalendarOfOneChannelLeavesTheClassesOfOthersInTheStore) {
  AddClass("s2", "別處的課", 0)->channel_id = "8";
  auto& list = MakeChild<ScheduleListUI>(page_);
  list.SetChannel(channel_);
  list.SetActive(true);
  // The answer carries no classes and stands for the whole list of this channel, so s1 is dropped
  // while s2 of channel 8 stays.
  Answer("getScheduleList");
  EXPECT_FALSE(store_.schedules.FindById("s1"));
  EXPECT_TRUE(store_.schedules.FindById("s2"));
}

TEST_F(ScheduleListsTest, TicketsOpenTheirClassUnlessTheyHaveExpired) {
  AddTicket(*class_);
  AddExpiredRecording("過期的課");
  AddClass("s2", "沒有票的課", 1);
  store_.channels.RemoveById(channel_->id);  // a ticket is enough
  Open<ScheduleTicketListUI>();
  EXPECT_FALSE(Sees("沒有票的課"));
  Click("過期的課");
  EXPECT_EQ(ReadMessage(), GetText(Text::RecordingExpired));
  Click(class_->name);
  // The class is fetched afresh before its screen opens, so without this answer the click leads
  // nowhere.
  Answer("getSchedule");
  stage_.Wait(1);
  EXPECT_TRUE(FindShown("ScheduleEditUI"));
}

TEST_F(ScheduleListsTest, ATicketNamesItsLastDayOnlyWhenThereIsARecording) {
  class_->status = ScheduleStatus::kRecorded;
  class_->price = 500;
  class_->valid_days = 7;
  AddTicket(*class_);
  for (const char* const film : {"", "https://example.com/film.mp4"}) {
    class_->vod_url = film;
    Open<ScheduleTicketListUI>();
    EXPECT_EQ(Sees("可以看到"), *film != 0) << film;
  }
}

TEST_F(ScheduleListsTest, WhatWasPaidForIsListedAlsoWhenTheServerTellsNothingOfTheClass) {
  for (const auto& [name, status] :
       {std::pair("付過的課", TicketStatus::kPaid), {"沒付的課", TicketStatus::kUnpaid}}) {
    const auto ticket = MakeRef<ScheduleTicket>();
    // No class with this id is in the store, so name, channel and time on the screen can come only
    // from the ticket.
    ticket->id = ticket->schedule_id = ticket->schedule_name = name;
    ticket->channel_name = "別的社群";
    ticket->start_time = AddSeconds(LocalTimeNow(), 3600);
    ticket->cost = 500;
    ticket->status = status;
    store_.schedule_tickets.Add(ticket);
  }
  Open<ScheduleTicketListUI>();
  for (const std::string& text : {std::string("付過的課"), std::string("別的社群"),
                                  FormatScheduleMoment(store_.schedule_tickets.At(0)->start_time)})
    EXPECT_TRUE(Sees(text)) << text;
  EXPECT_FALSE(Sees("沒付的課")) << "an order";
  Click("付過的課");
  // The refusal means that the class never arrives; the channel in the message is therefore the
  // name kept in the ticket.
  Answer("getSchedule", R"("state":10)");
  EXPECT_EQ(ReadMessage(), GetText(Text::JoinForFreeTicket, "別的社群"));
}

TEST_F(ScheduleListsTest, AManagerSeesTheClassesThatWereHeldOnce) {
  BecomeOwner();
  // No ticket is added: for a manager, having been held is enough, and class_ stays out because it
  // is not recorded.
  AddClass("s2", "上過的課", -24)->status = ScheduleStatus::kRecorded;
  Open<ScheduleTicketListUI>();
  EXPECT_TRUE(Sees("上過的課"));
  EXPECT_FALSE(Sees(class_->name));
}

}  // namespace
}  // namespace quorli
