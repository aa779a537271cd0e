#pragma once
#include <functional>

// One thread that reads assets while the game goes on.
namespace engine::LoaderThread {

void Run(std::function<void()> work); // after what was given before

} // namespace engine::LoaderThread
