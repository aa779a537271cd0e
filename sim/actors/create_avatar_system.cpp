#include "sim/actors/avatar_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/forbidden.h"
#include "sim/model/input_link.h"
#include "sim/model/personalize.h"
#include "sim/model/systems.h"
#include "sim/tables/config_utils.h"

// Handles players' join data, and allocates and frees the collections in avatars' components.
namespace sim::CreateAvatarSystem {
namespace {

// Whether another connected peer already plays as this user. Peers are told apart by their actor numbers, which the
// relay assigns, so that a client can't forge them.
bool IsTaken(Frame& frame, PlayerSlot player, int32_t userId) {
    auto isOther = [&](PlayerSlot holder) {
        return holder.IsValid() && holder != player && frame.IsPlayerConnected(holder.Index()) &&
               frame.PlayerToActorId(holder.Index()) != frame.PlayerToActorId(player.Index());
    };
    const MainLink& main = frame.Global()->MainLink;
    if (main.IsValid && main.UserId == userId && isOther(main.Player)) return true;
    const PlayerSlot* waiting = frame.Resolve(frame.Global()->LinkDict).TryGet(userId);
    if (waiting && isOther(*waiting)) return true;
    for (auto [entity, link] : frame.All<InputLink>())
        if (link->UserId == userId && link->IsInit && isOther(link->Player)) return true;
    return false;
}

void Join(Frame& frame, PlayerSlot player) {
    frame.GameInit();
    const std::optional<RuntimePlayer> data = frame.GetPlayerData(player.Index());
    if (!data) return;
    if (IsTaken(frame, player, data->UserId)) {
        SimLog::Warn("Player {0} claims to be user {1}, who is connected already", player.Index(), data->UserId);
        return;
    }
    frame.InitData(data->MaxCount, data->TeamNum);
    if (data->UserId == data->MainUserId) frame.SetMainLinkData(player.Index(), data->MainUserId);
    frame.Resolve(frame.Global()->LinkDict).Set(int32_t(data->UserId), player);
    AvatarUtils::BindInput(frame, player, int32_t(data->UserId));
}

class System : public SignalOnlySystem {
  public:
    System() : SignalOnlySystem("CreateAvatarSystem") {
        Signals.PlayerDataSet = [](FrameCore& frame, PlayerSlot player) { Join(static_cast<Frame&>(frame), player); };
        // Collections that the entity's prototype brought are kept.
        HandleAdded<Avatar>([](Frame& frame, EntityHandle, Avatar& avatar) {
            for (auto* list : {&avatar.RewardProps, &avatar.GraphIDs, &avatar.EquipmentIds})
                if (!*list) frame.Allocate(*list);
            avatar.BirthIndex = -1;
        });
        HandleRemoved<Avatar>([](Frame& frame, EntityHandle entity, Avatar& avatar) {
            AvatarUtils::ResetAdditive(frame, entity);
            for (auto* list : {&avatar.RewardProps, &avatar.GraphIDs, &avatar.EquipmentIds}) frame.Free(*list);
        });
        HandleAdded<PropNodePicker>([](Frame& frame, EntityHandle, auto&) { ConfigUtils::InitConfig(frame); });
        HandleAdded<Forbidden>([](Frame& frame, EntityHandle, Forbidden& forbidden) {
            ConfigUtils::InitConfig(frame);
            if (!forbidden.BuffDict) frame.Allocate(forbidden.BuffDict);
        });
        HandleRemoved<Forbidden>(
            [](Frame& frame, EntityHandle, Forbidden& forbidden) { frame.Free(forbidden.BuffDict); });
        HandleAdded<Personalize>([](Frame& frame, EntityHandle, Personalize& looks) {
            if (!looks.PropSkinDict) frame.Allocate(looks.PropSkinDict);
        });
        HandleRemoved<Personalize>(
            [](Frame& frame, EntityHandle, Personalize& looks) { frame.Free(looks.PropSkinDict); });
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::CreateAvatarSystem
