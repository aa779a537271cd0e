#include "sim/model/components.h"

#include "lockstep/assets/value_template.h"
#include "sim/model/component_list.h"
#include "sim/model/register_components.h"

namespace sim {

void RegisterComponents(ComponentRegistry& registry) {
#define SIM_REGISTER(Name, Id)                                                                    \
    registry.Add<Name>(ComponentId<Name> == ComponentId<GOAPData> ? ComponentKindFlags::Singleton \
                                                                  : ComponentKindFlags::None);
    SIM_COMPONENTS(SIM_REGISTER)
#undef SIM_REGISTER
}

} // namespace sim
