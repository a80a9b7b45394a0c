#pragma once

// Each writes its files into the current folder, and returns whether all of them were written.

namespace quorli::valley {

bool WritePictures();
// The terrain's maps, the grass, and where one can walk.
bool WriteGround();
// The meshes, the walker's gait and the hut's world.
bool WriteModels();
// The terrain's description, the templates, "valley.xml" and "hut.xml".
bool WriteDescriptions();

}  // namespace quorli::valley
