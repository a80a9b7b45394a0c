/*
 * Checks the form for a payee's data from the first complaint to the final request. The fixture
 * routes picture downloads through the fake server, lets the file dialog return a prepared photo
 * and keeps pictures in a folder whose entries can be counted. Tests open the form with Show, fill
 * it directly or by clicks, press the buttons of the title bar and read the message box. Besides
 * what is sent, they watch that photos of documents leave the folder again.
 */
#include "app/screens/payee/payee_form_ui.h"

#include <filesystem>
#include <memory>

#include "app/core/screen/main_frame_ui.h"
#include "kit/base/presets/lookup_presets.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/remote_image.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/look.h"
#include "platform/media_folder.h"
#include "platform/user_folders.h"
#include "tests/app/core/screen_fixture.h"
#include "tests/app/screens/picking_dialog.h"
#include "tests/temporary_folder.h"
#include "texts/chat.h"
#include "texts/profile.h"

namespace quorli {
namespace {

class PayeeFormTest : public ScreenTest {
 protected:
  // The media folder is emptied so that each count of pictures starts at zero. The photo is
  // written before the dialog is told to return it, and its size of 2048 by 1536 is large enough
  // to be scaled down on sending.
  PayeeFormTest() {
    LoadZipCodePresets();
    SaveImageFile(folder_ / "photo.png", PixelBuffer(2048, 1536, 3));
    ClearMediaFolder();
    InitImageDownloader({&server_, media_folder_, media_folder_ + "/memory",
                         [] { PostServiceEvent(UIEventId::kImageDownloaded); }});
    const std::string photo = folder_ / "photo.png";
    ImageFileDialog::Install(std::make_unique<PickingDialog>(
        std::vector<PickedFile>{{PickedFile::Kind::kPicture, photo, photo}}));
    SignIn();
  }
  // Runs while the members still exist. The downloader holds the address of server_ and has to
  // stop before that is destroyed.
  ~PayeeFormTest() override {
    RemoveServices();
    ShutdownImageDownloader();
  }

  // A null payee opens the form without earlier data. It is set before the slide, so that the form
  // comes in already filled.
  void Show(RefPtr<Payee> payee = nullptr) {
    form_.SetPayee(std::move(payee));
    page_.SlideOutTo(form_);
    stage_.Wait(1);
  }
  // Sets the text without focus or keyboard, so the field need not be in sight.
  void Fill(const std::string& field, const std::string& text) {
    form_.project().Find<KW_EditBase>(field)->SetText(text);
  }
  std::string ReadField(const std::string& field) {
    return form_.project().Find<KW_EditBase>(field)->text();
  }
  void Press(OptionButton button) {
    stage_.manager().PostEvent(UIEventId::kOptionButtonClicked, static_cast<int64_t>(button));
    stage_.Wait(0.1f);
  }
  // What the message box says; it is closed then.
  std::string ReadMessage() {
    const UI* const box = stage_.manager().FindUI("MessageBox");
    // No visible box gives an empty text, which is how Submit reports that there was no complaint.
    if (!box || !box->IsVisible()) return "";
    const std::string text = box->project().Find<KW_Label>("TextLabel")->caption();
    Do("click=OkButton");
    return text;
  }
  std::string Submit() {
    Press(OptionButton::kAction);
    return ReadMessage();
  }
  // Sees the top of the form again, where the photos are.
  void PickPhoto(const std::string& button) {
    // Calls the handler itself, so the button works however far the form is scrolled.
    form_.project().Find(button)->on_click();
    stage_.Wait(0.1f);
  }
  void FillAll() {
    const std::pair<const char*, const char*> texts[] = {
        {"NameEdit", "許庭瑜"},         {"TaxEdit", "A123456789"},
        {"BankEdit", "台灣銀行"},       {"BranchEdit", "信義分行"},
        {"HolderEdit", "許庭瑜"},       {"NumberEdit", "0041234"},
        {"ContactEdit", "小婷"},        {"CityEdit", "台北市"},
        {"DistrictEdit", "信義區"},     {"ZipCodeEdit", "110"},
        {"AddressEdit", "市府路 1 號"}, {"EmailEdit", "ting@example.com"}};
    for (const auto& [field, text] : texts) Fill(field, text);
  }
  // Counts the direct entries of the folder, whatever their kind. The folder has to exist, as
  // directory_iterator throws otherwise.
  auto GetKeptPictures() const {
    return std::ranges::distance(std::filesystem::directory_iterator(media_folder_));
  }

