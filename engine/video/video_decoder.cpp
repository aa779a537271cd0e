#include "engine/video/video_decoder.h"

#include "common/errors.h"
#include "common/log.h"

namespace engine {

VideoDecoder::VideoDecoder(std::string url, bool isLoop)
    : m_url(std::move(url)), m_isLoop(isLoop), m_worker([this] { Work(); }) {}

VideoDecoder::~VideoDecoder() {
    {
        std::lock_guard lock(m_lock);
        m_isCancelled = true;
    }
    m_changed.notify_all();
    m_worker.join();
}

void VideoDecoder::Work() {
    try {
        VideoFile file(m_url, m_isCancelled);
        {
            std::lock_guard lock(m_lock);
            m_length = file.Length();
            m_pictureSeconds = file.PictureSeconds();
        }
        Decode(file);
    } catch (const std::exception& error) {
        std::lock_guard lock(m_lock);
        if (m_isCancelled) return;
        common::SimLog::Error("The video can't be played: {0}", error.what());
        m_state = State::Failed;
    }
}

void VideoDecoder::Decode(VideoFile& file) {
    std::unique_lock lock(m_lock);
    while (true) {
        m_changed.wait(lock, [this] {
            bool hasWork = m_isAtEnd ? m_isLoop && m_end > 0 : m_frames.size() < MaxDecodedFrames;
            return m_isCancelled || m_seekTo >= 0 || hasWork;
        });
        if (m_isCancelled) return;
        double start = -1;
        if (m_seekTo >= 0) {
            start = m_seekTo;
            m_seekTo = -1;
            m_offset = 0;
            m_round = 0;
        } else if (m_isAtEnd) { // the next loop
            start = 0;
            m_offset = m_end;
            ++m_round;
        }
        m_isAtEnd = false;
        VideoPicture picture;
        if (!m_spare.empty()) {
            picture = std::move(m_spare.back());
            m_spare.pop_back();
        }
        lock.unlock();
        if (start >= 0) file.Seek(start);
        double time = 0;
        bool isThere = file.Next(picture, time);
        lock.lock();
        if (m_seekTo >= 0) continue; // a seek was requested during decoding
        if (!isThere) {
            if (m_state == State::Opening) throw common::DataError(m_url + ": it has no frames");
            m_isAtEnd = true;
            continue;
        }
        m_state = State::Ready;
        m_end = m_offset + time + m_pictureSeconds;
        m_frames.push_back({std::move(picture), m_offset + time, m_round});
    }
}

VideoDecoder::State VideoDecoder::GetState() {
    std::lock_guard lock(m_lock);
    return m_state;
}
double VideoDecoder::Length() {
    std::lock_guard lock(m_lock);
    return m_length;
}

void VideoDecoder::SetLoop(bool isLoop) {
    std::lock_guard lock(m_lock);
    if (m_isLoop == isLoop) return;
    m_isLoop = isLoop;
    m_changed.notify_all();
}

void VideoDecoder::Seek(double seconds) {
    std::lock_guard lock(m_lock);
    m_seekTo = std::max(seconds, 0.);
    for (Frame& frame : m_frames) m_spare.push_back(std::move(frame.Picture));
    m_frames.clear();
    m_isAtEnd = false;
    m_changed.notify_all();
}

bool VideoDecoder::Take(double time, VideoPicture& shown, int& round) {
    std::lock_guard lock(m_lock);
    bool isNew = false;
    while (!m_frames.empty() && m_frames.front().Time <= time + 1e-6) {
        std::swap(shown, m_frames.front().Picture);
        round = m_frames.front().Round;
        m_spare.push_back(std::move(m_frames.front().Picture));
        m_frames.pop_front();
        isNew = true;
    }
    if (isNew) m_changed.notify_all();
    return isNew;
}

bool VideoDecoder::IsStarved(double time) {
    std::lock_guard lock(m_lock);
    return m_frames.empty() && (!m_isAtEnd || m_isLoop) && time >= m_end - m_pictureSeconds;
}

bool VideoDecoder::HasEnded(double time) {
    std::lock_guard lock(m_lock);
    return m_isAtEnd && !m_isLoop && m_frames.empty() && m_seekTo < 0 && time >= m_end;
}

} // namespace engine
