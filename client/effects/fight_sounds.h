#pragma once

namespace client::FightSounds {

void Listen(const void* owner); // until its events are unsubscribed: hits, and who falls, dies and comes back

} // namespace client::FightSounds
