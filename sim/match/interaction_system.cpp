/*
 * Keeps the grassland a character stands in up to date and runs the steps of the other
 * interactables. GrassSystem hands a character to UpdateGrasslands, which uses a GrassFinder to
 * retest the stored grassland, searches for another if that fails, and passes the result to
 * AvatarThreadSystem. Temporary grasslands and smoke share TempGrasslandDict, whose entries decide
 * when they count, so InitTempGrassland or CreateSmokeGrass has to register them first. MainSystem
 * calls the InteractionUtils steps one after another in a fixed order.
 */
#include "sim/match/interaction_system.h"

#include "sim/actors/avatar_thread_system.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/interaction_utils.h"
#include "sim/model/avatar_state.h"
#include "sim/model/entity_state.h"
#include "sim/model/grassland.h"
#include "sim/model/systems.h"
#include "sim/tables/interaction_config.h"

namespace sim {
namespace {

// Outcome of a test or search. The tests write it only on success, so a default value is left over
// as "none" when nothing matches.
struct Grassland {
    int32_t Id = 0; // 0: no grassland
    // Not stored on the character, so it has to come from a fresh test in each update.
    int32_t EnterEffectId = 0;
    bool IsPolygon = false;
};

// Finds the grassland at a position.
class GrassFinder {
  public:
    GrassFinder(ThreadFrameView frame, FixedVector2 point)
        : m_frame(frame),
          m_point(point),
          m_temps(frame->Resolve(frame->Global()->TempGrasslandDict)),
          m_smokes(frame->Resolve(frame->Global()->SmokeGrassDict)) {}

    // Whether the position is still in the given grassland.
    bool Test(int32_t id, bool isPolygon, Grassland& found) const {
        if (isPolygon) {
            const PolygonGrasslandData* grass = InteractionConfig::TryGetPolygonGrasslandData(id);
            return grass && Test(*grass, found);
        }
        if (const CircularGrasslandData* grass = InteractionConfig::TryGetCircularGrasslandData(id))
            return Test(*grass, found);
        // Smoke is stored with isPolygon false, and CreateSmokeGrass gives it ids above those of
        // both tables, so it gets here after the circular lookup misses.
        const SmokeGrass* smoke = m_smokes.TryGet(id);
        return smoke && Test(*smoke, found);
    }

    // Grasslands of the map are searched in groups, one group per tick; smoke is searched in every tick.
    bool Search(Grassland& found) const {
        // With an interval of 5, tick 12 searches group 2; a map grassland of another group isn't
        // found in this update. The first match wins, in the order circles, polygons, smoke.
        const int32_t group = m_frame->Number() % InteractionConfig::GrasslandInterval1();
        if (const auto* circles = InteractionConfig::GetCGList(group))
            for (const CircularGrasslandData* grass : *circles)
                if (Test(*grass, found)) return true;
        if (const auto* polygons = InteractionConfig::GetPGList(group))
            for (const PolygonGrasslandData* grass : *polygons)
                if (Test(*grass, found)) return true;
        for (auto [id, smoke] : m_smokes)
            if (Test(smoke, found)) return true;
        return false;
    }

  private:
    bool Exists(int32_t id) const { return !InteractionSystem::IsTempGrasslandInvalid(m_frame, m_temps, id); }
    bool Test(const CircularGrasslandData& grass, Grassland& found) const {
        if (!InteractionConfig::CheckCircularIn(grass.Position.XZ(), m_point, grass.Radius)) return false;
        if (grass.IsTemp && !Exists(grass.Id)) return false;
        found = {grass.Id, grass.EnterEffectId, false};
        return true;
    }
    bool Test(const PolygonGrasslandData& grass, Grassland& found) const {
        // Cheap rejection before the edges are examined. Points at Radius or farther count as
        // outside, so Radius has to cover the whole polygon.
        if (Distance(m_point, grass.WorldCenterPoint) >= grass.Radius) return false;
        if (grass.IsTemp && !Exists(grass.Id)) return false;
        if (!InteractionConfig::IntersectionIsSingular(grass.Lines, m_point)) return false;
        found = {grass.Id, grass.EnterEffectId, true};
        return true;
    }
    bool Test(const SmokeGrass& smoke, Grassland& found) const {
        if (!InteractionConfig::CheckCircularIn(smoke.Pos.XZ(), m_point, smoke.Radius)) return false;
        // Checked without an IsTemp flag: smoke is registered as temporary when it is created, and
        // that entry, not the smoke's own, makes it expire.
        if (!Exists(smoke.GrasslandID)) return false;
        found = {smoke.GrasslandID, smoke.EffectID, false};
        return true;
    }

