#pragma once
#include <memory>
#include <string>

#include "engine/reflect/kind.h"
#include "engine/render/texture.h"
#include "engine/scene/component.h"
#include "engine/scene/ui_event.h"
#include "engine/video/video_file.h"

// Shows a video in the interface. A worker decodes ahead; the picture changes with the frames' time.
//     player->url = "Videos/Welcome.mp4";
//     player->onPrepared.Handlers.Add([=] { image->Texture = player->Texture(); });
//     player->Play();
// A missing or broken video is logged once and raises onFailed; it is never prepared, and its texture stays dark.
namespace engine {

class VideoDecoder;

class VideoPlayer : public Component {
  public:
    std::string url; // a content file, a full path or a web address
    bool loop = false;
    bool playOnAwake = false;
    UIEvent<> onPrepared, onEnd, onFailed; // onEnd at the end of each round

    VideoPlayer();
    ~VideoPlayer() override;

    void Prepare(); // opens url anew and shows its first picture
    void Play();    // prepares first when that is still to do
    void Pause();
    void Stop(); // and back to the beginning
    void Seek(float seconds);
    bool IsPrepared() const { return m_isPrepared; }
    bool IsPlaying() const { return m_isPlaying && m_isPrepared; }
    float Time() const;                // seconds, within this round
    float Length() const;              // 0: unknown
    const TexturePtr& Texture() const; // another one after each Prepare; black until then
    const VideoPicture& Picture() const { return m_picture; }

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override; // pauses

  private:
    void ShowNext();
    std::string m_opened;                    // the url
    std::unique_ptr<VideoDecoder> m_decoder; // none: nothing is open, or it failed
    VideoPicture m_picture;
    TexturePtr m_texture;
    double m_time = 0, m_roundStart = 0;
    int m_round = 0;
    bool m_isPrepared = false, m_isPlaying = false;
};

} // namespace engine
