#pragma once
#include "client/framework/hook.h"

// The HUD's panels, for code that shows and hides them in the course of a battle. Each panel registers itself:
//     static const bool s_isKnown = Panels::Add(Panels::Map, &UIMap::Show, &UIMap::Hide);
namespace client::Panels {

struct Panel {
    Hook<void()> Show, Hide;
};
inline Panel Info, Input, PickProp, Signal, Map, Knapsack, Kda, MainPlayer, Newbie, Train;

inline bool Add(Panel& panel, void (*show)(), void (*hide)()) {
    panel.Show = show;
    panel.Hide = hide;
    return true;
}

} // namespace client::Panels
