#pragma once
namespace client {

// The boxes and overlays that every scene has, before the first of them is needed.
void LoadCommonUI();

} // namespace client
