/*
 * Checks the profile form: what may be saved, what happens to input when answers come late or get
 * lost, and how a photo goes along with the form. The fixture fills the signed-in user, shows it
 * and slides the form in over a page that collects notices. Editing begins with the edit button,
 * and the action button either raises a notice or sends modifyUserData, which the tests then
 * answer, refuse or lose. The last test is about the small card that tells a member's standing in
 * a channel.
 */
#include "app/screens/profile/profile_ui.h"

#include "app/core/screen/main_frame_ui.h"
#include "app/screens/chat/members/profile_lite_ui.h"
#include "kit/base/presets/lookup_presets.h"
#include "kit/graphics/image_file.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/controls/label.h"
#include "tests/app/core/screen_fixture.h"
#include "tests/app/screens/picking_dialog.h"
#include "tests/support/sight.h"
#include "tests/temporary_folder.h"
#include "texts/account.h"
#include "texts/common.h"
#include "texts/profile.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// Reads what the user is told in passing.
class Reader : public TestPage {
 public:
  // Returning false leaves the event unhandled, so listening in doesn't swallow it.
  bool OnEvent(const UIEvent& event) override {
    if (event.id == UIEventId::kNoticeRequested) notices.push_back(*event.Data<std::string>());
    return false;
  }
  // Empties the list while handing it over, so a check sees just the notices since the one before.
  std::vector<std::string> TakeNotices() { return std::exchange(notices, {}); }

  std::vector<std::string> notices;
};

class ProfileTest : public ScreenTest {
 protected:
  // The user's data is set before ShowUser, which copies it into the fields.
  ProfileTest() {
    SignIn();
    stage_.Wait(0.1f);
    store_.user.name = "小雪";
    store_.user.email = "xue@example.com";
    store_.user.gender = Gender::kFemale;
    profile_.ShowUser();
    page_.SlideOutTo(profile_);
    stage_.Wait(1);
  }
  // Pick installs a file dialog, and this takes it away again even if a test ends early.
  ~ProfileTest() override { RemoveServices(); }

  void Press(OptionButton button) {
    Post(UIEventId::kOptionButtonClicked, static_cast<int>(button));
  }
  void Post(UIEventId id, int64_t value, std::any data = {}) {
    stage_.manager().PostEvent(id, value, std::move(data));
    stage_.Wait(0.1f);
  }
  // Leaves modifyUserData waiting, so that a test can look at it and choose its outcome.
  void Save() {
    Press(OptionButton::kAction);
    AnswerAll("getUserData");
  }
  void Pick(PickedFile::Kind kind, const std::string& path) {
    ImageFileDialog::Install(
        std::make_unique<PickingDialog>(std::vector<PickedFile>{{kind, path, path}}));
    Do("click=PhotoButton");
    stage_.Wait(0.1f);
    const UI* const editor = stage_.manager().FindUI("EditPhotoUI");
    // The photo editor doesn't open for a video or an unreadable file, and then there is nothing
    // to confirm.
    if (!editor || !editor->IsVisible()) return;
    Do("click=完成");
    while (editor->IsVisible()) stage_.Wait(0.1f);
  }
  // The name is the control's name without its ending: "Name" stands for "NameEdit". It must
  // exist, since the result is dereferenced.
  KW_EditBase& Field(const std::string& name) {
    return *profile_.project().Find<KW_EditBase>(name + "Edit");
  }

  Reader& page_ = Open<Reader>();
  ProfileUI& profile_ = MakeChild<ProfileUI>(page_);
};

