#pragma once

namespace engine {
class Object;
}
namespace client {

bool IsReached(const engine::Object& control);  // whether a press on its centre would hit it, not another object on top
bool PressByKey(const engine::Object& control); // simulates a press on its centre; false: another object covers it

} // namespace client
