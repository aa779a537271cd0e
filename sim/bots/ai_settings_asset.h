#pragma once
#include <map>
#include <string>
#include <variant>

#include "lockstep/assets/asset.h"
#include "sim/model/core.h"

namespace sim {

// Named settings for a group of bots, read by parameters whose source is Config:
//     {"Class": "AISettingsAsset", "Values": {"Bravery": 0.7, "Roams": true, "Home": [10, 0, 4]}}
class AISettingsAsset : public SimAsset {
  public:
    std::string_view ClassName() const override { return "AISettingsAsset"; }
    void Read(const common::JsonValue& json) override;

    // Returns false if the value is missing or of another type.
    template <class T>
    bool TryGet(const std::string& key, T* value) const;

  private:
    using Value = std::variant<bool, FixedNum, FixedVector2, FixedVector3, std::string>;
    static Value ValueOf(const common::JsonValue& json);
    std::map<std::string, Value> m_values;
};

} // namespace sim
