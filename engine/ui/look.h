#pragma once

namespace engine {

// Reloads content/UI/Look.json when the next sprite or glyph is needed. Sprites are updated in place, so images stay
// valid.
void ReloadLook();

} // namespace engine
