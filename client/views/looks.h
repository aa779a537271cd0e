#pragma once

// Which model stands for what.
namespace client {

inline const char* const HeroModels[] = {"Hedda", "Corvin", "Tansy", "Ilmari"};
inline const char* WeaponModel(int id) {
    switch (id / 1000) {
    case 12:
        return "Pistol";
    case 13:
        return "Shotgun";
    case 14:
        return "Rifle";
    case 15:
        return "Smg";
    case 16:
        return "LongRifle";
    }
    return nullptr;
}

// By what it does: heal, look for people, hold the poison back.
inline const char* MachineModel(int graph) { return graph == 421 ? "Bell post" : graph == 422 ? "Pump" : "Well"; }

} // namespace client
