#pragma once
#include <gtest/gtest.h>

#include "common/json.h"
#include "lockstep/nav/navigation.h"
#include "sim/bots/ai_action.h"
#include "sim/bots/ai_blackboard_asset.h"
#include "sim/bots/ai_function.h"
#include "sim/model/goap_agent.h"
#include "sim/model/npc.h"
#include "sim/model/qrandom.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "tests/sim/battle_fixture.h"
#include "tests/sim/box_map.h"

namespace sim::tests {

// Walkable open ground without colliders nearby, so that raycasts along the ground hit nothing.
inline const SimMap& Meadow() {
    static AssetRegistry assets;
    static const SimMap map = [] {
        auto mesh = std::make_unique<NavigationMesh>();
        mesh->Build({{-20, -20}, {20, -20}, {20, 20}, {-20, 20}}, {{{0, 1, 2, 3}}});
        assets.Add(std::move(mesh), "Nav");
        SimMap made = BoxMap({});
        made.StaticColliders[0].Position = {-30, 0, -30};
        made.StaticColliders[0].HalfExtents = {1, 1, 1};
        made.NavMeshes = {{"NavMesh", "Nav"}};
        made.Loaded(assets);
        return made;
    }();
    return map;
}

// A bot at the origin, and an enemy 5 units ahead, which the entry "Enemy" of the bot's blackboard holds. Tests write
// AI functions and actions as in content.
struct BotAssetsTest : testing::Test {
    Battle B;
    sim::Frame& F = B.Frame;
    EntityHandle Bot = B.Character(0, 1), Enemy = B.Character(1, 2, {0, 0, 5});
    AIContext Context;

    explicit BotAssetsTest(std::initializer_list<Battle::Maker> systems = {&EntityCommandBufferSystem::Create})
        : B(systems, 1, &Meadow()) {
        F.Add<GOAPAgent>(Bot);
        F.Set(Bot, QRandom::CreateTemp(1));
        F.Get<AIAgent>(Bot).AIType = AvatarAIType::GOAP;
        F.Get<AIAgent>(Bot).AIInfo.Level = -1;
        auto& board = static_cast<AIBlackboard&>(Load(R"("Class": "AIBlackboard", "Entries": [
            {"Key": "Enemy", "Type": "EntityRef"}, {"Key": "Place", "Type": "Vector3"},
            {"Key": "Goal", "Type": "Vector3"}, {"Key": "Count", "Type": "Integer"}])"));
        F.Add<AIBlackboardComponent>(Bot)->Initialize(F, board);
        Notes().Set(F, "Enemy", Enemy);
    }
    AIBlackboardComponent& Notes() { return F.Get<AIBlackboardComponent>(Bot); }
    AIAgent& Agent() { return F.Get<AIAgent>(Bot); }

    SimAsset& Load(const std::string& fields) {
        auto json = common::JsonDocument::Parse("{" + fields + "}", "test");
        auto asset = AssetClasses::Create(json.Root().At("Class").AsText());
        if (!asset) json.Root().Fail("no such class");
        json.Root().Take("Class");
        asset->Read(json.Root());
        SimAsset& loaded = *asset;
        B.Context.Assets().Add(std::move(asset), "Test/" + std::to_string(++m_count));
        return loaded;
    }
    // The function's result, as text.
    std::string Ask(const SimAsset& function) {
        std::string answer = "?";
        (AskAs<bool>(function, answer) || AskAs<int32_t>(function, answer) || AskAs<FixedNum>(function, answer) ||
         AskAs<FixedVector3>(function, answer) || AskAs<EntityHandle>(function, answer));
        return answer;
    }
    std::string Ask(std::string_view name, std::string_view fields = "") { return Ask(Load(Text(name, fields))); }
    void Act(std::string_view name, std::string_view fields = "") {
        auto& action = dynamic_cast<const AIAction&>(Load(Text(name, fields)));
        action.Update(F, Bot, Context);
    }

  private:
    static std::string Text(std::string_view name, std::string_view fields) {
        return "\"Class\": \"" + std::string(name) + "\"" + (fields.empty() ? "" : ", ") + std::string(fields);
    }
    template <class T>
    bool AskAs(const SimAsset& asset, std::string& answer) {
        auto* function = dynamic_cast<const AIValueFunction<T>*>(&asset);
        if (function) answer = common::Format("{0}", function->Execute(F, Bot, Context));
        return function != nullptr;
    }
    int m_count = 0;
};

} // namespace sim::tests
