#pragma once
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace engine {

struct VideoPicture { // RGBA, bottom row first
    int Width = 0, Height = 0;
    std::vector<uint8_t> Pixels;
};

// Decodes the frames of a video in order. Not thread-safe.
class VideoFile {
  public:
    // Opens a file or a web address; throws DataError if that fails or there are no frames. Once isGivenUp is true,
    // pending disk and network reads end with an error.
    VideoFile(const std::string& url, const std::atomic<bool>& isGivenUp);
    ~VideoFile();

    bool Next(VideoPicture& picture, double& seconds); // false: the end. Damaged frames are skipped.
    void Seek(double seconds);                         // the next frame is the one shown at that time
    double Length() const;                             // 0: unknown
    double PictureSeconds() const;                     // duration of one frame

  private:
    struct Data;
    std::unique_ptr<Data> m_data;
};

} // namespace engine
