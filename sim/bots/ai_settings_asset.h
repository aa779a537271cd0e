#pragma once
#include <map>

#include "lockstep/assets/asset.h"
#include "sim/model/core.h"

namespace sim {

// Values for a group of bots by name, for parameters of the kind Config:
//     {"Class": "AISettingsAsset", "Values": {"Bravery": 0.7, "Roams": true, "Home": [10, 0, 4]}}
class AISettingsAsset : public SimAsset {
  public:
    std::string_view ClassName() const override { return "AISettingsAsset"; }
    void Read(const common::JsonValue& json) override;

    // False: there is none, or it can't be read as a T.
    template <class T>
    bool TryGet(const std::string& key, T* value) const;

  private:
    struct Value {
        enum class Kind : uint8_t { Boolean, Number, Vector2, Vector3, Text } What{};
        FixedVector3 Numbers; // a number or a truth value stands in X
        std::string Text;
    };
    static Value ValueOf(const common::JsonValue& json);
    std::map<std::string, Value> m_values;
};

} // namespace sim
