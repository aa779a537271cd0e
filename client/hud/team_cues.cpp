#include <algorithm>
#include <array>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/vorlan_tools.h"
#include "engine/reflect/register.h"
#include "engine/ui/button.h"
#include "engine/ui/image.h"
#include "sim/commands/cue.h"
#include "sim/model/frame.h"
#include "sim/tables/avatar_config.h"

namespace client {

using namespace engine;

// The buttons of the three voice commands to the team, each with a cooldown.
class TeamCues : public Component {
  public:
    Ref<engine::Button> helpBtn, warnBtn, resBtn;
    Ref<engine::Image> helpImg, warnImg, resImg;

    void OnClickEmoteBtn(int32_t type); // 0: help, 1: warning, 2: items to pick up
    void OnFrame() override;
};
COMPONENT(TeamCues, Component, helpBtn, warnBtn, resBtn, helpImg, warnImg, resImg, OnClickEmoteBtn)

// Ticks since the command was sent, until its cooldown ends; 0: it can be sent; -1: there is no hero.
static int32_t CueTick(int32_t type) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const lockstep::EntityHandle self = CameraFollow::Self();
    return frame && frame->Exists(self) ? sim::CommandCue::GetTick(*frame, self, type) : -1;
}
void TeamCues::OnFrame() {
    const std::array buttons = {helpBtn, warnBtn, resBtn};
    const std::array waits = {helpImg, warnImg, resImg};
    for (int32_t type = 0; type < int32_t(buttons.size()); ++type) {
        const int32_t ticks = CueTick(type);
        if (ticks < 0) return;
        buttons[size_t(type)]->interactable = ticks < 1;
        waits[size_t(type)]->fillAmount =
            ticks < 1 ? 0 : 1 - float(ticks) / float(std::max(sim::AvatarConfig::CueInterval1, 1));
    }
}
void TeamCues::OnClickEmoteBtn(int32_t type) {
    if (CueTick(type) == 0) LocalCommand::SendCueCommand(type);
}

} // namespace client
