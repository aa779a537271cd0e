#include "sim/combat/filter_system.h"

#include "sim/combat/filter_utils.h"
#include "sim/model/filter.h"
#include "sim/model/systems.h"
#include "sim/tables/config_utils.h"

namespace sim::FilterSystem {
namespace {

constexpr FrameDictionaryRef<int32_t, int32_t> FilterContainer::* Dictionaries[] = {
    &FilterContainer::AvatarFilterDict,  &FilterContainer::HarmFilterDict,  &FilterContainer::PickCostFilterDict,
    &FilterContainer::RecoverFilterDict, &FilterContainer::SdVarFilterDict, &FilterContainer::TacFilterDict,
    &FilterContainer::WeaponFilterDict};

class System : public SignalOnlySystem {
  public:
    System() : SignalOnlySystem("FilterSystem") {
        HandleAdded<FilterContainer>([](Frame& frame, EntityHandle, FilterContainer& container) {
            ConfigUtils::InitConfig(frame);
            for (auto held : Dictionaries) frame.Allocate(container.*held, 8);
        });
        HandleRemoved<FilterContainer>([](Frame& frame, EntityHandle, FilterContainer& container) {
            for (auto held : Dictionaries) frame.Free(container.*held);
        });
    }
};

} // namespace

void ChangeFilter(Frame& frame, EntityHandle entity, FilterType type, int32_t id, bool isAdd) {
    if (FilterContainer* container = frame.TryGet<FilterContainer>(entity))
        ChangeFilter(frame, entity, *container, type, id, isAdd);
}

void ChangeFilter(Frame& frame, EntityHandle entity, FilterContainer& container, FilterType type, int32_t id,
                  bool isAdd) {
    if (id == 0) return;
    switch (type) {
    case FilterType::Harm:
        return FilterUtils::ChangeHarmFilter(frame, container, id, isAdd);
    case FilterType::Recover:
        return FilterUtils::ChangeRecoverFilter(frame, container, id, isAdd);
    case FilterType::Avatar:
        return FilterUtils::ChangeAvatarFilter(frame, entity, container, id, isAdd);
    case FilterType::Weapon:
        return FilterUtils::ChangeWeaponFilter(frame, entity, container, id, isAdd);
    case FilterType::SdVar:
        return ChangeSdVarFilter(frame, container, id, isAdd);
    case FilterType::Tac:
        return ChangeTacFilter(frame, entity, container, id, isAdd);
    case FilterType::PickCost:
        return FilterUtils::ChangePickCostFilter(frame, container, id, isAdd);
    }
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::FilterSystem
