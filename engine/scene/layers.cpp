#include "engine/scene/layers.h"

#include <algorithm>
#include <array>
#include <string>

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
        common::SimLog::Error("The layer names can't be loaded: {0}", error.what());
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

} // namespace engine::Layers
