/*
 * Records drawing calls as triangles in window pixels with premultiplied colours, and paints them
 * only in Flush or End2D. Shapes go through AddShape, pictures and texts through AddQuad, and free
 * geometry through MakeTriangles; all end in frame_ together with the clip of that moment. End2D
 * compares frame_ with last_frame_ and paints nothing, the changed areas or the whole screen.
 * Begin2D has to open each frame, because it also restarts the matching of kept drawings. Zoom,
 * viewport, transform, clip and colour are read at the time of each call, so later changes don't
 * touch what is already recorded.
 */
#include "kit/graphics/gles2/render_device_gles2.h"

#include <EGL/egl.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <utility>

namespace quorli {
namespace {

constexpr size_t kManyVertices = 1000;  // fewer are converted sooner than compared
constexpr float kRadiansPerDegree = std::numbers::pi_v<float> / 180;

// Asks the window to keep its picture when it is shown. Graphics cards may refuse, but there a
// whole frame costs little. A window in memory is never shown, and always keeps it.
bool KeepPicture() {
  const EGLDisplay display = eglGetCurrentDisplay();
  const EGLSurface surface = eglGetCurrentSurface(EGL_DRAW);
  constexpr EGLint kWindow = -1;  // a real one has no such property
  EGLint is_largest = kWindow;
  eglQuerySurface(display, surface, EGL_LARGEST_PBUFFER, &is_largest);
  // A surface in memory overwrites the value with 0 or 1, which settles the answer. For a window
  // it stays -1, and the reply to the request decides.
  return is_largest != kWindow ||
         eglSurfaceAttrib(display, surface, EGL_SWAP_BEHAVIOR, EGL_BUFFER_PRESERVED);
}

// At kAlpha, 0x80FF4000 becomes 0x80802000: 255 * 128 + 127 divided by 255 is 128, and 64 gives
// 32. kAdditive leaves alpha at 0, which with premultiplied colours adds light and hides nothing
// behind it. kOpaque keeps the colours and sets alpha to 255.
PackedColor MultiplyByAlpha(PackedColor color, BlendMode mode) {
  if (mode == BlendMode::kOpaque) return color | 0xFF000000;
  const uint32_t alpha = color >> 24;
  if (alpha == 0xFF && mode == BlendMode::kAlpha) return color;
  if (alpha == 0) return 0;
  PackedColor result = mode == BlendMode::kAdditive ? 0 : alpha << 24;
  for (int shift = 0; shift < 24; shift += 8) {
    result |= ((color >> shift & 0xFF) * alpha + 127) / 255 << shift;
  }
  return result;
}

// White with the alpha of the colour, so that multiplying by it fades a picture but doesn't tint
// it.
PackedColor OnlyAlphaOf(PackedColor color) { return color | 0x00FFFFFF; }

Rect WholeOf(const GLTexture& texture) { return {0, 0, texture.size.width, texture.size.height}; }

Vertex VertexAt(int x, int y) { return {static_cast<float>(x), static_cast<float>(y)}; }

// Reads the texture at its white spot, so that the vertex colour alone is seen. The mask position
// isn't needed and stays 0.
DrawVertex PlainVertex(Vertex position, PackedColor color) {
  return {position.x, position.y, TextRuns::kWhiteUV, TextRuns::kWhiteUV, 0, 0, color};
}

}  // namespace

std::unique_ptr<RenderDevice> CreateRenderDeviceGLES2() {
  return std::make_unique<RenderDeviceGLES2>();
}

RenderDeviceGLES2::RenderDeviceGLES2()
    : textures_(std::make_shared<GLTexturePool>()), texts_(textures_) {}

RenderDeviceGLES2::~RenderDeviceGLES2() { ReleaseResources(); }

bool RenderDeviceGLES2::CreateResources() {
  ReleaseResources();
  // Comes before the white texture: Make would otherwise take this thread for a worker, or compare
  // it with an outdated one.
  textures_->Start();
  PixelBuffer white(1, 1, 4);
  white.bytes = {255, 255, 255, 255};
  white_ = textures_->Create(white);
  is_ready_ = painter_.Create() && white_;
  // Asked again each time, since the surface may be a new one.
  keeps_picture_ = KeepPicture();
  return is_ready_;
}

void RenderDeviceGLES2::ReleaseResources() {
  is_ready_ = false;
  // last_frame_ isn't emptied here, so the next frame must not be compared with it.
  must_send_ = true;
  frame_.Reset();
  texts_.Clear();
  painter_.Release();
  // Comes last, because textures that the steps above let go have only queued their names, and
  // these are deleted along with the rest.
  textures_->DeleteAll();
}

void RenderDeviceGLES2::SetScreenSize(int width, int height) {
  screen_ = {width, height};
  // The viewport depends on the screen's size, so it is worked out anew, and the next frame is
  // sent whole.
  SetZoom(zoom_);
}

// Resets the viewport to the whole screen in units before zoom: 1920 pixels at zoom 1.5 are 1280
// units. One set by SetViewport is lost, so it has to be set after this call. zoom divides and
// must be above 0.
void RenderDeviceGLES2::SetZoom(float zoom) {
  const auto part = [zoom](int length) {
    return static_cast<int>(std::lround(static_cast<float>(length) / zoom));
  };
  zoom_ = zoom;
  viewport_ = {0, 0, part(screen_.width), part(screen_.height)};
  Invalidate();
}

Rect RenderDeviceGLES2::ToWindow(const Rect& area) const {
  const auto scaled = [this](int length) {
    return static_cast<int>(std::lround(static_cast<float>(length) * zoom_));
  };
  const Rect place = area.MovedBy(viewport_.left, viewport_.top);
  // Edges are rounded, not sizes, so neighbours still meet: at zoom 1.5, 1 to 3 becomes 2 to 5 and
  // 3 to 4 becomes 5 to 6.
  Rect result{scaled(place.left), scaled(place.top), scaled(place.right), scaled(place.bottom)};
  // Thin lines don't vanish.
  if (area.left < area.right) result.right = std::max(result.right, result.left + 1);
  if (area.top < area.bottom) result.bottom = std::max(result.bottom, result.top + 1);
  return result;
}

void RenderDeviceGLES2::Begin2D() {
  clip_.reset();
  // next_drawing_ still holds the count of the last frame. Kept drawings beyond it weren't used
  // there and are dropped, before the count starts over.
  drawings_.resize(next_drawing_);
  next_drawing_ = 0;
  texts_.BeginFrame();
}

void RenderDeviceGLES2::Flush() {
  // Paints everywhere, as a part of a frame can't be compared with a whole one.
  Send({{WholeScreen()}});
  frame_.Reset();
  was_flushed_ = true;
}

bool RenderDeviceGLES2::End2D() {
  const bool must_send = must_send_ || was_flushed_;
  // After a Flush, last_frame_ will hold only what came later, so the following frame can't be
  // compared either. A flush in frame 5 makes 5 and 6 go out whole, and 7 is compared again unless
  // something else forces it.
  must_send_ = std::exchange(was_flushed_, false);
  std::vector<Rect> changes;
  if (must_send || !frame_.Repeats(last_frame_)) {
    // Where the window doesn't keep its picture, the parts that stayed the same would be undefined
    // after it is shown, so they are painted too.
    if (must_send || !keeps_picture_) {
      changes = {WholeScreen()};
    } else {
      changes = frame_.FindChanges(last_frame_, screen_);
    }
    Send(changes);
    frame_.Finish();
    // The frame just sent becomes the one to compare with, and the older one is emptied below for
    // reuse. A repeated frame skips this, as last_frame_ already equals it.
    std::swap(frame_, last_frame_);
  }
  frame_.Reset();
  if (is_ready_) textures_->DeleteUnused();
  // True when there is something new to show. A repeated frame leaves the list empty and gives
  // false.
  return !changes.empty() && is_ready_;
}

void RenderDeviceGLES2::Send(std::span<const Rect> areas) {
  if (!is_ready_ || screen_.width <= 0 || screen_.height <= 0) return;
  painter_.Paint(frame_, areas, screen_, *white_);
}

// The clip is measured from the viewport's corner, and null lifts it. Right and bottom are held to
// at least left and top: in a viewport 100 wide, 120 to 150 becomes 100 to 100, which is empty and
// not negative.
void RenderDeviceGLES2::SetClipRect(const Rect* clip) {
  if (!clip) return clip_.reset();
  // std::clamp needs a lower bound that isn't above the upper one, so a viewport turned inside out
  // counts as 0.
  const int width = std::max(viewport_.width(), 0);
  const int height = std::max(viewport_.height(), 0);
  const int left = std::clamp(clip->left, 0, width);
  const int top = std::clamp(clip->top, 0, height);
  clip_ = {left, top, std::clamp(clip->right, left, width), std::clamp(clip->bottom, top, height)};
}

Rect RenderDeviceGLES2::GetClipRect() const {
  return clip_.value_or(Rect{0, 0, viewport_.width(), viewport_.height()});
}

// Rounded like filled areas, so that a clip and a rectangle with the same edges end on the same
// pixel.
Rect RenderDeviceGLES2::WindowClip() const {
  return ToWindow(GetClipRect()).Intersect(WholeScreen());
}

void RenderDeviceGLES2::SetTransform(const Transform& transform) {
  transform_ = transform;
  // Whole turns become 0, so 720 degrees counts as untransformed and keeps the sharp path.
  // GetTransform gives the reduced angle back.
  transform_.degrees = std::fmod(transform.degrees, 360.0f);
  const float radians = transform_.degrees * kRadiansPerDegree;
  sine_ = std::sin(radians);
  cosine_ = std::cos(radians);
  is_transformed_ = transform_.degrees != 0 || transform.scale_x != 1 || transform.scale_y != 1;
}

// Unlike the version for rectangles, this doesn't round, so slanted and turned shapes keep their
// exact form.
Vertex RenderDeviceGLES2::ToWindow(Vertex position) const {
  return {(position.x + static_cast<float>(viewport_.left)) * zoom_,
          (position.y + static_cast<float>(viewport_.top)) * zoom_};
}

// Turns around the center first and scales afterwards, so the scale acts along the axes of the
// screen and not of the turned picture. At 90 degrees, a point 10 right of the center moves to 10
// above it: positive angles turn counterclockwise.
Vertex RenderDeviceGLES2::Transformed(Vertex position) const {
  if (!is_transformed_) return ToWindow(position);
  const Vertex center = transform_.center;
  const float dx = position.x - center.x;
  const float dy = position.y - center.y;
  return ToWindow(Vertex{(dx * cosine_ + dy * sine_) * transform_.scale_x + center.x,
                         (dy * cosine_ - dx * sine_) * transform_.scale_y + center.y});
}

RenderDeviceGLES2::Corners RenderDeviceGLES2::CornersOf(const Rect& place) const {
  if (is_transformed_) {
    return {Transformed(VertexAt(place.left, place.top)),
            Transformed(VertexAt(place.left, place.bottom)),
            Transformed(VertexAt(place.right, place.top)),
            Transformed(VertexAt(place.right, place.bottom))};
  }
  // Untransformed places take the rounded way, so their edges lie on whole pixels.
  const Rect window = ToWindow(place);
  return {VertexAt(window.left, window.top), VertexAt(window.left, window.bottom),
          VertexAt(window.right, window.top), VertexAt(window.right, window.bottom)};
}

// Lines and areas

int RenderDeviceGLES2::LineWidth() const {
  // At least one pixel: a width of 1 at zoom 0.4 would round to 0.
  return std::max(1, static_cast<int>(std::lround(line_width_ * zoom_)));
}

void RenderDeviceGLES2::DrawLine(int x1, int y1, int x2, int y2) {
  const Vertex ends[] = {{static_cast<float>(x1), static_cast<float>(y1)},
                         {static_cast<float>(x2), static_cast<float>(y2)}};
  DrawLineLoop(ends);
}

void RenderDeviceGLES2::DrawLineLoop(std::span<const Vertex> points) {
  corners_.clear();
  for (const Vertex& point : points) {
    // Coordinates name pixels here, so half a unit moves the line to the middle of its pixel.
    Vertex corner = Transformed({point.x + 0.5f, point.y + 0.5f});
    // Straight lines stay sharp.
    if (zoom_ != 1) corner = {std::floor(corner.x) + 0.5f, std::floor(corner.y) + 0.5f};
    corners_.push_back(corner);
  }
  // Two points are an open line; as a loop it would run there and back.
  if (corners_.size() == 2) {
    LineShape(corners_[0], corners_[1], LineWidth(), shape_);
  } else {
    OutlineShape(corners_, LineWidth(), shape_);
  }
  AddShape();
}

void RenderDeviceGLES2::DrawRect(int x, int y, int width, int height) {
  // Without a width or height the corners coincide in pairs, so a single line is drawn. The far
  // edges lie on x + width and y + height: a width of 10 at x = 0 draws through pixels 0 and 10.
  if (width == 0 || height == 0) return DrawLine(x, y, x + width, y + height);
  const auto left = static_cast<float>(x);
  const auto top = static_cast<float>(y);
  const auto right = static_cast<float>(x + width);
  const auto bottom = static_cast<float>(y + height);
  const Vertex corners[] = {{left, top}, {left, bottom}, {right, bottom}, {right, top}};
  DrawLineLoop(corners);
}

void RenderDeviceGLES2::FillRect(int x, int y, int width, int height) {
  const Corners corners = CornersOf(Rect::At(x, y, width, height));
  // Corners go left side first, then right; the outline has to walk around, so the last two are
  // swapped.
  corners_ = {corners[0], corners[1], corners[3], corners[2]};
  FillShape(corners_, shape_);
  AddShape();
}

void RenderDeviceGLES2::FillPolygon(std::span<const Vertex> points) {
  corners_.clear();
  // No half unit is added as for lines: these points are edges of an area, not pixels.
  for (const Vertex& point : points) corners_.push_back(Transformed(point));
  FillShape(corners_, shape_);
  AddShape();
}

// Last step of every line and filled shape. Clear vertices get colour 0, so the card fades the
// edge from the full colour to nothing. shape_ is left empty for the next call.
void RenderDeviceGLES2::AddShape() {
  const PackedColor color = MultiplyByAlpha(color_, BlendMode::kAlpha);
  triangles_.clear();
  for (const ShapeVertex& vertex : shape_) {
    triangles_.push_back(PlainVertex(vertex.position, vertex.is_clear ? 0 : color));
  }
  shape_.clear();
  frame_.Add({}, triangles_, WindowClip());
}

// Textures

RenderDeviceGLES2::Area RenderDeviceGLES2::AreaOf(const GLTexture& texture, const Rect& part) {
  // Rows count from the bottom, so v is turned over: in a texture of 100 x 50, a part from (0, 10)
  // to (50, 30) has u from 0 to 0.5, top 0.8 and bottom 0.4.
  const auto width = static_cast<float>(texture.size.width);
  const auto height = static_cast<float>(texture.size.height);
  return {static_cast<float>(part.left) / width, 1 - static_cast<float>(part.top) / height,
          static_cast<float>(part.right) / width, 1 - static_cast<float>(part.bottom) / height};
}

Sampling RenderDeviceGLES2::SamplingFor(const Rect& source, const Rect& destination) const {
  const Rect place = ToWindow(destination);
  const float width = static_cast<float>(place.width()) * std::abs(transform_.scale_x);
  const float height = static_cast<float>(place.height()) * std::abs(transform_.scale_y);
  const auto source_width = static_cast<float>(source.width());
  const auto source_height = static_cast<float>(source.height());
  // Below half size, linear sampling would skip pixels and flicker. A width of 300 drawn over 100
  // takes mipmaps, as 200 is less than 300; one side is enough.
  if (width * 2 < source_width || height * 2 < source_height) return Sampling::kMipmaps;
  // Only when each pixel of the picture meets one of the window does kNearest lose nothing.
  const bool exact = width == source_width && height == source_height && transform_.degrees == 0;
  return exact ? Sampling::kNearest : Sampling::kLinear;
}

bool RenderDeviceGLES2::DrawTexture(Texture2D& texture, const Rect* source,
                                    const Rect& destination) {
  const auto& picture = static_cast<Texture2DGLES2&>(texture);
  if (picture.IsEmpty()) return false;
  const std::shared_ptr<GLTexture>& pixels = picture.gl_texture();
  const Rect part = source ? *source : WholeOf(*pixels);
  const bool is_opaque = texture.blend_mode == BlendMode::kOpaque;
  // Ignoring alpha matters only if the picture has some. One without looks the same either way and
  // stays an ordinary source.
  AddQuad({pixels, nullptr, SamplingFor(part, destination), is_opaque && pixels->has_alpha},
          CornersOf(destination), AreaOf(*pixels, part), {},
          MultiplyByAlpha(color_, texture.blend_mode));
  return true;
}

bool RenderDeviceGLES2::DrawTextureMasked(Texture2D& texture, const Rect* source, Texture2D& mask,
                                          const Rect* mask_source, float mask_degrees,
                                          const Rect& destination) {
  const auto& picture = static_cast<Texture2DGLES2&>(texture);
  const auto& shape = static_cast<Texture2DGLES2&>(mask);
  if (picture.IsEmpty()) return false;
  // Without a usable mask the picture is drawn whole.
  if (shape.IsEmpty()) return DrawTexture(texture, source, destination);
  const std::shared_ptr<GLTexture>& pixels = picture.gl_texture();
  const std::shared_ptr<GLTexture>& mask_pixels = shape.gl_texture();
  const Rect part = source ? *source : WholeOf(*pixels);

  const Area area = AreaOf(*mask_pixels, mask_source ? *mask_source : WholeOf(*mask_pixels));
  const float radians = mask_degrees * kRadiansPerDegree;
  const float sine = std::sin(radians);
  const float cosine = std::cos(radians);
  const Vertex center{(area.left + area.right) / 2, (area.top + area.bottom) / 2};
  // The quad stays in place and the positions in the mask turn around the middle of its part. For
  // a whole mask at 90 degrees, the top left corner (0, 1) reads (1, 1), the mask's top right, so
  // the mask appears turned counterclockwise.
  const auto turned = [=](float u, float v) {
    const float du = u - center.x;
    const float dv = v - center.y;
    return Vertex{du * cosine + dv * sine + center.x, dv * cosine - du * sine + center.y};
  };
  AddQuad({pixels, mask_pixels, SamplingFor(part, destination), false}, CornersOf(destination),
          AreaOf(*pixels, part),
          {turned(area.left, area.top), turned(area.left, area.bottom),
           turned(area.right, area.top), turned(area.right, area.bottom)},
          MultiplyByAlpha(color_, BlendMode::kAlpha));
  return true;
}

// Corners and mask positions come as top left, bottom left, top right, bottom right, and the two
// triangles share the diagonal between the middle two.
void RenderDeviceGLES2::AddQuad(const DrawSource& source, const Corners& corners, const Area& area,
                                const Corners& mask, PackedColor color) {
  // Black drawn opaque isn't caught here, since its alpha is 0xFF.
  if (color == 0) return;  // invisible
  const auto vertex = [color](Vertex position, float u, float v, Vertex mask_uv) {
    return DrawVertex{position.x, position.y, u, v, mask_uv.x, mask_uv.y, color};
  };
  const DrawVertex top_left = vertex(corners[0], area.left, area.top, mask[0]);
  const DrawVertex bottom_left = vertex(corners[1], area.left, area.bottom, mask[1]);
  const DrawVertex top_right = vertex(corners[2], area.right, area.top, mask[2]);
  const DrawVertex bottom_right = vertex(corners[3], area.right, area.bottom, mask[3]);
  const DrawVertex triangles[] = {top_left,  bottom_left, top_right,
                                  top_right, bottom_left, bottom_right};
  frame_.Add(source, triangles, WindowClip());
}

// Free geometry

void RenderDeviceGLES2::DrawVertices(Texture2D* texture, std::span<const TexturedVertex> vertices,
                                     Primitive primitive) {
  const auto* picture = static_cast<Texture2DGLES2*>(texture);
  // A missing or empty texture doesn't stop the drawing, as it does in DrawTexture; the shape then
  // appears in the plain colour.
  const bool is_textured = picture && !picture->IsEmpty();
  const bool is_light = texture && texture->blend_mode == BlendMode::kAdditive;
  const PackedColor color =
      MultiplyByAlpha(color_, is_light ? BlendMode::kAdditive : BlendMode::kAlpha);
  const auto convert = [&](const TexturedVertex& vertex) {
    // SetTransform has no effect on free geometry: only viewport and zoom are applied.
    DrawVertex result = PlainVertex(ToWindow(vertex.position), color);
    if (is_textured) {
      result.u = vertex.uv.x;
      result.v = 1 - vertex.uv.y;
    }
    return result;
  };
  DrawSource source;
  if (is_textured) source = {picture->gl_texture(), nullptr, Sampling::kLinear, false};
  frame_.Add(source, MakeTriangles(vertices, convert, primitive), WindowClip());
}

// Large drawings are matched by their order in the frame: the second is compared with the second
// of the last frame. One more at the front therefore shifts the rest, and those that differ are
// converted again.
void RenderDeviceGLES2::DrawColoredVertices(std::span<const ColoredVertex> vertices,
                                            Primitive primitive) {
  const auto convert = [&](const ColoredVertex& vertex) {
    return PlainVertex(ToWindow(vertex.position), MultiplyByAlpha(vertex.color, BlendMode::kAlpha));
  };
  const Rect clip = WindowClip();
  if (vertices.size() < kManyVertices)
    return frame_.Add({}, MakeTriangles(vertices, convert, primitive), clip);

  if (next_drawing_ == drawings_.size()) drawings_.emplace_back();
  Drawing& last = drawings_[next_drawing_++];
  const std::array<float, 3> place{ToWindow(Vertex{}).x, ToWindow(Vertex{}).y, zoom_};
  // Everything that shapes the triangles is compared. color_ isn't, because each vertex brings its
  // own. A new entry has no vertices and so never matches.
  const bool is_same =
      last.primitive == primitive && last.clip == clip && last.place == place &&
      last.vertices.size() == vertices.size() &&
      std::memcmp(last.vertices.data(), vertices.data(), vertices.size_bytes()) == 0;
  if (!is_same) {
    last.vertices.assign(vertices.begin(), vertices.end());
    last.primitive = primitive;
    last.clip = clip;
    last.place = place;
    last.triangles = DrawList::Keep(MakeTriangles(vertices, convert, primitive), clip);
  }
  frame_.Add(last.triangles);
}

// The result lies in free_triangles_ and holds only until the next call, so it has to be added or
// kept at once.
template <typename V, typename Convert>
std::span<const DrawVertex> RenderDeviceGLES2::MakeTriangles(std::span<const V> vertices,
                                                             const Convert& convert,
                                                             Primitive primitive) {
  if (vertices.size() < 3) return {};
  const size_t step = primitive == Primitive::kTriangles ? 3 : 1;
  // Seven vertices as kTriangles give (7 - 3) / 3 + 1 = 2 triangles, and the seventh is ignored;
  // six in a strip or fan give 4. Fewer than three had to leave before, or the subtraction would
  // wrap around.
  const size_t count = 3 * ((vertices.size() - 3) / step + 1);
  // Written in place and never cleared: a chart has so many that either would be half the work.
  if (free_triangles_.size() < count) free_triangles_.resize(count);
  auto corner = free_triangles_.begin();
  for (size_t i = 2; i < vertices.size(); i += step) {
    // i is the last corner of each triangle. A fan always starts from vertex 0, the others from
    // two before i.
    const size_t first = primitive == Primitive::kTriangleFan ? 0 : i - 2;
    for (const size_t index : {first, i - 1, i}) *corner++ = convert(vertices[index]);
  }
  return std::span(free_triangles_).first(count);
}

std::unique_ptr<Texture2D> RenderDeviceGLES2::CreateTexture() {
  return std::make_unique<Texture2DGLES2>(textures_);
}

// Texts

void RenderDeviceGLES2::AddShapeFont(std::unique_ptr<ShapeFont> font) {
  texts_.AddShapeFont(std::move(font));
}

void RenderDeviceGLES2::SetFont(std::string_view face, int size, int style) {
  font_.face = face;
  // The scale is applied here, so SetTextScale acts only from the next SetFont on. Fractions are
  // cut: 15 at 1.25 gives 18.
  font_.size = static_cast<int>(static_cast<float>(size) * text_scale_);
  font_.style = style;
}

void RenderDeviceGLES2::SetTextColors(PackedColor text, PackedColor shadow) {
  text_color_ = text;
  shadow_color_ = shadow;
}

Size RenderDeviceGLES2::TextExtent(std::string_view text) { return texts_.Measure(text, font_); }

void RenderDeviceGLES2::DrawText(std::string_view text, int x, int y) {
  if (text.empty() || !is_ready_) return;
  const Size size = TextExtent(text);
  const Rect clip = GetClipRect();
  const bool is_visible = !Rect::At(x, y, size.width, size.height).Intersect(clip).IsEmpty();
  // Saves painting texts outside the clip. With a transform the plain place says little, as the
  // text may turn or scale into view.
  if (!is_visible && !is_transformed_) return;

  TextStyle style = font_;
  // The text is painted at its size in the window, so its pieces are measured in window pixels.
  style.zoom = zoom_;
  const TextRuns::Run& run = texts_.Paint(text, style, text_color_, shadow_color_);
  const PackedColor color = MultiplyByAlpha(
      run.has_own_colors ? OnlyAlphaOf(text_color_) : text_color_, BlendMode::kAlpha);
  const Sampling sampling = is_transformed_ ? Sampling::kLinear : Sampling::kNearest;
  const Rect origin = ToWindow({x, y, x, y});
  const auto corner = [&](int left, int top) {
    if (!is_transformed_) return VertexAt(origin.left + left, origin.top + top);
    // Transformed multiplies by the zoom again, so the piece's pixels are first divided by it.
    return Transformed({static_cast<float>(x) + static_cast<float>(left) / zoom_,
                        static_cast<float>(y) + static_cast<float>(top) / zoom_});
  };
  for (const TextRuns::Piece& piece : run.pieces) {
    const Rect& place = piece.place;
    AddQuad({piece.page, nullptr, sampling, false},
            {corner(place.left, place.top), corner(place.left, place.bottom),
             corner(place.right, place.top), corner(place.right, place.bottom)},
            AreaOf(*piece.page, piece.source), {}, color);
  }
}

}  // namespace quorli
