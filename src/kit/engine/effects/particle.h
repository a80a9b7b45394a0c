#pragma once

#include "kit/engine/effects/sprite_quad.h"

namespace quorli {

// A slot in the pool of a particle system. Rates are per second. The quad's opacity is the alpha
// after fading in and out.
struct Particle : SpriteQuad {
  bool IsAlive() const { return life > 0; }
  void Update(float seconds);

  float life = 0;  // what remains, in seconds
  float total_life = 0;
  float alpha = 0;
  float alpha_rate[2] = {};  // in the first and the second half of its life
  float jitter = 0;          // added to the velocity at random in every step
  float spin = 0;            // degrees
  float spin_rate = 0;
  Vector2<float> size_rate[2];
  Vector3 color_rate;
  Vector3 velocity;
  Vector3 acceleration;
  Vector3 acceleration_rate;
  Vector3 previous_position;
};

// From -1 to 1.
float RandomSigned();

}  // namespace quorli
