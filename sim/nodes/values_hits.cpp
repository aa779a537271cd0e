/*
 * Filters one list of 3D hit records into output lists by kind of object and by side. Each node
 * fetches its output lists with Begin, then lets ForEachHit settle Source and its squad flag once,
 * drop the hits that don't count and pass the others to a lambda, which appends them through Add.
 * Begin has to come before the walk because the lambdas write straight into the lists it returns.
 * Hit order is kept within each list.
 */
#include "lockstep/physics/physics.h"
#include "sim/graphs/sd_core.h"
#include "sim/match/squad_utils.h"
#include "sim/model/entity_state.h"
#include "sim/model/frame.h"
#include "sim/model/obstacle.h"

// Graph nodes that sort the hits of a query into allies and enemies of Source. An entity with several hits is listed
// several times.
namespace sim::nodes {
namespace {

// If HitObjs isn't wired, the chain ends here.
struct SdPick : SdValue {
    SdIn<SdPortList> HitObjs;
    SdIn<SdPortEntity> Source; // excluded from the results
    SD_FIELDS(SdValue, HitObjs, Source)

    SdLink Execute(const SdContext& context) override { return HitObjs ? SdValue::Execute(context) : SdLink(); }

    static std::vector<EntityHandle>* Begin(const SdOut<SdPortList>& output) { // null: not wired
        return output ? &output->Fill<EntityHandle>() : nullptr;
    }
    static void Add(std::vector<EntityHandle>* list, EntityHandle entity) {
        if (list) list->push_back(entity);
    }
    // Calls found(entity, type, isTeam) for each hit on a living character (Role) or a damageable object (Damageable),
    // and with a null handle for each wall.
    template <class Found>
    void ForEachHit(const SdContext& context, const Found& found) const {
        Frame& frame = context.F;
        EntityHandle source = Source.OrIfNone(context.Entity);
        int32_t flag = SquadUtils::Flag(frame, source);
        // Without such a list no callback runs, so the outputs stay as Begin left them.
        const std::vector<HitRecord3D>* hits = HitObjs.GetOnly<HitRecord3D>();
        if (!hits) return;
        for (const HitRecord3D& hit : *hits) {
            // A StaticIndex of 0 or more marks static geometry and overrides Entity, so a hit with
            // StaticIndex 3 is reported as a wall whatever its Entity says.
            EntityHandle entity = hit.StaticIndex >= 0 ? EntityHandle() : hit.Entity;
            if (!entity) found(entity, ObstacleType::Default, false);
            // Source is dropped here, before sides are compared, so it can't turn up among its own
            // teammates in any node.
            const Obstacle* obstacle = entity == source ? nullptr : frame.TryGet<Obstacle>(entity);
            if (!obstacle) continue;
            if (obstacle->type == ObstacleType::Role) {
                // Only characters are tested for death; damageable objects pass in any state.
                if (IsIn(frame, entity, CombatState::Death)) continue;
            } else if (obstacle->type != ObstacleType::Damageable) {
                continue;
            }
            // Sides are equal numbers: with a squad flag of 3, an obstacle whose Val is 3 is an
            // ally and one with 4 is an enemy.
            found(entity, obstacle->type, obstacle->Val == flag);
        }
    }
};

struct SdPickEnemies : SdPick {
    bool IsOne = false; // only the first enemy
    SdOut<SdPortList> Enemies;
    SD_NODE(SdPickEnemies, SdPick, IsOne, Enemies)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdPickEnemies Execute");
        auto* enemies = Begin(Enemies);
        ForEachHit(context, [&](EntityHandle entity, ObstacleType type, bool isTeam) {
            // With IsOne, the list itself records that an enemy was found. The walk still visits
            // the remaining hits but adds nothing, so hits on A, A and B give just A.
            if (type == ObstacleType::Role && !isTeam && !(IsOne && enemies && !enemies->empty())) Add(enemies, entity);
        });
    }
};

struct SdPickEnemyDamages : SdPick {
    SdOut<SdPortList> EnemyDamages;
    SD_NODE(SdPickEnemyDamages, SdPick, EnemyDamages)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdPickEnemyDamages Execute");
        auto* things = Begin(EnemyDamages);
        ForEachHit(context, [&](EntityHandle entity, ObstacleType type, bool isTeam) {
            if (type == ObstacleType::Damageable && !isTeam) Add(things, entity);
        });
    }
};

struct SdPickTeammates : SdPick {
    bool IsIncludeSelf = false; // no effect
    SdOut<SdPortList> Teammates;
    SD_NODE(SdPickTeammates, SdPick, IsIncludeSelf, Teammates)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdPickTeammates Execute");
        auto* teammates = Begin(Teammates);
        ForEachHit(context, [&](EntityHandle entity, ObstacleType type, bool isTeam) {
            if (type == ObstacleType::Role && isTeam) Add(teammates, entity);
        });
    }
};

struct SdPickEntities : SdPick {
    SdOut<SdPortList> Teammates, Enemies;
    SdOut<SdPortList> TeammateDamages, EnemyDamages; // damageable objects that aren't characters
    SdLink TouchWall;
    SD_NODE(SdPickEntities, SdPick, Teammates, Enemies, TeammateDamages, EnemyDamages, TouchWall)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdPickEntities Execute");
        auto *teammates = Begin(Teammates), *enemies = Begin(Enemies);
        auto *teamThings = Begin(TeammateDamages), *enemyThings = Begin(EnemyDamages);
        bool isWallHit = false;
        ForEachHit(context, [&](EntityHandle entity, ObstacleType type, bool isTeam) {
            // ForEachHit lets only Role and Damageable through for real entities, so the last
            // branch is reached by walls alone. A new type passed by ForEachHit would count as a
            // wall here.
            if (type == ObstacleType::Role)
                Add(isTeam ? teammates : enemies, entity);
            else if (type == ObstacleType::Damageable)
                Add(isTeam ? teamThings : enemyThings, entity);
            else
                isWallHit = true;
        });
        // Runs after the walk, so the nodes behind this link find complete lists, and only once
        // even if several walls were hit.
        if (isWallHit) TouchWall.Execute(context);
    }
};

} // namespace
} // namespace sim::nodes
