#include "server/base/faults.h"

namespace server {

std::optional<FaultRule> Faults::Match(std::string_view what, int32_t user) {
    for (size_t i = 0; i < Rules.size(); ++i) {
        FaultRule& rule = Rules[i];
        if ((rule.User != 0 && rule.User != user) ||
            (what.starts_with('/') ? !what.starts_with(rule.On) : what != rule.On))
            continue;
        if (rule.Skip > 0) {
            --rule.Skip;
            continue;
        }
        FaultRule taken = rule;
        if (rule.Times > 0 && --rule.Times == 0) Rules.erase(Rules.begin() + ptrdiff_t(i));
        return taken;
    }
    return {};
}

} // namespace server