  TemporaryFolder folder_;
  const std::string media_folder_ = GetWritablePath() + "/media";
  TestPage& page_ = Open<TestPage>();
  // Declared after page_, which has to exist before it can have a child.
  PayeeFormUI& form_ = MakeChild<PayeeFormUI>(page_);
};

TEST_F(PayeeFormTest, AsksForWhatIsMissingInItsOrder) {
  Show();
  const auto fill = [&](const char* field, const char* text) {
    // Copies the two pointers, because the step runs long after this lambda has returned.
    return [=, this] { Fill(field, text); };
  };
  const auto press = [&](const char* control) {
    return [=, this] { form_.project().Find(control)->OnClick(); };
  };
  // Each pair is the complaint that is expected next and the step that settles it. Missing entries
  // come before wrong ones: "ting" passes as an email until the address is complete. Changing to
  // the second account type turns the valid personal id into a wrong business id, so TaxEdit is
  // filled a third time.
  const std::pair<int32_t, std::function<void()>> steps[] = {
      {Text::EnterPayee, fill("NameEdit", "許庭瑜")},
      {Text::EnterTaxId, fill("TaxEdit", "04595257")},
      {Text::EnterContactEmail, fill("EmailEdit", "ting")},
      {Text::ChooseTown, fill("CityEdit", "台北市")},
      {Text::ChooseTown, fill("DistrictEdit", "信義區")},
      {Text::EnterZipCode, fill("ZipCodeEdit", "110")},
      {Text::EnterAddress, fill("AddressEdit", "市府路 1 號")},
      {Text::InvalidNationalId, fill("TaxEdit", "a123456789")},
      {Text::InvalidEmail, press("AccountTypeButton2")},
      {Text::InvalidBusinessTaxId, fill("TaxEdit", "04595257")},
      {Text::InvalidEmail, fill("EmailEdit", "ting@example.com")},
      {Text::AddIdPhoto, [&] { PickPhoto("IdButton"); }},
      {Text::AddHealthCardPhoto, press("HealthyButton2")},
      {Text::EnterBank, fill("BankEdit", "台灣銀行")},
      {Text::EnterBranch, fill("BranchEdit", "信義分行")},
      {Text::EnterAccountHolder, fill("HolderEdit", "許庭瑜")},
      {Text::EnterAccountNumber, fill("NumberEdit", "0041234")},
      {Text::EnterContact, fill("ContactEdit", "小婷")},
  };
  const auto is_marked = [&](const char* caption) {
    return form_.project().Find<KW_Label>(caption)->font().color == look::kDanger;
  };
  Submit();
  Do("type=ting");
  EXPECT_EQ(ReadField("NameEdit"), "ting") << "the first one has the focus";
  // Emptied again, since the first step expects the complaint about a missing name.
  Fill("NameEdit", "");
  for (const auto& [complaint, mend] : steps) {
    EXPECT_EQ(Submit(), GetText(complaint));
    // The contact is filled in by the last step, so its caption has to be marked in each round,
    // whichever field the message names.
    EXPECT_TRUE(is_marked("ContactCaption")) << "all that is missing";
    mend();
  }
  // Without a complaint the contract opens in place of the message box.
  EXPECT_EQ(Submit(), "");
  EXPECT_TRUE(stage_.manager().FindUI("EULA_UI")->IsVisible());
}

TEST_F(PayeeFormTest, SendsThePhotosOneByOneAndThenTheRest) {
  Show();
  FillAll();
  for (const char* photo : {"IdButton", "HealthyCardButton", "BankButton"}) PickPhoto(photo);
  EXPECT_EQ(GetKeptPictures(), 3);
  Press(OptionButton::kAction);
  Do("click=CancelButton");
  EXPECT_THAT(server_.waiting(), testing::IsEmpty());  // nobody has agreed to the contract
  Press(OptionButton::kAction);
  Do("click=OkButton");

  // Three photos are ready, but one request waits: the next upload starts when this one is
  // answered.
  EXPECT_THAT(server_.waiting(), testing::ElementsAre("uploadFiles"));
  // The picture sent has half the width and height of the one picked, 1024 by 768.
  EXPECT_EQ(ReadImageInfo(server_.Find("uploadFiles")->files()[0].path)->size, (Size{1024, 768}));
  Answer("uploadFiles", R"("image_url":"http://server/id.jpg")");
  server_.Fail("uploadFiles", 413);
  stage_.Wait(0.1f);
  EXPECT_EQ(ReadMessage(),
            GetText(Text::HealthCardPhotoNotSent) + "，" + GetText(Text::ChooseSmallerFile));
  // Goes on with the photo that failed. The first one has its address already and is not sent
  // again, so two answers are enough.
  Press(OptionButton::kAction);
  Answer("uploadFiles", R"("image_url":"http://server/health.jpg")");
  Answer("uploadFiles", R"("image_url":"http://server/bank.jpg")");

  // These fetches are answered before the test looks for the form's own request.
  const auto bring_up_to_date = [&] {
    AnswerAll("getUserData");
    AnswerAll("getPayeeInfo");
  };
  bring_up_to_date();
  const HTTPRequest* request = server_.Find("setPayeeData");
  ASSERT_TRUE(request);
  const std::pair<const char*, const char*> sent[] = {
      {"accountType", "1"},
      {"recipient", "許庭瑜"},
      {"tax_id", "A123456789"},
      {"healthyType", "1"},
      {"idImage", "http://server/id.jpg"},
      {"healthyCardImage", "http://server/health.jpg"},
      {"bankImage", "http://server/bank.jpg"},
      {"bank_account", "許庭瑜"},
      {"accountNumber", "0041234"},
      {"district", "信義區"},
      {"email", "ting@example.com"}};
  for (const auto& [name, value] : sent) EXPECT_EQ(*request->GetParam(name), value) << name;

  Answer("setPayeeData", R"("state":1000)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::PayeeNotSent)));
  // The photos are on the server by now, so another try sends the data alone.
  Press(OptionButton::kAction);
  bring_up_to_date();
  Answer("setPayeeData");
  EXPECT_EQ(ReadMessage(), GetText(Text::PayeeSent));
  stage_.Wait(1);
  EXPECT_TRUE(page_.IsVisible());
  // Once the server has accepted the data, the local copies are gone.
  EXPECT_EQ(GetKeptPictures(), 0);
}

TEST_F(PayeeFormTest, ShowsWhatWasSentUntilItIsEdited) {
  // The payee below has no city, so the form falls back on that of the user.
  store_.user.city = "台北市";
  const auto payee = MakeRef<Payee>();
  payee->account_type = PayeeType::kCompany;
  payee->company_title = "晨讀有限公司";
  payee->status = 0;
  Show(payee);
  const KW_Control& name = *form_.project().Find("NameEdit");
  EXPECT_EQ(ReadField("NameEdit"), "晨讀有限公司");
  EXPECT_EQ(ReadField("CityEdit"), "台北市");
  // While sent data is just shown, its fields cannot be picked; the edit button changes that.
  EXPECT_FALSE(name.pickable());
  Press(OptionButton::kEdit);
  EXPECT_TRUE(name.pickable());
  Fill("NameEdit", "夜讀有限公司");
  Press(OptionButton::kCancel);
  Do("click=YesButton");  // nothing is to be kept
  EXPECT_FALSE(name.pickable());
  EXPECT_EQ(ReadField("NameEdit"), "晨讀有限公司");

  // A payee that was not submitted can be edited at once, without the edit button.
  payee->status = kPayeeNotSubmitted;
  form_.SetPayee(payee);
  EXPECT_TRUE(name.pickable());
}

TEST_F(PayeeFormTest, PhotosOfDocumentsDontStayHere) {
  const auto payee = MakeRef<Payee>();
  payee->status = 1;
  payee->id_image.image_path = "http://server/id.png";
  payee->account_image.image_path = "http://server/bank.png";
  const std::string picture = *ReadWholeFile(folder_ / "photo.png");
  for (int visit = 0; visit < 2; ++visit) {
    Show(payee);
    for (const char* photo : {"id.png", "bank.png"}) {
      // The photos are fetched one after the other, so the second name appears after the first is
      // answered.
      EXPECT_THAT(server_.waiting(), testing::ElementsAre(photo));
      server_.AnswerExactly(photo, picture);
      stage_.Wait(0.1f);
    }
    EXPECT_TRUE(payee->account_image.bitmap);
    EXPECT_EQ(GetKeptPictures(), 2);
    form_.SlideBack();
    stage_.Wait(1);
    // Leaving the form deletes both files, which is why the second visit has to fetch them again.
    EXPECT_EQ(GetKeptPictures(), 0);
  }
  Show(payee);
  form_.SlideBack();
  stage_.Wait(1);
  // This time the form is left before any photo has come, and its request must be withdrawn with
  // it.
  EXPECT_THAT(server_.waiting(), testing::IsEmpty()) << "a photo that comes too late would stay";
}

TEST_F(PayeeFormTest, ADistrictBelongsToItsCity) {
  Show();
  // Narrows the list by typing, then clicks 20 below the top of its first row, so the text has to
  // bring the wanted town to the top.
  const auto choose = [&](const char* button, const char* town) {
    form_.project().Find(button)->OnClick();
    stage_.Wait(1);
    Do("click=SearchEdit");
    Do(std::string("type=") + town);
    const KW_Control& row = *stage_.manager().FindUI("OptionListUI")->project().Find("ItemPanel");
    Do("click=300," + std::to_string(row.top() + 20));
    stage_.Wait(1);
  };
  choose("DistrictDropButton", "新北市");  // without a city it asks for that
  choose("DistrictDropButton", "板橋區");
  EXPECT_EQ(ReadField("CityEdit") + ReadField("DistrictEdit"), "新北市板橋區");
  choose("CityDropButton", "新北市");
  // Choosing the same city again leaves the district alone; a different one empties it, as it
  // would no longer belong there.
  EXPECT_EQ(ReadField("DistrictEdit"), "板橋區");
  choose("CityDropButton", "高雄市");
  EXPECT_EQ(ReadField("DistrictEdit"), "");
}

}  // namespace
}  // namespace quorli
