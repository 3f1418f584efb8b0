#pragma once

#include <cstdint>
#include <memory>
#include <span>

namespace platform {

class MovieSource;

/// Decodes the pictures of a movie, in order. Whoever opens it owns it.
class MovieVideo {
 public:
  /// A Theora comment by which a movie says that only its luma matters.
  static constexpr char kGreyTag[] = "GREYSCALE";

  struct Format {
    int width = 0;
    int height = 0;
    double framesPerSecond = 0;
    bool grey = false;
  };

  /// One byte for each pixel, in rows from the top that lie `pitch` apart.
  struct Plane {
    int width = 0;
    int height = 0;
    int pitch = 0;
    std::span<const uint8_t> rows;
  };

  struct Picture {
    Plane luma;
    Plane chromaBlue;
    Plane chromaRed;
  };

  /// Null when the source holds no video that can be played.
  static std::unique_ptr<MovieVideo> Open(MovieSource& source);
  ~MovieVideo();

  const Format& GetFormat() const { return mFormat; }
  /// False after the last frame, and when the file is damaged.
  bool DecodeFrame();
  int FramesDecoded() const { return mFramesDecoded; }
  /// Whether the last frame has been decoded.
  bool Ended() const;
  /// The frame decoded last. It lasts until the next is decoded.
  Picture GetPicture() const;

 private:
  struct Theora;

  explicit MovieVideo(std::unique_ptr<Theora> theora);

  std::unique_ptr<Theora> mTheora;
  Format mFormat;
  int mFramesDecoded = 0;
};

}  // namespace platform
