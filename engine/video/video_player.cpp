#include "engine/video/video_player.h"

#include "common/content.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/render/graphics_device.h"
#include "engine/scene/scene.h"
#include "engine/video/video_decoder.h"

namespace engine {

COMPONENT(VideoPlayer, Component, url, loop, playOnAwake, onPrepared, onEnd, onFailed, Prepare, Play, Pause, Stop, Seek,
          IsPlaying)

VideoPlayer::VideoPlayer() = default;
VideoPlayer::~VideoPlayer() = default;

static std::string PlaceOf(const std::string& url) {
    bool isFull = url.starts_with('/') || url.find("://") != url.npos;
    return isFull ? url : common::ContentFile(url);
}

void VideoPlayer::Prepare() {
    m_decoder.reset();
    m_opened = url;
    m_isPrepared = false;
    m_time = m_roundStart = 0;
    m_round = 0;
    m_texture = nullptr;
    m_picture = {};
    try {
        if (!url.empty()) m_decoder = std::make_unique<VideoDecoder>(PlaceOf(url), loop);
    } catch (const common::DataError& error) { // a path outside the content folder
        common::SimLog::Error("The video can't be played: {0}", error.what());
        onFailed.Raise();
    }
}

void VideoPlayer::Play() {
    if (m_opened != url) Prepare();
    if (m_decoder && m_decoder->HasEnded(m_time)) Seek(0); // replay from the start
    m_isPlaying = true;
}
void VideoPlayer::Pause() { m_isPlaying = false; }
void VideoPlayer::Stop() {
    m_isPlaying = false;
    if (m_decoder && m_time > 0) Seek(0);
}

void VideoPlayer::Seek(float seconds) {
    if (!m_decoder) return;
    m_decoder->Seek(seconds);
    m_time = std::max(seconds, 0.f);
    m_roundStart = 0;
    m_round = 0;
}

float VideoPlayer::Time() const { return float(m_time - m_roundStart); }
float VideoPlayer::Length() const { return m_decoder ? float(m_decoder->Length()) : 0; }
const TexturePtr& VideoPlayer::Texture() const { return m_texture ? m_texture : BlackTexture(); }

void VideoPlayer::OnEnable() {
    if (playOnAwake) Play();
}
void VideoPlayer::OnDisable() { Pause(); }

void VideoPlayer::OnFrame() {
    if (!m_decoder) return;
    if (m_decoder->GetState() == VideoDecoder::State::Failed) {
        m_decoder.reset();
        m_isPlaying = false;
        return onFailed.Raise();
    }
    if (m_decoder->GetState() == VideoDecoder::State::Opening) return;
    m_decoder->SetLoop(loop);
    if (IsPlaying() && !m_decoder->IsStarved(m_time)) m_time += double(Time::UnscaledDelta());
    ShowNext();
}

void VideoPlayer::ShowNext() {
    int round = m_round;
    if (m_decoder->Take(m_time, m_picture, round)) {
        const int width = m_picture.Width, height = m_picture.Height;
        EnsureTexture(m_texture, {.Width = width, .Height = height});
        GraphicsDevice::Current().SetPixels(*m_texture, m_picture.Pixels.data());
    }
    if (!m_isPrepared && m_texture) {
        m_isPrepared = true;
        return onPrepared.Raise(); // a listener may change this player in any way
    }
    if (round != m_round) {
        m_round = round;
        m_roundStart = m_time;
        return onEnd.Raise();
    }
    if (!m_isPlaying || !m_decoder->HasEnded(m_time)) return;
    m_isPlaying = false;
    onEnd.Raise();
}

} // namespace engine
