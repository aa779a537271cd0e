#include "client/input/refusal.h"

#include "client/input/ui_attack_control.h"
#include "client/input/ui_blood_bottle_control.h"

namespace client {

bool StillHolds(Refusal why) {
    switch (why) {
    case Refusal::NoBrew:
    case Refusal::NoWound:
        return UIBloodBottleControl::Instance && UIBloodBottleControl::Instance->Refuses() == why;
    case Refusal::NoBullets:
        return UIAttackControl::Instance && UIAttackControl::Instance->NeedsBullets();
    default:
        return true; // advice
    }
}

} // namespace client
