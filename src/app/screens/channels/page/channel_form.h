#pragma once

#include <array>

#include "app/backend/edits.h"
#include "app/core/input/radio_group.h"
#include "app/core/picture_field.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"

namespace quorli {

class ChannelShareUI;
class FormSections;
class JoinSerialUI;
class KW_CheckBox;
class KW_Edit;
class KW_RichEdit;
class PayeeFormUI;
class WallpaperListUI;

// The edit mode of a channel's page: its fields, their rules, and saving. The channel in the store
// changes only when the server has agreed.
class ChannelForm {
 public:
  ChannelForm(CustomUI& screen, FormSections& sections);

  // Fills the fields from the channel, or empties them for null, and shows or hides them.
  void Load(const RefPtr<Channel>& channel, bool is_editing);

  Bitmap* picked_picture() const { return picture_.bitmap(); }
  int32_t wallpaper() const { return wallpaper_; }

 private:
  enum Access { kPublic, kPrivate };
  enum Payment { kFree, kMonthly, kOnce };
  enum LongField { kDescription, kWelcome, kQuestion, kLongFieldCount };

  void BindFields();
  void ShowSections();
  void OnPaymentChosen();
  int32_t GetPrice() const;
  void PickWallpaper();
  void OpenPayeeForm();

  void GenerateSerials();
  void ListSerials();
  void ShowSerialCounts();

  RefPtr<Channel> BuildChannel() const;
  bool Check(const Channel& draft);
  void Submit();
  void Send();
  void OnSent(const Reply& reply);
  void Invite(const Channel& founded);

  CustomUI& screen_;
  FormSections& sections_;
  RefPtr<Channel> channel_;  // null for a new one
  Opened<Channel> opened_;   // what the fields held at first
  bool is_editing_ = false;
  int32_t wallpaper_ = 0;
  PictureField picture_;

  KW_Edit* name_ = nullptr;
  KW_Edit* price_ = nullptr;
  KW_Edit* password_ = nullptr;
  std::array<KW_RichEdit*, kLongFieldCount> long_fields_{};
  KW_CheckBox* bypass_ = nullptr;
  RadioGroup access_;
  RadioGroup payment_;
  RadioGroup join_rule_;
  RadioGroup searchable_;

  LazyScreen<ChannelShareUI> share_{screen_};
  LazyScreen<JoinSerialUI> serials_{screen_};
  LazyScreen<PayeeFormUI> payee_form_{screen_};
  LazyScreen<WallpaperListUI> wallpapers_{screen_};
};

}  // namespace quorli
