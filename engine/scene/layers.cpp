#include "engine/scene/layers.h"

#include <algorithm>
#include <array>

#include "common/content.h"
#include "common/errors.h"
#include "common/json.h"
#include "common/log.h"

namespace engine::Layers {

using Names = std::array<std::string, 32>;

static Names ReadNames() {
    Names names{"Default"};
    try {
        common::JsonDocument document = common::JsonDocument::Load(common::ContentFile("Layers"));
        const common::JsonValue& list = document.Root().AsList();
        if (list.Count() > names.size()) list.Fail("there are only 32 layers");
        for (size_t i = 0; i < list.Count(); ++i) names[i] = list[i].AsText();
    } catch (const common::DataError& error) {
        common::SimLog::Error("Layers have no names: {0}", error.what());
    }
    return names;
}
static const Names& All() {
    static const Names names = ReadNames();
    return names;
}

int Number(std::string_view name) {
    auto it = std::find(All().begin(), All().end(), name);
    return it == All().end() || name.empty() ? -1 : int(it - All().begin());
}

const std::string& Name(int number) { return All()[number & 31]; }

uint32_t Mask(std::initializer_list<std::string_view> names) {
    uint32_t mask = 0;
    for (std::string_view name : names)
        if (int number = Number(name); number >= 0) mask |= Mask(number);
    return mask;
}

} // namespace engine::Layers
