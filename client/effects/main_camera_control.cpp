#include "client/effects/main_camera_control.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/camera_shake.h"
#include "client/bridge/world_camera.h"
#include "client/effects/camera_animation.h"
#include "client/effects/camera_cull_controller.h"
#include "client/effects/graphics_controller.h"
#include "client/effects/runtime_info.h"
#include "client/effects/toon_render_feature.h"
#include "client/effects/ui_camera_control.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "client/framework/screen_host.h"
#include "client/net/analytics_manager.h"
#include "client/tables/resource_asset_config.h"
#include "common/log.h"
#include "engine/app/application.h"
#include "engine/app/settings.h"
#include "engine/audio/audio_source.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"

namespace client {

using namespace engine;

COMPONENT(MainCameraControl, Component, mPosition, mAngles, mScale, otherUINode, gameUINode)

glm::vec2 MainCameraControl::UISize() { return Instance->otherUINode->Rect->Size; }

// Reports the size of the player's screen to the analytics, once for each size.
static void ReportResolution(glm::vec2 size) {
    constexpr const char* Key = "Login_Device_Resolution";
    const std::string text = common::Format("{0}:{1}_{2}", Key, size.x, size.y);
    if (Settings::GetText(Key) == text) return;
    Settings::SetText(Key, text);
    AnalyticsManager::LogEvent(text);
    common::SimLog::Info("{0}", text);
}

void MainCameraControl::OnAwake() {
    Instance = this;
    if (Application* application = Application::Current()) application->TargetFrameRate = 60;
    WorldCamera = Owner().Get<Camera>();
    if (WorldCamera) FarClipPlane = WorldCamera->farClip;
    Screens().CamerasToGame = [] {
        if (Instance) Instance->ToGame();
        UICameraControl::ToGame();
    };
    Screens().CamerasToOther = [] {
        if (Instance) Instance->ToOther();
        UICameraControl::ToOther();
    };
}

void MainCameraControl::OnFrame() {
    if (m_isReported || !otherUINode || !otherUINode->Rect || otherUINode->Rect->Size.x <= 0) return;
    ReportResolution(otherUINode->Rect->Size);
    m_isReported = true;
}

void MainCameraControl::OnDestroy() {
    if (Instance == this) Instance = nullptr;
}

// The frame rate while there is no input, lower outside battles to save the battery.
static void SetIdleFrameRate(int rate) {
    if (Application* application = Application::Current()) application->IdleFrameRate = rate;
}

void MainCameraControl::ToGame() {
    SetIdleFrameRate(0);
    ToonRenderFeature::Install();
    RuntimeInfo::SetIsInGame(true);
    Owner().Get<engine::Camera>()->clearFlags = engine::ClearFlags::Sky;
    GraphicsController::Instance().SetRenderType(CameraRenderType::All);
    SetShown(otherUINode, false);
    SetShown(gameUINode, true);
    if (auto* ears = Owner().Get<AudioListener>()) ears->SetEnabled(false); // CameraFollow has a listener of its own
    if (!m_gameNode) {
        m_gameNode = ObjectTools::AddGameObject(GameControlPath, &Owner());
        if (!m_gameNode) return;
        m_cameraFollow = m_gameNode->Get<CameraFollow>();
        m_cameraShake = m_gameNode->Get<CameraShake>();
        m_cameraAnimation = m_gameNode->Get<CameraAnimation>();
        m_cameraCullController = m_gameNode->Get<CameraCullController>();
    }
    m_gameNode->SetActive(true);
    m_cameraFollow->Init(Owner());
    m_cameraShake->Init(Owner());
    m_cameraAnimation->Init(Owner());
    m_cameraCullController->Init(*WorldCamera);
}

void MainCameraControl::ToOther() {
    SetIdleFrameRate(30);
    ToonRenderFeature::Install();
    RuntimeInfo::SetIsInGame(false);
    Owner().Get<engine::Camera>()->clearFlags = engine::ClearFlags::Color; // visible until the scene's first page opens
    SetShown(otherUINode, true);
    SetShown(gameUINode, false);
    if (auto* ears = Owner().Get<AudioListener>()) ears->SetEnabled(true);
    SetShown(m_gameNode, false);
    Owner().SetWorldPosition(mPosition);
    Owner().SetAngles(mAngles);
    Owner().Scale = mScale;
}

[[maybe_unused]] static const common::Connection s_applied =
    ResourceAssetConfig::Applied.Add([](const ResourceAssetConfig& table) {
        if (MainCameraControl::Instance) MainCameraControl::Instance->InitBgmAudio(table.bgmAudioRef.Path);
    });
void MainCameraControl::InitBgmAudio(const std::string& reference) {
    if (reference.empty() || !otherUINode || m_isInitBgmAudio) return;
    m_isInitBgmAudio = true;
    if (Object* music = ObjectTools::AddGameObject(reference)) music->SetParent(otherUINode.Get(), Keep::World);
}

} // namespace client
