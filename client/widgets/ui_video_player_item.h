#pragma once
#include <functional>
#include <string>

#include "engine/scene/object.h"

namespace engine {
struct Image;
struct RawImage;
struct Sprite;
class VideoPlayer;
} // namespace engine
namespace client {

// Plays a video in a large view, and optionally also in a small one.
class UIVideoPlayerItem : public engine::Component {
  public:
    engine::Ref<engine::RawImage> rawImage;
    engine::Ref<engine::Image> previewImg;
    engine::Ref<engine::Object> bigNode;
    std::string currUrl;
    bool isBig = false, isPause = true;

    void PlayUrl(const std::string& url, bool isLoop); // an empty url replays the last video
    void HideBigNode();
    void Init(std::function<void()> ac, bool isLoop); // ac: called when the video is ready
    void Play();
    void Pause();
    void Stop();
    void Reset(); // restarts from the beginning
    void SetSmallImage(engine::RawImage* img);
    void SetPreview(const engine::Sprite* sprite);
    void Prepared();

    void OnAwake() override;

  private:
    engine::Ref<engine::VideoPlayer> m_videoPlayer;
    engine::Ref<engine::RawImage> m_smallImage;
    std::function<void()> m_initAc;
};

} // namespace client
