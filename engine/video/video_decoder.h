#pragma once
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "engine/video/video_file.h"

namespace engine {

// Decodes a video a few pictures ahead, on a thread of its own. Its time grows on over the rounds of a loop.
class VideoDecoder {
  public:
    VideoDecoder(std::string url, bool isLoop);
    ~VideoDecoder();

    enum class State { Opening, Ready, Failed };
    State GetState();
    double Length();
    void SetLoop(bool isLoop);
    void Seek(double seconds); // within the first round
    // The picture for that time, swapped with what the caller showed before; false: the old one stays.
    bool Take(double time, VideoPicture& shown, int& round);
    bool IsStarved(double time); // nothing newer is there yet: the clock waits
    bool HasEnded(double time);  // the last picture was shown as long as it should be

  private:
    struct Frame {
        VideoPicture Picture;
        double Time;
        int Round;
    };
    void Work();
    void Decode(VideoFile& file);
    static constexpr size_t Ahead = 4;

    const std::string m_url;
    std::atomic<bool> m_isGivenUp = false;
    std::mutex m_lock; // for what follows
    std::condition_variable m_changed;
    State m_state = State::Opening;
    std::deque<Frame> m_frames;
    std::vector<VideoPicture> m_spare; // their memory is used again
    bool m_isLoop;
    double m_length = 0, m_pictureSeconds = 0.04;
    double m_seekTo = -1; // asked for
    double m_offset = 0;  // of this round
    double m_end = 0;     // of the last picture
    int m_round = 0;
    bool m_isAtEnd = false;
    std::thread m_worker; // last: it uses all of the above
};

} // namespace engine