TEST_F(ProfileTest, SavesWhatCanBeAProfile) {
  Do("click=NameEdit");
  Do("type=x");
  EXPECT_EQ(Field("Name").text(), "小雪") << "it is only to be read";

  Press(OptionButton::kEdit);
  Field("Name").SetText("");
  Press(OptionButton::kAction);
  EXPECT_THAT(page_.TakeNotices(), ElementsAre(GetText(Text::EnterName)));
  Do("click=NameEdit");
  Do("type=大雪");
  // Tab leads from the name to the phone number, which the next typing relies on.
  Do("key=tab");
  Do("type=+886 2 1234-5678 #9");
  Field("Email").SetText("xue@");
  Press(OptionButton::kAction);
  EXPECT_THAT(page_.TakeNotices(), ElementsAre(GetText(Text::InvalidEmail)));
  Field("Email").SetText("");
  // Kept so that the valid number can be put back after the short one has been refused.
  const std::string phone = Field("Phone").text();
  Field("Phone").SetText("12");
  Press(OptionButton::kAction);
  EXPECT_THAT(page_.TakeNotices(), ElementsAre(GetText(Text::InvalidPhoneNumber)));
  EXPECT_FALSE(server_.Find("modifyUserData"));

  Field("Phone").SetText(phone);
  Do("click=GenderDropButton");
  Do("wait=1");
  const KW_Control& male = *stage_.manager().FindUI("OptionListUI")->project().Find("ItemPanel");
  Do("click=300," + std::to_string(male.top() + 20));
  Do("wait=1");
  Save();
  const HTTPRequest& request = *server_.Find("modifyUserData");
  EXPECT_EQ(*request.GetParam("name"), "大雪");
  EXPECT_EQ(*request.GetParam("phone"), "+886 2 1234-5678 #9");
  EXPECT_EQ(*request.GetParam("email"), "");
  EXPECT_EQ(*request.GetParam("gender"), "1");
  EXPECT_THAT(request.files(), IsEmpty());

  Answer("modifyUserData", R"("state":3)");
  EXPECT_THAT(page_.TakeNotices(), ElementsAre(GetText(Text::ProfileRefused)));
  // A refusal leaves the form open with the typed name, so Save works again without another press
  // of the edit button.
  EXPECT_EQ(Field("Name").text(), "大雪") << "the user can mend it";
  Save();
  Answer("modifyUserData", R"("user":{"name":"大大雪"})");
  EXPECT_THAT(page_.TakeNotices(), ElementsAre(GetText(Text::ProfileSaved)));
  // The name in the answer wins over the one that was typed.
  EXPECT_EQ(Field("Name").text(), "大大雪");
  EXPECT_FALSE(Field("Name").pickable());
}

TEST_F(ProfileTest, ADistrictNeedsItsCityFirst) {
  // The choice of cities and districts is built on these presets, so they have to be there before
  // a drop button is clicked.
  LoadZipCodePresets();
  Press(OptionButton::kEdit);
  Field("ZipCode").SetText("200");
  // No city is set yet, so the city is asked for first. Choosing it clears the old postcode and
  // leads straight on to the districts.
  Do("click=DistrictDropButton");
  Do("see=" + GetText(Text::ChooseCity));
  for (const char* step : {"wait=1", "click=SearchEdit", "type=台北", "key=enter", "wait=1"}) {
    Do(step);
  }
  EXPECT_EQ(Field("City").text(), "台北市");
  EXPECT_EQ(Field("ZipCode").text(), "") << "it was another city's";
  Do("see=" + GetText(Text::ChooseDistrict));
  Do("key=escape");
  Do("wait=1");
  for (const char* postcode : {"100", "100052"}) {
    Do("click=DistrictDropButton");
    Do("wait=1");
    Do("click=中正區");
    Do("wait=1");
    EXPECT_EQ(Field("ZipCode").text(), postcode);
    // In the first pass the district fills in "100". The longer "100052" set here begins with the
    // same digits, so choosing the district again in the second pass must not shorten it.
    Field("ZipCode").SetText("100052");
  }
}

TEST_F(ProfileTest, KeepsWhatTheUserWritesUntilTheyGiveUp) {
  Press(OptionButton::kEdit);
  Field("Name").SetText("大雪");
  // The fixture's first request is answered late. The fields keep the user's input, but the new
  // data is stored, so giving up shows "小小雪" and not the older name.
  Answer("getUserData", R"("user":{"name":"小小雪"})");
  EXPECT_EQ(Field("Name").text(), "大雪");
  Press(OptionButton::kCancel);
  Do("click=YesButton");  // nothing is to be kept
  EXPECT_EQ(Field("Name").text(), "小小雪");
}

TEST_F(ProfileTest, NobodyIsAskedAboutWhatWasSavedMeanwhile) {
  Press(OptionButton::kEdit);
  Field("Name").SetText("大雪");
  Save();
  Do("key=escape");
  ASSERT_TRUE(FindInSight(stage_.manager().desktop(), GetText(Text::AskDiscardInput), Wish::kSee));
  // The question is open while the save is still on its way. Once that succeeds there is nothing
  // left to discard, so the question goes away by itself.
  Answer("modifyUserData");
  EXPECT_EQ(ReadMessage(), "");
  EXPECT_TRUE(profile_.IsVisible());
}

