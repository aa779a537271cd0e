#pragma once
#include <cstdint>
#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <optional>
#include <string>
#include <vector>

#include "client/framework/singleton.h"
#include "engine/reflect/color.h"

namespace client {

// Values, delays and tweens for scripts: Manager.EngineUtils:Delay(500, function() ... end)
class EngineLuaUtils : public Framework::Singleton<EngineLuaUtils> {
  public:
    using Action = std::function<void()>;

    engine::Color GetColor(const std::string& hex,
                           std::optional<float> alpha = {}) const; // "FF8000"; throws FormatError
    engine::Color NewColor(float r, float g, float b, float a) const;
    std::vector<int32_t> GetIntList(const std::string& json) const; // throws FormatError
    std::vector<std::string> GetStringList(const std::string& json) const;
    glm::vec2 GetVector2(float x, float y) const { return {x, y}; }
    glm::ivec2 GetVector2Int(int32_t x, int32_t y) const { return {x, y}; }
    glm::vec3 GetVector3(float x, float y, float z) const { return {x, y, z}; }

    void Delay(int32_t ms, Action action) const; // 0: at once

    // Tweens from `start`, or from the current value if `start` is zero.
    void MoveTo(engine::Object& object, glm::vec3 target, float seconds, Action done, glm::vec3 start) const;
    void LocalMoveTo(engine::Object& object, glm::vec3 target, float seconds, Action done, glm::vec3 start) const;
    void LocalScaleTo(engine::Object& object, glm::vec3 target, float seconds, Action done, glm::vec3 start) const;
    void LocalRotateTo(engine::Object& object, glm::vec3 degrees, float seconds, Action done, glm::vec3 start) const;
};

} // namespace client
