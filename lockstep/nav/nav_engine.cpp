#include "lockstep/frame/frame.h"
#include "lockstep/nav/navigation.h"

namespace lockstep {

struct NavEngine::Scratch {};

NavEngine::NavEngine(const SimMap*) : m_scratch(std::make_unique<Scratch>()) {}
NavEngine::~NavEngine() = default;
void NavEngine::Step(FrameCore&) {}

} // namespace lockstep
