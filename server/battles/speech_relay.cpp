#include "server/battles/speech_relay.h"

#include <algorithm>
#include <utility>

#include "server/base/clock.h"
#include "wire/lobby_packets.h"

namespace server {

using namespace wire;

static bool IsAllowed(const SpeechPacket& packet) {
    auto isAllowed = [](const SpeechFrame& frame) { return frame.Opus.size() <= SpeechFrame::MaxBytes; };
    return !packet.Frames.empty() && packet.Frames.size() <= SpeechPacket::MaxFrames &&
           std::ranges::all_of(packet.Frames, isAllowed);
}

void SpeechRelay::SetListeners(int peer, int32_t user, std::vector<int> listeners) {
    const std::lock_guard lock(m_lock);
    Speaker& speaker = m_speakers[peer];
    speaker.User = user;
    speaker.Listeners = std::move(listeners);
}
void SpeechRelay::Remove(int peer) {
    const std::lock_guard lock(m_lock);
    m_speakers.erase(peer);
}

bool SpeechRelay::TryRelay(UdpEndpoint& port, int peer, const Bytes& message) {
    SpeechPacket packet;
    if (!ReadSpeech(message, packet)) return false;
    const std::lock_guard lock(m_lock);
    const auto speaker = m_speakers.find(peer);
    if (speaker == m_speakers.end() || !IsAllowed(packet) ||
        !speaker->second.Frames.TryConsume(double(packet.Frames.size()), ServerClock::Steady()))
        return true;
    packet.Speaker = speaker->second.User;
    PacketWriter writer;
    writer.Put(LobbyPacketType::Speech);
    packet.Serialize(writer);
    port.SendByAnyThread(speaker->second.Listeners, writer.Data());
    return true;
}

} // namespace server