    ThreadFrameView m_frame;
    FixedVector2 m_point;
    FrameDictionary<int32_t, TempGrasslandC> m_temps;
    FrameDictionary<int32_t, SmokeGrass> m_smokes;
};

// The stored grassland has priority: while it still matches, nothing else is searched, so a
// character in two overlapping grasslands doesn't switch between them. If both the test and the
// search fail, the default result clears the stored id.
void UpdateGrasslands(ThreadFrameView frame, EntityHandle entity, const Pose3D& pose, AvatarInteraction& interaction) {
    ProfilerScope scope("InteractionSystem UpdateGrasslands");
    GrassFinder finder(frame, pose.Position.XZ());
    Grassland found;
    if (interaction.GrasslandId == 0 || !finder.Test(interaction.GrasslandId, interaction.GrasslandIsPolygon, found))
        finder.Search(found);
    interaction.GrasslandId = found.Id;
    interaction.GrasslandIsPolygon = found.IsPolygon;
    // Also called with id 0, when the character is in no grassland.
    AvatarThreadSystem::UpdateGrassInvisible(frame, entity, found.Id, found.EnterEffectId);
}

// Both pointers have to be set, since Update dereferences them.
struct Filter {
    EntityHandle Entity;
    Pose3D* Pose;
    AvatarInteraction* Interaction;
};

class GrassSystem : public SlicedFilterSystem<Filter> {
  public:
    GrassSystem() : SlicedFilterSystem<Filter>("InteractionSystem") {}
    int SlicesCount() const override { return 8; }
    void Update(ThreadFrameView frame, Filter& filter) override {
        // A dead character keeps its stored grassland until it is updated again.
        if (FrameExtensions::InEnd(frame) || IsIn(frame, filter.Entity, CombatState::Death)) return;
        UpdateGrasslands(frame, filter.Entity, *filter.Pose, *filter.Interaction);
    }
};

class MainSystem : public MainThreadSystem {
  public:
    MainSystem() : MainThreadSystem("InteractionMainSystem") {}
    void Update(Frame& frame) override {
        if (FrameExtensions::UnInit(frame) || FrameExtensions::InEnd(frame)) return;
        using namespace InteractionUtils;
        for (auto step : {&UpdateTeleports, &UpdateBoosters, &UpdatePropSpawners, &UpdateMachines, &UpdateScout,
                          &UpdateCasting, &UpdateDeleteFlyer}) {
            // The loop over the entries is inside the step, so an exception also leaves the
            // entries that the step hadn't reached without an update in this tick.
            try {
                step(frame);
            } catch (const std::exception& error) {
                LogFailure(frame, {}, error); // the other kinds of interactables still update
            }
        }
    }
};

// An empty list yields 1, so the ids built on the result start above that.
template <class List>
int32_t LargestId(const List& list) {
    int32_t largest = 1;
    for (const auto& grass : list) largest = std::max(largest, grass.Id);
    return largest;
}

} // namespace

// Keeps entries that already exist: map grasslands that share an id get one entry, and a second
// call resets nothing.
void InteractionSystem::InitTempGrassland(Frame& frame) {
    auto temps = frame.Resolve(frame.Global()->TempGrasslandDict);
    for (auto [entity, grass] : frame.All<TempGrassland>())
        if (!temps.Contains(grass->Id)) temps.Add(grass->Id, {});
}

int32_t InteractionSystem::CreateSmokeGrass(Frame& frame, SmokeGrass smoke) {
    auto smokes = frame.Resolve(frame.Global()->SmokeGrassDict);
    // Numbers smoke after both tables: with 40 as the largest table id and two smokes present, the
    // new one gets 43. The ids stay unique as long as entries remain in the smoke dictionary.
    smoke.GrasslandID = std::max(LargestId(InteractionConfig::GetCircularGrasslands()),
                                 LargestId(InteractionConfig::GetPolygonGrasslands())) +
                        smokes.Count() + 1;
    smokes.Add(smoke.GrasslandID, smoke);
    // The end tick is inclusive: smoke created at tick 500 with Duration 100 still counts at tick
    // 600 and no longer at 601.
    frame.Resolve(frame.Global()->TempGrasslandDict)
        .Set(smoke.GrasslandID, {frame.Number() + smoke.Duration, frame.Number(), true});
    return smoke.GrasslandID;
}

// Looks at the Show flag alone and ignores the time range, unlike IsTempGrasslandInvalid. An id
// without an entry, such as that of a permanent grassland, is shown.
bool InteractionSystem::ShowGrassland(ThreadFrameView frame, int32_t id) {
    if (FrameExtensions::UnInit(frame)) return false;
    const TempGrasslandC* grass = frame->Resolve(frame->Global()->TempGrasslandDict).TryGet(id);
    return !grass || grass->Show;
}

// An id without an entry counts as valid, so a temporary grassland has a time limit only once it
// is registered. The caller passes the resolved dictionary, which lets a search over many
// grasslands resolve it once.
bool InteractionSystem::IsTempGrasslandInvalid(ThreadFrameView frame,
                                               FrameDictionary<int32_t, TempGrasslandC> grasslands, int32_t id) {
    if (FrameExtensions::UnInit(frame)) return true;
    const TempGrasslandC* grass = grasslands.TryGet(id);
    return grass && (!grass->Show || frame->Number() < grass->StartTick || frame->Number() > grass->EndTick);
}

std::unique_ptr<lockstep::SystemBase> InteractionSystem::Create() { return std::make_unique<GrassSystem>(); }

namespace InteractionMainSystem {
std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<MainSystem>(); }
} // namespace InteractionMainSystem

} // namespace sim
