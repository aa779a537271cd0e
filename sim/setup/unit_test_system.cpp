#include "common/format.h"
#include "lockstep/assets/map.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/combat/filter_system.h"
#include "sim/commands/command.h"
#include "sim/commands/test.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/log_utils.h"
#include "sim/model/systems.h"
#include "sim/tables/arguments.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/prop_config.h"

// Developer commands, executed for the sending player's character if the session's settings allow them. Entries are
// separated by "|". Each is a list of numbers; the first one selects the command. Those that are too short are ignored.
//     0,COUNT,PROP,AMOUNT[,SKIN]   gives props
//     4,TYPE,REMOVE,FILTER         adds a modifier, or removes it if REMOVE isn't 0
//     8,1,NPC                      places a monster beside the player
namespace sim::UnitTestSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    sim::Avatar* Avatar;
    sim::CombatFsm* CombatFsm;
};

void GM_Prop(Frame& frame, EntityHandle entity, const std::vector<int32_t>& numbers) {
    if (numbers.size() < 4) return;
    PropConfig::GetPropDataById(numbers[2]); // throws for an unknown prop id, which aborts the command
    for (int32_t i = 0; i < numbers[1]; ++i) {
        ProfilerScope scope("HostProfilerStr__Add__Prop");
        KnapsackUtils::AddProp(frame, entity, numbers[2], numbers[3], numbers.size() > 4 ? numbers[4] : 0, true);
    }
}

void GM_Filter(Frame& frame, EntityHandle entity, const std::vector<int32_t>& numbers) {
    constexpr FilterType Types[] = {FilterType::Avatar, FilterType::Harm, FilterType::Recover, FilterType::SdVar,
                                    FilterType::Weapon};
    if (numbers.size() < 4 || size_t(numbers[1]) >= std::size(Types)) return;
    ProfilerScope scope("HostProfilerStr__Filter__ChangeFilter");
    FilterSystem::ChangeFilter(frame, entity, Types[numbers[1]], numbers[3], numbers[2] == 0);
}

void GM_Npc(Frame& frame, EntityHandle entity, const std::vector<int32_t>& numbers) {
    int32_t variant = numbers.size() > 1 ? numbers[1] : 1, id = numbers.size() > 2 ? numbers[2] : 0;
    if (id == 0) id = variant == 1 ? 8 : 4;
    FixedVector3 position = frame.Get<Pose3D>(entity).Position;
    NpcConfig::CreateNpc(frame, -1, id, INT32_MAX, numbers.size() > 3 ? numbers[3] : 0, &position, {}, -1, -1);
}

// Logs the result of applying the listed modifiers to a value.
void TestAvatarFilterParams(Frame& frame, const std::vector<ArgumentValue>& numbers) {
    if (numbers.size() < 3 || !LogUtils::EnableError) return;
    const auto type = AvatarPropertyType(ToInt(numbers[1]));
    const FixedNum value = std::get<FixedNum>(numbers[2]);
    auto held = frame.AllocateDictionary<int32_t, int32_t>();
    auto counts = frame.Resolve(held);
    for (size_t i = 3; i + 1 < numbers.size(); i += 2) {
        const int32_t* before = counts.TryGet(ToInt(numbers[i]));
        counts.Set(ToInt(numbers[i]), (before ? *before : 0) + ToInt(numbers[i + 1]));
    }
    FilterTerms terms = AvatarFilterConfig::UpdateParams(counts, type);
    frame.Free(held);
    LogUtils::Error("TestAvatarFilterParams", int32_t(type), value, terms.FixedValue, terms.Ratio, terms.CorrectedValue,
                    terms.Apply(value), terms.Apply(value.ToInt()));
}

template <class Fn>
void ForEachEntry(std::string_view text, Fn&& f) {
    while (!text.empty()) {
        size_t end = std::min(text.find('|'), text.size());
        if (end > 0) f(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

void CheckCommand(Frame& frame, const Filter& filter) {
    const SimulationSettings* settings = frame.Settings();
    if (!settings || !settings->EnableTestCommands || filter.CombatFsm->State == CombatState::Death) return;
    const auto* command = CommandExtensions::GetCommand<CommandTest>(frame, filter.Entity);
    if (!command) return;
    ForEachEntry(command->Data, [&](std::string_view entry) {
        std::vector<int32_t> numbers = CombatUtils::ParseIntArguments(entry);
        if (numbers.empty()) return;
        if (numbers[0] == 0) GM_Prop(frame, filter.Entity, numbers);
        if (numbers[0] == 4) GM_Filter(frame, filter.Entity, numbers);
        if (numbers[0] == 8) GM_Npc(frame, filter.Entity, numbers);
    });
    ForEachEntry(command->Data1, [&](std::string_view entry) {
        std::vector<ArgumentValue> numbers = CombatUtils::ParseArguments(entry);
        if (!numbers.empty() && ToInt(numbers[0]) == 0) TestAvatarFilterParams(frame, numbers);
    });
}

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("UnitTestSystem") {}
    void Update(Frame& frame, Filter& filter) override { CheckCommand(frame, filter); }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::UnitTestSystem
