#include "sim/tables/config_utils.h"

#include "sim/tables/table_load.h"

namespace sim::ConfigUtils {

std::string GetVariableResPath(std::string_view scene, std::string_view name) {
    return std::string(VariableResPath).append(scene).append("/").append(name);
}

void Reset() {
    TableStatics::ResetAll();
    SceneValues::Enter(nullptr);
}

} // namespace sim::ConfigUtils
