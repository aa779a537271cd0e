#pragma once
#include "client/framework/hook.h"

// The battle display's panels, for those who show and hide them by the course of the battle. Each panel names itself:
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
