#include "client/screens/mode_end_panel.h"

#include <algorithm>

#include "client/bridge/panels.h"
#include "client/bridge/vorlan_constants.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_object_extend.h"
#include "client/screens/ui_watch_control.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"

namespace client {

COMPONENT(ModeEndPanel, engine::Component, winNode, loseNode, finishShowTime, OnLobbyClick, OnNextClick)

void ModeEndPanel::BringToFront() {
    Owner().MoveToFront();
    UIWatchControl::Show(); // creates the panel, which handles leaving the battle
    UIWatchControl::Hide();
    for (auto* panel : {&Panels::Knapsack, &Panels::Map, &Panels::PickProp, &Panels::Signal}) panel->Hide();
}

void ModeEndPanel::ShowMessage(const engine::Ref<engine::Object>& message) {
    SetShown(message, true);
    m_message = message;
    m_left = std::max(finishShowTime, 0.001f);
}
void ModeEndPanel::OnFrame() {
    if (m_left <= 0 || (m_left -= engine::Time::Delta()) > 0) return;
    SetShown(m_message, false);
    ShowResults();
}

void ModeEndPanel::OnLobbyClick() {
    Owner().SetActive(false);
    UIWatchControl::LeaveBattle([options = LobbyOptionsAfter(), self = engine::Ref<ModeEndPanel>(this)](bool hasLeft) {
        if (hasLeft) {
            VorlanConstants::LeaveRoom();
            return DuvSceneManager::Instance().LoadScene("Lobby", options);
        }
        if (!self) return;
        self->Owner().SetActive(true); // for another try
        self->BringToFront();
        self->ShowResults();
    });
}

} // namespace client
