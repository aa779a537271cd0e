#include <cstdio>
#include <filesystem>

#include "client/effects/effect_controller.h"
#include "client/effects/effect_warn.h"
#include "client/effects/electric_arc_weapon.h"
#include "client/screens/offline_battle.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/effect_asset_config.h"
#include "client/views/camera_follow.h"
#include "client/views/weapon_view.h"
#include "engine/animation/animator.h"
#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/scene/scene.h"
#include "tools/pictures/pictures.h"

namespace tools {

using engine::Object;

// A hero without an entity, for effects to play on.
static Object& MakeHero(glm::vec3 place, int number, const char* skin = "") {
    const auto& heroes = client::AvatarAssetConfig::Instance().avatars;
    Object& hero = engine::Instantiate(engine::Load<Object>("Packages/Prefabs/Effects/Host|Hero"));
    engine::Instantiate(
        engine::Load<Object>("Packages/Prefabs/Models/Fighters|" + heroes[size_t(number) % heroes.size()].desc + skin),
        hero.Find("Model"));
    hero.Position = place;
    hero.SetAngles({0, 20, 0});
    return hero;
}

// As one sees them in a battle: in everyday dress, in festive dress, from behind, and what they set up.
int TakeHeroPictures(const std::string& folder) {
    DrawInto(folder);
    engine::Application app({.Title = "Heroes"});
    client::OfflineBattleScene battle({.Map = "Drill", .Players = 2, .Steered = true});
    app.DrawsPixels = false;
    for (int i = 0; i < 470; ++i) app.Frame(1 / 30.);
    for (Object* panels : engine::Scene::Find("MainUINode")->Children())
        if (panels->Rect) panels->SetActive(false);
    const glm::vec3 middle = client::CameraFollow::Instance->PlayerPosition();
    const int count = int(client::AvatarAssetConfig::Instance().avatars.size());
    for (int i = 0; i < count; ++i) {
        const float x = (float(i) - float(count - 1) / 2) * 1.75f;
        MakeHero(middle + glm::vec3(x, 0, 3.2f), i).SetAngles({0, 180, 0});
        MakeHero(middle + glm::vec3(x, 0, 0.6f), i, ", festive").SetAngles({0, 180, 0});
        MakeHero(middle + glm::vec3(x, 0, -2), i).SetAngles({0, 20, 0});
    }
    float x = -1.5f;
    for (auto [view, look] : {std::pair("Views/LobsterPot", "Model/Look"), {"Views/LittleGun", "Stands/Look"}}) {
        Object& thing = engine::Instantiate(*engine::Load<Object>(view).Find(look));
        thing.Position = middle + glm::vec3(x, 0, -4);
        x += 3;
    }
    app.DrawsPixels = true;
    for (int i = 0; i < 3; ++i) app.Frame(1 / 30.);
    Save(app, std::filesystem::path(folder) / "heroes.png");
    return 0;
}

// Twelve effects on each sheet, row by row in the order of the table, at three moments, on heroes.
int TakeEffectPictures(const std::string& folder) {
    DrawInto(folder);
    engine::Application app({.Title = "Effects"});
    client::OfflineBattleScene battle({.Map = "Drill", .Players = 2, .Steered = true});
    app.DrawsPixels = false;
    for (int i = 0; i < 470; ++i) app.Frame(1 / 30.);
    for (Object* panels : engine::Scene::Find("MainUINode")->Children())
        if (panels->Rect) panels->SetActive(false);
    const glm::vec3 middle = client::CameraFollow::Instance->PlayerPosition();
    const auto& effects = client::EffectAssetConfig::Instance().effects;
    constexpr int Columns = 4, Rows = 3;
    std::vector<Object*> made;
    for (int i = 0; i < Columns * Rows; ++i)
        made.push_back(
            &MakeHero(middle + glm::vec3((float(i % Columns) - 1.5f) * 3.6f, 0, (1.1f - float(i / Columns)) * 3.f), i));
    int sheet = 0;
    size_t shown = 0;
    for (size_t i = 0; i < effects.size(); ++i) {
        if (shown == 0)
            for (int frame = 0; frame < 10; ++frame) app.Frame(1 / 30.); // the last ones have gone
        if (effects[i].SpecialType != client::EffectSpecialType::UIFOLLOW) {
            sim::EffectInst inst;
            inst.EffectId = effects[i].Id;
            auto& controller = *made[shown]->Get<client::EffectController>();
            controller.AddEffectAsync({}, inst, 1, {});
            app.Frame(0);
            Object* effect = effects[i].NoModel() ? nullptr : controller.GetEffectObj(inst);
            if (auto* warning = effect ? effect->Get<client::EffectWarn>() : nullptr) warning->SetDuration(1);
            std::printf("sheet %d, %d-%d: %s\n", sheet + 1, int(shown) / Columns + 1, int(shown) % Columns + 1,
                        effects[i].Name.c_str());
            ++shown;
        }
        if (shown < made.size() && i + 1 < effects.size()) continue;
        ++sheet;
        for (const auto& [moment, frames] : {std::pair{"a", 3}, {"b", 7}, {"c", 12}}) {
            for (int frame = 0; frame < frames; ++frame) {
                app.DrawsPixels = frame + 2 >= frames;
                app.Frame(1 / 30.);
            }
            Save(app, std::filesystem::path(folder) / ("effects-" + std::to_string(sheet) + moment + ".png"));
        }
        app.DrawsPixels = false;
        for (Object* each : made) {
            auto& controller = *each->Get<client::EffectController>();
            controller.ResetEffects();
            controller.ShowPlayerModel(1);
            controller.OnLeaveDissolve();
        }
        shown = 0;
    }
    for (Object* each : made) each->Destroy();
    // The flash of each gun, and the finest pistol's lightning.
    std::vector<Object*> guns;
    for (const char* name : {"Pistol", "Shotgun", "Rifle", "Smg", "LongRifle"}) {
        Object& gun = engine::Instantiate(engine::Load<Object>(std::string("Packages/Prefabs/Models/Hands|") + name));
        gun.Position = middle + glm::vec3(float(guns.size()) * 2.4f - 4.2f, 1, 0.5f);
        gun.Scale = glm::vec3(1.6f);
        app.Frame(0);
        if (auto* flash = gun.Get<client::WeaponEffect>()) flash->PlayAttackEffect();
        if (auto* arc = gun.GetBelow<client::ElectricArcWeapon>()) {
            arc->m_NoTargetRandom = true;
            arc->Fire({});
        }
        guns.push_back(&gun);
    }
    app.DrawsPixels = true;
    app.Frame(0.001);
    Save(app, std::filesystem::path(folder) / "flashes.png");
    for (Object* each : guns) each->Destroy();

    // Each kind of monster, at rest and in the midst of what it does.
    const char* const states[] = {"Idle", "Attack", "Alarm", "Spell", "Death"};
    float z = 3.2f;
    for (const client::AssetGameModel& kind : client::BattleAssetConfig::Instance().NpcModels) {
        for (int i = 0; i < 5; ++i) {
            Object& monster = engine::Instantiate(engine::Load<Object>(kind.model));
            monster.Position = middle + glm::vec3((float(i) - 2) * 3.1f, 0, z);
            monster.SetAngles({0, 150, 0});
            app.Frame(0);
            monster.GetBelow<engine::Animator>(engine::Which::All)->Play(states[i], 0, i == 4 ? 0.9f : 0.4f);
        }
        z -= 3.1f;
    }
    app.DrawsPixels = true;
    app.Frame(0.001);
    Save(app, std::filesystem::path(folder) / "monsters.png");
    return 0;
}

} // namespace tools
