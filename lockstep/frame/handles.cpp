#include "lockstep/frame/handles.h"

#include <cstdio>

namespace lockstep {

std::string ToText(EntityHandle entity) {
    char text[40];
    std::snprintf(text, sizeof text, "E.%05d.%03d", entity.Index, entity.Version);
    return text;
}
std::string ToText(PlayerSlot player) { return std::to_string(player.Index()); }
std::string ToText(AssetId id) { return std::to_string(id.Value); }

} // namespace lockstep
