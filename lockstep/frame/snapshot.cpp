#include <zlib.h>

#include <cstring>

#include "common/format.h"
#include "lockstep/assets/map.h"
#include "lockstep/frame/every_field.h"
#include "lockstep/frame/frame.h"
#include "lockstep/physics/physics.h"

// Frames as compressed snapshots, as checksums and as text.
namespace lockstep {
namespace {

constexpr size_t MaxSnapshot = 20u << 20; // bytes, uncompressed

std::vector<std::byte> Pack(std::span<const std::byte> data) {
    z_stream z{};
    if (deflateInit2(&z, Z_BEST_SPEED, Z_DEFLATED, 15 + 16, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        throw common::Error("can't compress");
    std::vector<std::byte> out(deflateBound(&z, data.size()));
    z.next_in = reinterpret_cast<Bytef*>(const_cast<std::byte*>(data.data()));
    z.avail_in = uInt(data.size());
    z.next_out = reinterpret_cast<Bytef*>(out.data());
    z.avail_out = uInt(out.size());
    int result = deflate(&z, Z_FINISH);
    out.resize(z.total_out);
    deflateEnd(&z);
    if (result != Z_STREAM_END) throw common::Error("can't compress");
    return out;
}

std::vector<std::byte> Unpack(std::span<const std::byte> data) {
    z_stream z{};
    if (inflateInit2(&z, 15 + 16) != Z_OK) throw common::Error("can't decompress");
    std::vector<std::byte> out(std::min(MaxSnapshot, std::max<size_t>(data.size() * 4, 4096)));
    z.next_in = reinterpret_cast<Bytef*>(const_cast<std::byte*>(data.data()));
    z.avail_in = uInt(data.size());
    int result = Z_OK;
    while (result == Z_OK) {
        if (z.total_out == out.size()) {
            if (out.size() == MaxSnapshot) break;
            out.resize(std::min(MaxSnapshot, out.size() * 2));
        }
        z.next_out = reinterpret_cast<Bytef*>(out.data()) + z.total_out;
        z.avail_out = uInt(out.size() - z.total_out);
        result = inflate(&z, Z_NO_FLUSH);
    }
    out.resize(z.total_out);
    inflateEnd(&z);
    if (result != Z_STREAM_END) throw common::DataError("a snapshot is damaged");
    return out;
}

} // namespace

void FrameCore::SerializeState(StateSerializer& s) {
    static_assert(NamesEveryField<CoreGlobals>());
    lockstep::Serialize(s, Core());
    SerializeGlobals(s);
    m_store.Serialize(s);
    m_context.Physics().Serialize(*this, s);
}

uint64_t FrameCore::Checksum() {
    StateSerializer s(uint64_t(Number()), &m_store.Heap());
    SerializeState(s);
    return s.Hash();
}

std::vector<std::byte> FrameCore::Serialize() {
    if (m_store.BytesInUse() > MaxSnapshot)
        throw common::InvalidOperationError("the frame is larger than a snapshot may be");
    return Pack(WriteState());
}

std::vector<std::byte> FrameCore::WriteState() {
    BitPacker stream;
    uint64_t checksum = Checksum();
    stream.Serialize(checksum);
    int32_t players = stream.Count(m_playerData->size(), 96);
    (void)players;
    for (const auto& [player, data] : *m_playerData) {
        int32_t index = player, actor = data->ActorId;
        auto bytes = data->Data;
        stream.Serialize(index, actor, bytes);
    }
    StateSerializer s(stream, &m_store.Heap());
    SerializeState(s);
    return stream.Take();
}

void FrameCore::Deserialize(std::span<const std::byte> snapshot) {
    try {
        ReadState(Unpack(snapshot));
    } catch (const common::DataError&) {
        throw;
    } catch (const std::exception& error) { // such as a full heap
        throw common::DataError(error.what());
    }
}

void FrameCore::ReadState(std::span<const std::byte> data, bool comparesChecksum) {
    BitPacker stream(data);
    uint64_t checksum = 0;
    stream.Serialize(checksum);
    auto players = std::make_shared<PlayerDataMap>();
    for (int32_t left = stream.Count(0, 96); left > 0; --left) {
        auto player = std::make_shared<RawPlayerData>();
        int32_t index = 0;
        stream.Serialize(index, player->ActorId, player->Data);
        if (index < 0 || index >= PlayerCount()) throw common::DataError("a snapshot is damaged");
        (*players)[index] = std::move(player);
    }
    m_store.Clear();
    StateSerializer s(stream, &m_store.Heap());
    SerializeState(s);
    const auto& config = m_context.Config();
    if (Number() < 0 || Number() > MaxTick || DeltaTime() != FixedNum(1) / config.Session.UpdateRate ||
        Core().Map != AssetRef<SimMap>(config.Map))
        throw common::DataError("a snapshot of another session");
    CheckState();
    if (comparesChecksum && Checksum() != checksum)
        throw common::DataError("Checksum of deserialized frame does not match checksum in the source data");
    for (const auto& [player, raw] : *players) DecodePlayerData(player, *raw);
    m_playerData = std::move(players);
    m_predicted = false;
}

std::string FrameCore::DumpFrame() {
    std::string out;
    Dump(out, "Frame", Core(), &m_store.Heap());
    DumpGlobals(out);
    const ComponentRegistry& types = ComponentRegistry::Get();
    ForEachEntity([&](EntityHandle e) {
        DumpLine(out, ToText(e), "alive");
        for (int type = 1; type < types.Count(); ++type)
            if (m_store.Has(type, e.Index))
                types[type].Dump(out, ToText(e) + " " + std::string(types[type].Name), m_store.Data(type, e.Index),
                                 &m_store.Heap());
    });
    return out;
}

std::string FrameCore::FirstDifference(FrameCore& other) {
    std::string a = DumpFrame(), b = other.DumpFrame();
    for (size_t i = 0, j = 0; i < a.size() || j < b.size();) {
        size_t endA = std::min(a.find('\n', i), a.size()), endB = std::min(b.find('\n', j), b.size());
        std::string_view lineA(a.data() + std::min(i, a.size()), endA - std::min(i, a.size()));
        std::string_view lineB(b.data() + std::min(j, b.size()), endB - std::min(j, b.size()));
        if (lineA != lineB) return common::Format("{0} | {1}", lineA, lineB);
        i = endA + 1;
        j = endB + 1;
    }
    return {};
}

} // namespace lockstep
