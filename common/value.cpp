#include "common/value.h"

#include "common/format.h"

namespace common {

std::string ToText(const Value& value) {
    if (value.Is<std::string>()) return value.As<std::string>();
    if (value.Is<bool>()) return Format("{0}", value.As<bool>());
    if (value.Is<int64_t>()) return Format("{0}", value.As<int64_t>());
    if (value.Is<double>()) return Format("{0}", value.As<double>());
    if (value.Is<Value::Handle>()) return Format("{0}", value.As<Value::Handle>().Raw);
    if (value.Is<Value::Vector>()) {
        auto [x, y, z] = value.As<Value::Vector>();
        return Format("({0:F2}, {1:F2}, {2:F2})", x, y, z);
    }
    if (!value.IsList()) return {};
    std::string text;
    for (const Value& item : value.AsList()) text += (text.empty() ? "" : ", ") + ToText(item);
    return text;
}

} // namespace common
