#pragma once
#include <functional>

// A background thread that loads assets.
namespace engine::LoaderThread {

void Run(std::function<void()> work); // queued: runs in the order of the calls

} // namespace engine::LoaderThread
