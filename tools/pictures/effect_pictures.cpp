#include <cstdio>
#include <filesystem>

#include "client/effects/effect_controller.h"
#include "client/effects/effect_trigger.h"
#include "client/effects/effect_warn.h"
#include "client/effects/electric_arc_weapon.h"
#include "client/effects/hit_effect.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/effect_asset_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/views/weapon_view.h"
#include "engine/animation/animator.h"
#include "engine/assets/assets.h"
#include "tools/pictures/pictures.h"
#include "tools/pictures/stage.h"

namespace tools {

using engine::Object;

// Sheets of twelve effects on heroes, in the order of EffectAssetConfig, each sheet at three moments.
static void DrawEffects(Stage& stage, const std::string& folder) {
    engine::Application& app = stage.App;
    const auto& effects = client::EffectAssetConfig::Instance().effects;
    constexpr int Columns = 4, Rows = 3;
    const glm::vec3 middle = stage.Middle + glm::vec3(1.2f, 0, 0); // away from the wall in the west
    std::vector<Object*> made;
    for (int i = 0; i < Columns * Rows; ++i)
        made.push_back(
            &MakeHero(middle + glm::vec3((float(i % Columns) - 1.5f) * 3.1f, 0, (1.1f - float(i / Columns)) * 3.f), i));
    int sheet = 0;
    size_t shown = 0;
    for (size_t i = 0; i < effects.size(); ++i) {
        if (shown == 0)
            for (int frame = 0; frame < 10; ++frame) app.Frame(1 / 30.); // the previous sheet's effects end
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
}

// The muzzle flash of each gun, and the electric arc of one pistol skin.
static void DrawFlashes(Stage& stage, const std::string& folder) {
    engine::Application& app = stage.App;
    std::vector<Object*> guns;
    for (const char* name : {"Pistol", "Shotgun", "Rifle", "Smg", "LongRifle"}) {
        Object& gun = engine::Instantiate(engine::Load<Object>(std::string("Packages/Prefabs/Models/Hands|") + name));
        gun.Position = stage.Middle + glm::vec3(float(guns.size()) * 2.4f - 4.2f, 1, 0.5f);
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
}

// Each kind of bullet flying east, with its effect for a hit and its effect at the end of its range.
static void DrawShots(Stage& stage, const std::string& folder) {
    engine::Application& app = stage.App;
    constexpr int Frames = 4;
    std::vector<Object*> shots;
    std::vector<client::AssetBulletData> kinds;
    for (const client::AssetBulletData& each : client::PropAssetConfig::Instance().bullets)
        if (each.id < 2000) kinds.push_back(each);
    auto place = [&](size_t row, float x) { return stage.Middle + glm::vec3(x, 1, 3.4f - float(row) * 1.25f); };
    for (const client::AssetBulletData& each : kinds) {
        shots.push_back(&engine::Instantiate(engine::Load<Object>(each.bulletEffect.Path)));
        shots.back()->SetAngles({0, 90, 0});
        shots.back()->Position = place(shots.size() - 1, -4);
    }
    for (int frame = 0; frame < Frames; ++frame) {
        for (size_t i = 0; i < shots.size(); ++i) {
            shots[i]->Position.x += 0.7f;
            if (frame + 2 == Frames) {
                client::HitEffect::Create(kinds[i].id, place(i, 1), true, {1, 0, 0});
                client::HitEffect::Create(kinds[i].id, place(i, 4), false, {1, 0, 0});
            }
        }
        app.DrawsPixels = frame + 1 == Frames;
        app.Frame(1 / 30.);
    }
    Save(app, std::filesystem::path(folder) / "shots.png");
    for (Object* each : shots) each->Destroy();
}

// Each kind of monster in five animation states.
static void DrawMonsters(Stage& stage, const std::string& folder) {
    engine::Application& app = stage.App;
    const char* const states[] = {"Idle", "Attack", "Alarm", "Spell", "Death"};
    std::vector<Object*> made;
    float z = 3.2f;
    for (const client::AssetGameModel& kind : client::BattleAssetConfig::Instance().NpcModels) {
        for (int i = 0; i < 5; ++i) {
            Object& monster = engine::Instantiate(engine::Load<Object>(kind.model));
            made.push_back(&monster);
            monster.Position = stage.Middle + glm::vec3((float(i) - 2) * 3.1f, 0, z);
            monster.SetAngles({0, 150, 0});
            app.Frame(0);
            monster.GetBelow<engine::Animator>(engine::Which::All)->Play(states[i], 0, i == 4 ? 0.9f : 0.4f);
        }
        z -= 3.1f;
    }
    app.DrawsPixels = true;
    app.Frame(0.001);
    Save(app, std::filesystem::path(folder) / "monsters.png");
    for (Object* each : made) each->Destroy();
}

// The death of each kind of monster at five moments, from left to right.
static void DrawDeaths(Stage& stage, const std::string& folder) {
    engine::Application& app = stage.App;
    constexpr int Moments = 5, Frames = 5;
    for (int i = 0; i < Moments; ++i) {
        float z = 3;
        for (const client::AssetGameModel& kind : client::BattleAssetConfig::Instance().NpcModels) {
            Object& monster = engine::Instantiate(engine::Load<Object>(kind.model));
            monster.Position = stage.Middle + glm::vec3((2 - float(i)) * 2.6f, 0, z);
            monster.SetAngles({0, 150, 0});
            app.Frame(0);
            monster.GetBelow<engine::Animator>(engine::Which::All)->Play("Death", 0, 0);
            monster.Get<client::EffectTrigger>()->PlayEffect();
            z -= 3;
        }
        for (int frame = 0; frame < (i + 1 < Moments ? Frames : 8); ++frame) {
            app.DrawsPixels = i + 1 == Moments && frame == 7;
            app.Frame(1 / 30.);
        }
    }
    Save(app, std::filesystem::path(folder) / "monsters-go.png");
}

int TakeEffectPictures(const std::string& folder) {
    DrawInto(folder);
    Stage stage("Effects");
    DrawEffects(stage, folder);
    DrawFlashes(stage, folder);
    DrawShots(stage, folder);
    DrawMonsters(stage, folder);
    DrawDeaths(stage, folder);
    return 0;
}

} // namespace tools
