#include "client/bridge/battle.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client::Battle {

sim::Frame& Frame() { return *VorlanTools::GetFrame(); }
lockstep::EntityHandle Own() { return CameraFollow::Self(); }
lockstep::EntityHandle Followed() { return CameraFollow::Followed(); }

const char* NameOf(lockstep::EntityHandle who) {
    const RoomData* data = RoomData::GetData(who);
    return data ? data->Name.c_str() : Frame().Has<sim::Npc>(who) ? "Monster" : "";
}

} // namespace client::Battle
