#pragma once

namespace quorli {

// The length of the example community's films.
inline constexpr int kFilmMilliseconds = 6000;

// The lesson that its classes show. Each slide is one segment of the live stream.
inline constexpr int kLessonSlides = 6;
inline constexpr int kSlideSeconds = 2;

}  // namespace quorli
