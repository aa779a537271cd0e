#pragma once
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "engine/video/video_file.h"

namespace engine {

// Decodes a video a few frames ahead on a worker thread. In a loop, its time continues to grow over the rounds.
class VideoDecoder {
  public:
    VideoDecoder(std::string url, bool isLoop);
    ~VideoDecoder();

    enum class State { Opening, Ready, Failed };
    State GetState();
    double Length();
    void SetLoop(bool isLoop);
    void Seek(double seconds); // relative to the start of the first round
    // Swaps the frame for the given time with the caller's previous one. False: no newer frame is due.
    bool Take(double time, VideoPicture& shown, int& round);
    bool IsStarved(double time); // no newer frame is decoded yet: the player's clock must wait
    bool HasEnded(double time);  // the last frame has been shown for its full duration

  private:
    struct Frame {
        VideoPicture Picture;
        double Time;
        int Round;
    };
    void Work();
    void Decode(VideoFile& file);
    static constexpr size_t MaxDecodedFrames = 4;

    const std::string m_url;
    std::atomic<bool> m_isCancelled = false;
    std::mutex m_lock; // guards the members below
    std::condition_variable m_changed;
    State m_state = State::Opening;
    std::deque<Frame> m_frames;
    std::vector<VideoPicture> m_spare; // buffers to be reused
    bool m_isLoop;
    double m_length = 0, m_pictureSeconds = 0.04;
    double m_seekTo = -1; // requested seek position; -1: none
    double m_offset = 0;  // start of the current round
    double m_end = 0;     // end of the last decoded frame
    int m_round = 0;
    bool m_isAtEnd = false;
    std::thread m_worker; // last member: its thread uses the others
};

} // namespace engine