TEST_F(ProfileTest, ShowsWhatTurnsOutToBeSaved) {
  server_.idempotency = "first";
  Press(OptionButton::kEdit);
  Field("Name").SetText("大雪");
  Save();
  LoseAll("modifyUserData");
  Press(OptionButton::kCancel);  // nothing is lost by that
  // After this time and the update the lost request goes out again, which gives the next line
  // something to answer. The form had been left meanwhile, and must still show the saved name.
  stage_.Wait(11);
  store_.Update(0);
  Answer("modifyUserData", R"("user":{"name":"大雪"})");
  EXPECT_EQ(Field("Name").text(), "大雪");
}

TEST_F(ProfileTest, SendsANewPhotoOnlyWithTheFormItWasChosenFor) {
  const TemporaryFolder folder;
  SaveImageFile(folder / "photo.png", PixelBuffer(1536, 2048, 3));
  const std::string broken = folder.Write("broken.png", "no picture");
  const auto save = [&] {
    Save();
    // The files are copied before the answer, since the request may be gone afterwards.
    const auto files = server_.Find("modifyUserData")->files();
    Answer("modifyUserData");
    return files;
  };
  Press(OptionButton::kEdit);
  Pick(PickedFile::Kind::kVideo, folder / "photo.png");
  Pick(PickedFile::Kind::kPicture, broken);
  // One notice for two picks: the video is passed over silently, and the broken picture is
  // reported.
  EXPECT_THAT(page_.TakeNotices(), ElementsAre(GetText(Text::PhotoUnreadable)));
  EXPECT_THAT(save(), IsEmpty());

  Press(OptionButton::kEdit);
  Pick(PickedFile::Kind::kPicture, folder / "photo.png");
  Press(OptionButton::kCancel);
  Do("click=YesButton");  // nothing is to be kept
  Press(OptionButton::kEdit);
  const std::string other = folder / "photo.png";
  // The event comes without a click on the photo button, so the form must not take the file as its
  // own.
  Post(UIEventId::kFilesPicked, 0,
       std::vector<PickedFile>{{PickedFile::Kind::kPicture, other, other}});
  EXPECT_THAT(save(), IsEmpty()) << "another screen had asked for that one";

  Press(OptionButton::kEdit);
  Pick(PickedFile::Kind::kPicture, folder / "photo.png");
  const auto files = save();
  ASSERT_THAT(files, SizeIs(1));
  // The picture of 1536 by 2048 goes out as a square of 1024, so it is both cropped and made
  // smaller.
  EXPECT_EQ(ReadImageInfo(files[0].path)->size, (Size{1024, 1024}));
}

TEST_F(ProfileTest, LeadsToThePayeeAndBack) {
  Press(OptionButton::kEdit);
  Field("Name").SetText("大雪");
  Do("click=PayeeLabel");
  Answer("getPayeeInfo", R"("state":0)");
  // State 0 is a failure, so the form stays where it is and the label can be clicked again.
  EXPECT_TRUE(profile_.IsVisible());
  Do("click=PayeeLabel");
  Answer("getPayeeInfo");
  Do("wait=1");
  EXPECT_TRUE(stage_.manager().FindUI("PayeeFormUI")->IsVisible());
  Post(UIEventId::kBackRequested, 0);
  Do("wait=1");
  EXPECT_TRUE(profile_.IsVisible());
  EXPECT_EQ(Field("Name").text(), "大雪");
}

TEST_F(ProfileTest, ACardTellsWhatSomebodyIsInTheChannel) {
  auto& card = MakeChild<ProfileLiteUI>(page_);
  // The same member is used throughout and its flags add up, so a check proves that the new
  // standing hides the ones set earlier. Ownership isn't part of the member but is passed beside
  // it, and it outranks even a manager.
  const auto read_status = [&](const Subscriber& member, bool is_owner) {
    card.SetUser(member, is_owner);
    return card.project().Find<KW_Label>("StatusLabel")->caption();
  };
  // From the weakest to the strongest: each stands above those before.
  Subscriber member;
  EXPECT_EQ(read_status(member, false), GetText(Text::MemberIsWaiting));
  member.grant_status = GrantStatus::kMember;
  EXPECT_EQ(read_status(member, false), GetText(Text::MemberHasJoined));
  member.is_unlock = true;
  EXPECT_EQ(read_status(member, false), GetText(Text::MemberHasPaid));
  member.is_proxy = true;
  EXPECT_EQ(read_status(member, false), GetText(Text::MemberIsManager));
  EXPECT_EQ(read_status(member, true), GetText(Text::MemberIsOwner));

  card.ShowModal();
  Do("wait=0.1");
  Do("click=320,480");
  EXPECT_FALSE(card.IsVisible());
}

}  // namespace
}  // namespace quorli
