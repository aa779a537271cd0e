#pragma once

namespace engine {
class Object;
}
namespace client {

bool IsReached(const engine::Object& control);  // a finger on its middle would meet it: nothing lies above
bool PressByKey(const engine::Object& control); // as such a finger; false: something lies above

} // namespace client
