#pragma once

namespace quorli {

class PictureField;

// From now on the user crops each picture in the photo editor before the field takes it.
void CropWhenPicked(PictureField& field);

}  // namespace quorli
