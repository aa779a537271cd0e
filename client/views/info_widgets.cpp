#include "client/views/info_widgets.h"

#include <algorithm>

#include "client/bridge/view_tools.h"
#include "client/bridge/vorlan_tools.h"
#include "client/bridge/world_camera.h"
#include "engine/reflect/register.h"
#include "engine/render/camera.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/casting.h"
#include "sim/model/frame.h"
#include "sim/model/machine.h"
#include "sim/model/prop.h"
#include "sim/tables/prop_box_config.h"

namespace client {

namespace FrameExtensions = sim::FrameExtensions;

COMPONENT(InfoWidget, engine::Component, node, fillImg)
COMPONENT(UIMachineInfo, InfoWidget, minShowTick)
COMPONENT(UITeleportInfo, InfoWidget)
COMPONENT(UIBoosterInfo, InfoWidget)
COMPONENT(UICastingInfo, InfoWidget)
COMPONENT(UIPropBoxInfo, InfoWidget)

engine::Object& InfoWidget::MakePlaceholder(engine::Object* made) {
    if (!made) made = &engine::NewObject("Missing sign", ObjectTools::FindTransform(nullptr, "UIGameInfo50"));
    if (!made->Rect) made->Rect = std::make_unique<engine::Rect>();
    return *made;
}

void InfoWidget::InitData(int32_t id, int32_t time) {
    m_id = id;
    m_totalTick = std::max(time, 1);
}

// Corrects a world position for the perspective, so that a ring is right above its object at the screen's sides, too.
static glm::vec3 Upright(glm::vec3 place) {
    const engine::Camera* camera = WorldCamera.Get();
    return camera ? UIViewTools::Correct(*camera, place, camera->Aspect()) : place;
}

void InfoWidget::UpdatePos(glm::vec3 position, glm::vec3 offset) {
    m_pos = position;
    m_v3 = offset;
    constexpr float Margin = -0.1f;
    const glm::vec3 place = Upright(position + offset);
    const bool isVisible = CheckInMainCamera(place, Margin, Margin);
    if (Owner().IsActive() != isVisible) Owner().SetActive(isVisible);
    if (!isVisible) return;
    if (const auto point = UIViewTools::WordToViewPoint(place)) engine::SetCanvasPosition(Owner(), *point);
}

void InfoWidget::ShowFill(float part) {
    const bool shows = part >= 0;
    if (node && node->IsActive() != shows) node->SetActive(shows);
    if (shows && fillImg) fillImg->fillAmount = part;
}
void InfoWidget::UpdateFillImg() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    ShowFill(frame && frame->GameStatus() != sim::GameStatus::End ? Fill(*frame) : -1);
}
void InfoWidget::OnLateFrame() {
    UpdateFillImg();
    UpdatePos(m_pos, m_v3);
}
float InfoWidget::PartOf(const sim::Frame& frame, int32_t endTick) const {
    return float(std::min(frame.Number() + m_totalTick - endTick, m_totalTick)) / float(m_totalTick);
}

float UIMachineInfo::Fill(sim::Frame& frame) const {
    const sim::MachineC* machine = FrameExtensions::TryGetMachine(frame, m_id);
    return m_totalTick >= minShowTick && machine && frame.Number() < machine->Tick ? PartOf(frame, machine->Tick) : -1;
}
float UITeleportInfo::Fill(sim::Frame& frame) const {
    const int32_t* fires = FrameExtensions::TryGetTeleportTick(frame, m_id);
    return fires && *fires != 0 ? PartOf(frame, *fires) : -1;
}
float UIBoosterInfo::Fill(sim::Frame& frame) const {
    const int32_t* ready = FrameExtensions::TryGetBoosterTick(frame, m_id);
    return ready && frame.Number() < *ready ? PartOf(frame, *ready) : -1;
}

// --- Castings

static const sim::Casting* CastingOf(sim::Frame& frame, int32_t id) {
    return frame.Resolve(frame.Global()->CastingDict).TryGet(id);
}
void UICastingInfo::InitData(int32_t id, glm::vec3 position) {
    m_id = id;
    m_pos = position;
}
float UICastingInfo::Fill(sim::Frame& frame) const {
    const sim::Casting* casting = CastingOf(frame, m_id);
    return casting ? float(frame.Number() - casting->CreateTick) / float(std::max(casting->Duration, 1)) : -1;
}
void UICastingInfo::OnLateFrame() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (frame && !CastingOf(*frame, m_id)) {
        Item self = this;
        return RecycleInfo(self);
    }
    UpdateFillImg();
    if (const auto point = UIViewTools::WordToViewPoint(Upright(m_pos))) engine::SetCanvasPosition(Owner(), *point);
}

// --- Loot boxes

void UIPropBoxInfo::UpdateFillImg(const sim::PropBox& box) {
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    const sim::GameStatus status = frame ? frame->GameStatus() : sim::GameStatus::End;
    constexpr int Opening = 1;
    if (status == sim::GameStatus::End || status == sim::GameStatus::BanInteracting || box.Type != Opening)
        return ShowFill(-1);
    const int32_t time = sim::PropBoxConfig::GetPropBoxData(box.Id).OpenTime, total = std::max(time, 1);
    if (time == 0 || box.StartOpenTime + time == 0) return ShowFill(-1);
    ShowFill(float(std::min(frame->Number() - box.StartOpenTime, total)) / float(total));
}

} // namespace client
