#include "client/widgets/ui_video_player_item.h"

#include "client/framework/engine_object_extend.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/widget_tools.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/video/video_player.h"

namespace client {

COMPONENT(UIVideoPlayerItem, engine::Component, rawImage, previewImg, bigNode, currUrl, isBig, isPause, PlayUrl,
          HideBigNode, Init, Play, Pause, Stop, Reset, SetSmallImage)

static engine::Object* ObjectOf(const engine::Ref<engine::RawImage>& image) {
    return image ? &image->Owner() : nullptr;
}

void UIVideoPlayerItem::OnAwake() {
    isBig = false;
    isPause = true;
    SetShown(bigNode, false);
    m_videoPlayer = Owner().Get<engine::VideoPlayer>();
    if (m_videoPlayer) m_videoPlayer->onPrepared.Handlers.Add([this] { Prepared(); }, this);
}

void UIVideoPlayerItem::Init(std::function<void()> ac, bool isLoop) {
    if (!m_videoPlayer) return;
    m_initAc = std::move(ac);
    m_videoPlayer->loop = isLoop;
    m_videoPlayer->url = currUrl;
    m_videoPlayer->Prepare();
}
void UIVideoPlayerItem::Prepared() {
    common::SimLog::Info("准备好了");
    if (rawImage) rawImage->Texture = m_videoPlayer->Texture();
    if (m_smallImage) m_smallImage->Texture = m_videoPlayer->Texture();
    if (auto ready = std::exchange(m_initAc, nullptr)) ready();
}

void UIVideoPlayerItem::PlayUrl(const std::string& url, bool isLoop) {
    if (!url.empty()) currUrl = url;
    if (currUrl.empty()) return;
    isBig = true;
    SetShown(bigNode, true);
    SetShown(ObjectOf(rawImage), false);
    Init([this] { Reset(); }, isLoop);
}
void UIVideoPlayerItem::HideBigNode() {
    isBig = false;
    SetShown(bigNode, false);
    Stop();
}

void UIVideoPlayerItem::Play() {
    if (!m_videoPlayer || m_videoPlayer->IsPlaying()) return;
    m_videoPlayer->Play();
    SetShown(ObjectOf(rawImage), true);
    isPause = false;
}
void UIVideoPlayerItem::Pause() {
    if (!m_videoPlayer || !m_videoPlayer->IsPlaying()) return;
    m_videoPlayer->Pause();
    isPause = true;
}
void UIVideoPlayerItem::Stop() {
    if (!m_videoPlayer || !m_videoPlayer->IsPlaying()) return;
    m_videoPlayer->Stop();
    isPause = true;
    SetShown(ObjectOf(rawImage), false);
}
void UIVideoPlayerItem::Reset() {
    Stop();
    Play();
}

void UIVideoPlayerItem::SetSmallImage(engine::RawImage* img) {
    m_smallImage = img;
    if (img && rawImage) img->Texture = rawImage->Texture;
}
void UIVideoPlayerItem::SetPreview(const engine::Sprite* sprite) {
    if (previewImg) SetSprite(*previewImg, sprite);
}

} // namespace client
