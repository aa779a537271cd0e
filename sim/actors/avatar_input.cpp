#include "sim/actors/avatar_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/frame.h"
#include "sim/model/frame_events.h"
#include "sim/model/input_link.h"
#include "sim/model/log_utils.h"

// Binds characters to the player slots that their input comes from.
namespace sim::AvatarUtils {

static constexpr int32_t FirstBotPlayer = 20; // bots take slots from here down, slot 21 last; people's slots begin at 0

int32_t GetBotPlayer(Frame& frame) {
    // Bit masks of player slots. held: bound to a character; awaited: of joined players who have no character yet.
    uint64_t held = 0, awaited = 0;
    for (auto [entity, link] : frame.All<InputLink>())
        if (link->Player.IsValid()) held |= uint64_t(1) << (link->Player.Index() & 63);
    for (auto [user, player] : frame.Resolve(frame.Global()->LinkDict))
        awaited |= uint64_t(player.IsValid()) << (player.Index() & 63);
    for (uint64_t taken : {held | awaited, held}) {
        for (int32_t number = FirstBotPlayer; number >= 0; --number)
            if (!(taken >> number & 1)) return number;
        if (!(taken >> (FirstBotPlayer + 1) & 1)) return FirstBotPlayer + 1;
    }
    LogUtils::Error("GetBotPlayer Error", -1, Frame::MaxPlayers, frame.CountOf<InputLink>());
    throw common::InvalidOperationError("机器人数量出错");
}

namespace {

// Binds a character to a player's slot. A bot that already uses the slot gets another one.
void Bind(Frame& frame, EntityHandle entity, PlayerSlot player) {
    InputLink& link = frame.Get<InputLink>(entity);
    link.Player = player;
    link.IsInit = true;
    frame.Events.BindInput(entity);
    for (auto [other, bot] : frame.All<InputLink>()) {
        if (other == entity || bot->Player != player || bot->BotType == BotType::None) continue;
        bot->Player = PlayerSlot(GetBotPlayer(frame));
        frame.Events.BindInput(other);
    }
}

} // namespace

bool BindInput(Frame& frame, PlayerSlot player, int32_t userId) {
    for (auto [entity, link] : frame.All<InputLink>()) {
        if (link->UserId != userId) continue;
        Bind(frame, entity, player);
        return true;
    }
    return false;
}

void BindAllInput(Frame& frame) {
    auto waiting = frame.Resolve(frame.Global()->LinkDict);
    if (waiting.Empty()) return;
    PooledList<int32_t> bound;
    for (auto [entity, link] : frame.All<InputLink>()) {
        const PlayerSlot* player = waiting.TryGet(link->UserId);
        if (!player) continue;
        bound.push_back(link->UserId);
        Bind(frame, entity, *player);
    }
    for (int32_t userId : bound) waiting.Remove(userId);
}

} // namespace sim::AvatarUtils
