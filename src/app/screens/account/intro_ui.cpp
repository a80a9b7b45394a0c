#include "app/screens/account/intro_ui.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "app/backend/game_center.h"
#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/core/screen/eula_ui.h"
#include "app/screens/account/login_select_ui.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/look.h"
#include "kit/ui/motion/tap_slop.h"
#include "texts/account.h"

namespace quorli {
namespace {

struct IntroPage {
  int32_t title;
  int32_t text;
  const char* picture;
  Color sky;
};

const std::array<IntroPage, 3> kPages{{
    {Text::IntroTalkTitle, Text::IntroTalk, "img/intro_1.png", look::kSkyTalk},
    {Text::IntroLearnTitle, Text::IntroLearn, "img/intro_2.png", look::kSkyLearn},
    {Text::IntroStocksTitle, Text::IntroStocks, "img/intro_3.png", look::kSkyStocks},
}};
constexpr int kLastPage = kPages.size() - 1;

Color Mix(const Color& a, const Color& b, float part) {
  return {std::lerp(a.r, b.r, part), std::lerp(a.g, b.g, part), std::lerp(a.b, b.b, part), 1};
}

}  // namespace

void IntroUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  pages_ = Require("PagePanel");
  sky_ = Require<KW_Panel>("SkyPanel");
  dots_ = Require("PageLabel");
  picture_ = Require<KW_BitPanel>("PicturePanel");
  title_ = Require<KW_Label>("TitleLabel");
  text_ = Require<KW_Label>("TextLabel");
  for (KW_Control* control : {static_cast<KW_Control*>(picture_), static_cast<KW_Control*>(title_),
                              static_cast<KW_Control*>(text_)}) {
    control->Hide();
  }
  pages_->on_after_draw = [this] { DrawPages(); };
  dots_->on_after_draw = [this] { DrawDots(); };
  dots_->SetPickable(false);
  pager_.Reset(kPages.size());
  FollowPointer();

  // The keys work from the start, and after a button was clicked.
  context.focus = project().FindObject("PagePanel");
  pages_->SetFocusable(true);
  for (const char* name : {"PagePanel", "StartButton", "RegisterButton"}) {
    Require(name)->on_key_down = [this](KeyCode key) {
      if (key == KeyCode::kLeft) pager_.TurnBy(-1);
      if (key == KeyCode::kRight) pager_.TurnBy(1);
      return key == KeyCode::kLeft || key == KeyCode::kRight;
    };
  }
  OnClick("StartButton", [this] { Leave(/*to_register=*/false); });
  OnClick("RegisterButton", [this] { Leave(/*to_register=*/true); });
}

void IntroUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  pager_.SetPageWidth(pages_->width());
}

// --- Turning pages ---

void IntroUI::FollowPointer() {
  pages_->on_mouse_down = [this](MouseButton, int x, int) {
    pager_.Press(press_x_ = x);
    return true;
  };
  pages_->on_mouse_move = [this](int x, int) {
    pager_.Move(x);
    return true;
  };
  pages_->on_mouse_up = [this](MouseButton, int x, int y) {
    pager_.Release();
    if (std::abs(x - press_x_) <= TapSlop()) TapDot({x + pages_->left(), y + pages_->top()});
  };
  Require("BasePanel")->on_mouse_wheel = [this](int steps) {
    pager_.TurnBy(-steps);
    return true;
  };
}

// The dots are small, so a tap beside one counts as well.
void IntroUI::TapDot(Point point) {
  const int size = dots_->height();
  if (!dots_->bounds().Inset(-size).Contains(point)) return;
  const auto dots = GetDots();
  const auto next =
      std::ranges::find_if(dots, [&](const Rect& dot) { return dot.left > point.x + size / 2; });
  pager_.TurnBy(std::max(static_cast<int>(next - dots.begin()) - 1, 0) - pager_.page());
}

float IntroUI::GetPagePosition() const {
  return -static_cast<float>(pager_.GetOffset(0)) / static_cast<float>(pages_->width());
}

void IntroUI::Update(float seconds) {
  CustomUI::Update(seconds);
  if (!pages_->pressed()) pager_.Release();
  pager_.Update(seconds);
  ColorSky();
}

// --- Drawing ---

void IntroUI::ColorSky() {
  const float position = std::clamp<float>(GetPagePosition(), 0, kLastPage);
  const int page = std::min(static_cast<int>(position), kLastPage - 1);
  sky_->SetColor(Mix(kPages[page].sky, kPages[page + 1].sky, position - static_cast<float>(page)));
}

void IntroUI::DrawPages() {
  const int width = pages_->width();
  for (int page = 0; page <= kLastPage; ++page) {
    const int shift = pager_.GetOffset(page);
    if (std::abs(shift) >= width) continue;
    picture_->glyph().bitmap = BitmapCache::Get().Find(kPages[page].picture);
    title_->SetCaption(GetText(kPages[page].title));
    text_->SetCaption(GetText(kPages[page].text));
    for (KW_Control* control :
         {static_cast<KW_Control*>(picture_), static_cast<KW_Control*>(title_),
          static_cast<KW_Control*>(text_)}) {
      DrawMovedBy(*control, shift, 0);
    }
  }
}

float IntroUI::GetPartSeen(int page) const {
  return std::max(0.0f, 1 - std::abs(GetPagePosition() - static_cast<float>(page)));
}

// The dot of the page that is seen is long and blue, and hands over while the page turns.
std::vector<Rect> IntroUI::GetDots() const {
  const int size = dots_->height();
  const int width = static_cast<int>(2 * kPages.size() + 1) * size;
  std::vector<Rect> dots;
  int left = dots_->left() + (dots_->width() - width) / 2;
  for (int page = 0; page <= kLastPage; ++page) {
    const float growth = GetPartSeen(page) * static_cast<float>(2 * size);
    dots.push_back(
        Rect::At(left, dots_->top(), size + static_cast<int>(std::lround(growth)), size));
    left = dots.back().right + size;
  }
  return dots;
}

void IntroUI::DrawDots() {
  const std::vector<Rect> dots = GetDots();
  for (int page = 0; page <= kLastPage; ++page) {
    FillRoundRect(dots[page], 0, Mix(look::kEdge, look::kPrimary, GetPartSeen(page)),
                  kBubbleCorner);
  }
}

// --- Going on ---

void IntroUI::Leave(bool to_register) {
  to_register_ = to_register;
  if (GetGameCenter()->read_nimbra_eula) return OpenSignIn();
  terms_->SetTitle(GetText(Text::LicenseAgreement));
  terms_->LoadDocument("eula.html", "");
  ShowDialog(*terms_, [this] {
    GetGameCenter()->read_nimbra_eula = true;
    GetGameCenter()->SaveState();
    OpenSignIn();
  });
}

void IntroUI::OpenSignIn() {
  quorli::OpenSignIn(to_register_);
  Close();
}

}  // namespace quorli
