#pragma once

namespace quorli {

// The length of the example community's films.
inline constexpr int kFilmMilliseconds = 6000;

}  // namespace quorli
