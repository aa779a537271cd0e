#pragma once
#include <memory>
#include <string>

#include "engine/reflect/kind.h"
#include "engine/render/texture.h"
#include "engine/scene/component.h"
#include "engine/scene/ui_event.h"
#include "engine/video/video_file.h"

// Plays a video in the interface. A worker thread decodes ahead; playback follows the frame time.
//     player->url = "Videos/Welcome.mp4";
//     player->onPrepared.Handlers.Add([=] { image->Texture = player->Texture(); });
//     player->Play();
// A missing or broken video is logged once and raises onFailed; onPrepared never follows, and the texture stays black.
namespace engine {

class VideoDecoder;

class VideoPlayer : public Component {
  public:
    std::string url; // a content file, an absolute path or a web address
    bool loop = false;
    bool playOnAwake = false;
    UIEvent<> onPrepared, onEnd, onFailed; // onEnd: at the end of each round of a loop, too

    VideoPlayer();
    ~VideoPlayer() override;

    void Prepare(); // opens the url and shows its first frame
    void Play();    // calls Prepare() if necessary
    void Pause();
    void Stop(); // and returns to the start
    void Seek(float seconds);
    bool IsPrepared() const { return m_isPrepared; }
    bool IsPlaying() const { return m_isPlaying && m_isPrepared; }
    float Time() const;                // seconds since the start of the current round
    float Length() const;              // 0: unknown
    const TexturePtr& Texture() const; // black until prepared; replaced by each Prepare()
    const VideoPicture& Picture() const { return m_picture; }

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override; // pauses

  private:
    void ShowNext();
    std::string m_opened;                    // the url that is open
    std::unique_ptr<VideoDecoder> m_decoder; // null: nothing is open, or it failed
    VideoPicture m_picture;
    TexturePtr m_texture;
    double m_time = 0, m_roundStart = 0;
    int m_round = 0;
    bool m_isPrepared = false, m_isPlaying = false;
};

} // namespace engine
