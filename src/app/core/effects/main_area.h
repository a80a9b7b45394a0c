#pragma once

namespace quorli {

class Area;

// The scene that effects and the fishing game take their templates from, with the main camera.
// The first call starts the 3D engine, so a run without effects pays nothing for it.
Area& GetMainArea();

// Before the GL context may be lost, and when it is back.
void PauseEffects();
void ResumeEffects();

// After the screens, which hold objects of the scene. GetMainArea would start the engine anew.
void ShutdownEffects();

}  // namespace quorli
