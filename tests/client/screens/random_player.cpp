#include "tests/client/screens/random_player.h"

#include "client/framework/game_event.h"
#include "client/hud/knapsack_control.h"
#include "client/hud/ui_emote_control.h"
#include "client/hud/ui_map.h"
#include "client/input/joystick.h"
#include "client/screens/ui_reward_watch_control.h"
#include "client/screens/ui_set.h"
#include "client/screens/ui_versus_watch_control.h"
#include "client/screens/ui_watch_control.h"
#include "client/widgets/ui_dialog_controller.h"
#include "engine/scene/scene.h"
#include "tools/pictures/fingers.h"

namespace client {

using glm::vec2;

template <class T>
static T* Panel() { // the active one
    engine::Object* root = engine::Scene::Find("MainUINode");
    return root ? root->GetBelow<T>(engine::Which::Active) : nullptr;
}

void RandomPlayer::Act() {
    constexpr vec2 Move{187, 562}, Attack{1136, 580}, Throw{1010, 640};
    auto around = [this](vec2 middle) { return middle + vec2(Any(161) - 80, Any(161) - 80); };
    switch (Any(12)) {
    case 0:
        return tools::Touch(SDL_FINGERUP, 1, Move);
    case 1:
    case 2:
        return tools::Touch(SDL_FINGERUP, 2, around(Attack));
    case 3:
        return OpenSomething();
    case 4:
        tools::Touch(SDL_FINGERDOWN, 3, Throw);
        tools::Touch(SDL_FINGERMOTION, 3, around(Throw));
        return;
    case 5:
        return tools::Touch(SDL_FINGERUP, 3, Throw);
    case 6:
        if (Panel<UISet>() || Panel<UIDialog>()) return; // a random tap could sign out
        {
            const vec2 at(Any(1280), Any(720));
            tools::Touch(SDL_FINGERDOWN, 4, at);
            return tools::Touch(SDL_FINGERUP, 4, at);
        }
    default:
        tools::Touch(SDL_FINGERDOWN, 1, Move);
        tools::Touch(SDL_FINGERMOTION, 1, around(Move));
        tools::Touch(SDL_FINGERDOWN, 2, Attack);
        tools::Touch(SDL_FINGERMOTION, 2, around(Attack));
    }
}

void RandomPlayer::OpenSomething() {
    if (auto* settings = Panel<UISet>()) return settings->OnClickClose();
    if (auto* map = Panel<UIMap>(); map && Any(2)) return map->OnClickCancel();
    if (UIWatchControl::IsShow && Any(2))
        if (auto* watch = Panel<UIWatchControl>()) return watch->OnWatchClick();
    switch (Any(4)) {
    case 0:
        if (auto* bag = Panel<KnapsackButton>()) bag->OnClick();
        return;
    case 1:
        return UIMap::Show();
    case 2:
        return UISet::Show();
    default:
        if (auto* wheel = Panel<UIEmoteControl>()) {
            wheel->joystick->Press(9, {0, 0});
            wheel->joystick->DragTo(9, vec2(Any(141) - 70, Any(141) - 70));
            wheel->joystick->Release(9);
        }
    }
}

void RandomPlayer::GiveUp() {
    if (auto* dialog = Panel<UIDialog>()) return dialog->OnClickOkBtn();
    if (auto* settings = Panel<UISet>()) return settings->OnLeaveRoom();
    UISet::Show();
}

void RandomPlayer::Leave() {
    LetGo();
    if (auto* end = Panel<UIRewardWatchControl>()) return end->OnLobbyClick();
    if (auto* end = Panel<UIVersusWatchControl>()) return end->OnLobbyClick();
    if (auto* watch = Panel<UIWatchControl>()) return watch->OnLobbyClick();
    GameEvent::DispatchEvent("UIWatchControl_ToLobby");
}

void RandomPlayer::LetGo() {
    for (int finger = 1; finger <= 4; ++finger) tools::Touch(SDL_FINGERUP, finger, {640, 360});
}

} // namespace client
