#pragma once

#include <functional>

namespace quorli {

class Bitmap;
class KW_BitPanel;

// Lets a panel show a portrait or a channel's picture, cut to the shape of the panel's own picture.
// That one is shown while the function returns null.
void ShowPictureOn(KW_BitPanel& panel, std::function<Bitmap*()> get_picture);

}  // namespace quorli
