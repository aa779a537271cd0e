#pragma once

namespace engine {

// content/UI/Look.json is read anew before the next sprite or letter is needed. Images keep their sprites, which
// change.
void ForgetLook();

} // namespace engine
