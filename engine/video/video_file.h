#pragma once
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace engine {

struct VideoPicture { // 4 bytes a pixel, the bottom row first
    int Width = 0, Height = 0;
    std::vector<uint8_t> Pixels;
};

// A video's pictures, one after the other. For one thread.
class VideoFile {
  public:
    // A file or a web address; DataError when it can't be opened or holds no pictures. Once isGivenUp is true, whatever
    // waits for the network or the disk ends with an error.
    VideoFile(const std::string& url, const std::atomic<bool>& isGivenUp);
    ~VideoFile();

    bool Next(VideoPicture& picture, double& seconds); // false: the end. A damaged picture is passed over
    void Seek(double seconds);                         // the next picture is the one shown at that time
    double Length() const;                             // 0: unknown
    double PictureSeconds() const;                     // how long one is shown

  private:
    struct Data;
    std::unique_ptr<Data> m_data;
};

} // namespace engine
