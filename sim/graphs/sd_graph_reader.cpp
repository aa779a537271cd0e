#include "sim/graphs/sd_graph_reader.h"

#include <zlib.h>

#include <limits>
#include <optional>
#include <unordered_map>

#include "common/errors.h"
#include "common/json.h"
#include "lockstep/assets/read.h"
#include "sim/graphs/sd_names.h"

namespace sim {
namespace {

using Field = SdNodeClass::Field;
using Kind = Field::Kind;
using Value = sd::SdValueKind;

constexpr size_t MaxNodes = 4096;
constexpr uint32_t MaxText = 16u << 20;

void ReadPlain(const JsonValue& node, const JsonValue& json, Value kind, void* at) {
    switch (kind) {
    case Value::Int:
        if (json.IsText()) {
            *static_cast<int32_t*>(at) = ReadNamedId(node, json);
            return;
        }
        return lockstep::ReadValue(json, *static_cast<int32_t*>(at));
    case Value::Long:
        return lockstep::ReadValue(json, *static_cast<int64_t*>(at));
    case Value::Bool:
        return lockstep::ReadValue(json, *static_cast<bool*>(at));
    case Value::Text:
        return lockstep::ReadValue(json, *static_cast<std::string*>(at));
    case Value::Number:
        return lockstep::ReadValue(json, *static_cast<FixedNum*>(at));
    case Value::Vector2:
        return lockstep::ReadValue(json, *static_cast<FixedVector2*>(at));
    case Value::Vector3:
        return lockstep::ReadValue(json, *static_cast<FixedVector3*>(at));
    case Value::Key:
        return lockstep::ReadValue(json, static_cast<SdVarKey*>(at)->Name);
    case Value::None:
    case Value::Enum:
        break;
    }
    json.Fail("only another node's output fits here");
}

void ReadEnum(const JsonValue& json, const Field& field, void* at) {
    if (field.Size == 1) {
        *static_cast<uint8_t*>(at) = uint8_t(lockstep::detail::ReadEnum(json, field.Names, 0, 255));
    } else {
        using Limits = std::numeric_limits<int32_t>;
        *static_cast<int32_t*>(at) =
            int32_t(lockstep::detail::ReadEnum(json, field.Names, Limits::min(), Limits::max()));
    }
}

// Reads a graph in two passes: first the nodes and the ports that connect them; then, with the memory laid out, the
// values.
struct Reader {
    struct Port {
        const sd::SdPortType* Type;
        const JsonValue* Constant; // null: a node writes it
        const JsonValue* Node;     // the node that contains the constant
        uint32_t Offset = 0;
    };
    struct Wire { // connects a field to a port
        int Node;
        const Field* At;
        int Port;
    };

    std::shared_ptr<SdNodes::Layout> Layout = std::make_shared<SdNodes::Layout>();
    std::unordered_map<std::string_view, int> Names;
    std::vector<Port> Ports;
    std::vector<Wire> Wires;

    std::unique_ptr<SdNodes> Read(const JsonValue& json) {
        json.AsObject();
        if (json.Count() > MaxNodes) json.Fail("a graph has at most " + std::to_string(MaxNodes) + " nodes");
        for (const JsonValue& node : json) {
            const JsonValue& name = node.At("Class");
            const SdNodeClass* nodeClass = SdNodeClass::Find(name.AsText());
            if (!nodeClass) name.Fail("there is no node class " + std::string(name.Text()));
            Names.emplace(node.Name(), int(Layout->Nodes.size()));
            Layout->Nodes.push_back({nodeClass, 0, std::string(node.Name())});
        }
        for (size_t i = 0; i < json.Count(); ++i) FindWires(json[i], int(i));
        Arrange();

        auto nodes = std::make_unique<SdNodes>(Layout);
        for (const Wire& wire : Wires)
            *FieldOf<std::byte*>(*nodes, wire.Node, *wire.At) = nodes->At<std::byte>(Ports[size_t(wire.Port)].Offset);
        for (const Port& port : Ports)
            if (port.Constant) ReadConstant(port, *nodes);
        for (size_t i = 0; i < json.Count(); ++i) ReadFields(json[i], int(i), *nodes);
        for (size_t i = 0; i < json.Count(); ++i) try {
                (*nodes)[int(i)].Init();
            } catch (const common::DataError&) {
                throw;
            } catch (const common::Error& error) {
                json[i].Fail(error.what());
            }
        CheckLoops(json, *nodes);
        return nodes;
    }

    int NodeNamed(std::string_view name, const JsonValue& json) const {
        auto found = Names.find(name);
        if (found == Names.end()) json.Fail("there is no node \"" + std::string(name) + "\"");
        return found->second;
    }
    template <class T>
    T* FieldOf(const SdNodes& nodes, int node, const Field& field) const {
        return nodes.At<T>(Layout->Nodes[size_t(node)].Offset + field.Offset);
    }
    const Field& FieldAt(const JsonValue& member, int node) const {
        const SdNodeClass& nodeClass = *Layout->Nodes[size_t(node)].Class;
        const Field* field = nodeClass.FindField(member.Name());
        if (!field) member.Fail(std::string(nodeClass.Name) + " has no such field");
        return *field;
    }

    void FindWires(const JsonValue& json, int node) {
        for (const JsonValue& member : json) {
            if (member.Name() == "Class") continue;
            const Field& field = FieldAt(member, node);
            if (field.What == Kind::Out) member.Fail("an output isn't set here: the input that reads it names it");
            if (field.What != Kind::In && field.What != Kind::Needed) continue;
            const bool isName = field.Port->Constant == Value::Int && member.Text().find('.') == std::string::npos;
            const bool isLink = member.IsText() && field.Port->Constant != Value::Text && !isName;
            if (!isLink && field.Port->Constant == Value::None)
                member.Fail("only another node's output fits here, as \"Node.Output\"");
            Wires.push_back(
                {node, &field, isLink ? OutputNamed(member, *field.Port) : AddPort(*field.Port, &member, &json)});
        }
        for (const Field& field : Layout->Nodes[size_t(node)].Class->Fields)
            if (field.What == Kind::Needed && !json.Find(field.Name))
                json.Fail("the input " + std::string(field.Name) + " is needed");
    }
    int AddPort(const sd::SdPortType& type, const JsonValue* constant, const JsonValue* node) {
        Ports.push_back({&type, constant, node});
        return int(Ports.size()) - 1;
    }
    int OutputNamed(const JsonValue& json, const sd::SdPortType& type) {
        std::string_view text = json.Text();
        size_t dot = text.rfind('.');
        if (dot == text.npos) json.Fail("an output of a node is written as \"Node.Output\"");
        int node = NodeNamed(text.substr(0, dot), json);
        const SdNodeClass& nodeClass = *Layout->Nodes[size_t(node)].Class;
        const Field* output = nodeClass.FindField(text.substr(dot + 1));
        if (!output || output->What != Kind::Out)
            json.Fail(std::string(nodeClass.Name) + " has no output " + std::string(text.substr(dot + 1)));
        if (output->Port != &type) json.Fail("that output holds another kind of value");
        for (const Wire& wire : Wires)
            if (wire.Node == node && wire.At == output) return wire.Port;
        Wires.push_back({node, output, AddPort(type, nullptr, nullptr)});
        return Wires.back().Port;
    }

    void Arrange() {
        uint32_t size = 0;
        auto take = [&](uint32_t bytes, uint32_t align) {
            size = (size + align - 1) / align * align;
            size += bytes;
            return size - bytes;
        };
        for (Port& port : Ports)
            if (!port.Type->IsList) port.Offset = take(port.Type->Size, port.Type->Align);
        Layout->PortBytes = size;
        for (Port& port : Ports)
            if (port.Type->IsList) Layout->Lists.push_back(port.Offset = take(port.Type->Size, port.Type->Align));
        for (SdNodes::Layout::Node& node : Layout->Nodes) node.Offset = take(node.Class->Size, node.Class->Align);
        Layout->Size = size;
    }

    void ReadConstant(const Port& port, SdNodes& nodes) {
        void* at = nodes.At<void>(port.Offset);
        if (port.Type->Constant != Value::Text) return ReadPlain(*port.Node, *port.Constant, port.Type->Constant, at);
        Layout->Texts.push_back(std::make_unique<std::string>(port.Constant->AsText()));
        *static_cast<std::string_view*>(at) = *Layout->Texts.back();
    }

    void ReadFields(const JsonValue& json, int node, SdNodes& nodes) {
        auto nodeNamed = [&](const JsonValue& name) -> SdNode* { return &nodes[NodeNamed(name.AsText(), name)]; };
        for (const JsonValue& member : json) {
            if (member.Name() == "Class") continue;
            const Field& field = FieldAt(member, node);
            if (field.What == Kind::Link) {
                *FieldOf<SdNode*>(nodes, node, field) = nodeNamed(member);
            } else if (field.What == Kind::Links) {
                auto& links = *FieldOf<std::vector<SdLink>>(nodes, node, field);
                links.resize(member.AsList().Count());
                for (size_t i = 0; i < links.size(); ++i) reinterpret_cast<SdNode*&>(links[i]) = nodeNamed(member[i]);
            } else if (field.What == Kind::Value) {
                void* at = FieldOf<void>(nodes, node, field);
                field.Value == Value::Enum ? ReadEnum(member, field, at) : ReadPlain(json, member, field.Value, at);
            }
        }
    }

    // Rejects loops of Next links, which never end. Loops of other links may end; those that don't are stopped at run
    // time.
    void CheckLoops(const JsonValue& json, const SdNodes& nodes) {
        std::vector<int> next(json.Count(), -1), seenFrom(json.Count(), -1);
        for (size_t i = 0; i < json.Count(); ++i) {
            const JsonValue* link = json[i].Find("Next");
            if (link && dynamic_cast<const SdAction*>(&nodes[int(i)])) next[i] = NodeNamed(link->Text(), *link);
        }
        for (int start = 0; start < int(next.size()); ++start)
            for (int at = start; at >= 0 && seenFrom[size_t(at)] < 0; at = next[size_t(at)]) {
                seenFrom[size_t(at)] = start;
                if (int to = next[size_t(at)]; to >= 0 && seenFrom[size_t(to)] == start)
                    json[size_t(at)].At("Next").Fail("it leads back to where it comes from");
            }
    }
};

constexpr std::string_view Digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::string ToBase64(std::string_view bytes) {
    std::string text;
    for (size_t i = 0; i < bytes.size(); i += 3) {
        uint32_t bits = 0;
        for (size_t k = 0; k < 3; ++k) bits = bits << 8 | (i + k < bytes.size() ? uint8_t(bytes[i + k]) : 0);
        for (size_t k = 0; k < 4; ++k) text += i + k > bytes.size() ? '=' : Digits[bits >> (18 - 6 * k) & 63];
    }
    return text;
}
std::string FromBase64(const JsonValue& json) {
    std::string bytes;
    uint32_t bits = 0;
    int count = 0;
    for (char c : json.AsText()) {
        if (c == '=') break;
        size_t digit = Digits.find(c);
        if (digit == Digits.npos) json.Fail("it is damaged");
        bits = bits << 6 | uint32_t(digit);
        if ((count += 6) >= 8) bytes += char(bits >> (count -= 8) & 255);
    }
    return bytes;
}

void Copy(const JsonValue& json, common::JsonWriter& out) {
    switch (json.GetKind()) {
    case JsonValue::Kind::Bool:
        out.Value(json.AsBool());
        break;
    case JsonValue::Kind::Number:
        out.Literal(json.Text());
        break;
    case JsonValue::Kind::Text:
        out.Value(json.Text());
        break;
    case JsonValue::Kind::List:
        out.List(true);
        for (const JsonValue& item : json) Copy(item, out);
        out.End();
        break;
    case JsonValue::Kind::Object:
        out.Object(true);
        for (const JsonValue& item : json) Copy(item, out.Name(item.Name()));
        out.End();
        break;
    default:
        out.Null();
    }
}

// The compact form: the length of the text in 4 bytes, then the text compressed by zlib, all in base64. It is unpacked
// and read like a file, so that the same checks apply.
common::JsonDocument Unpack(const JsonValue& json) {
    std::string bytes = FromBase64(json);
    uLongf size = 0;
    for (size_t i = 0; i < 4 && bytes.size() > 4; ++i) size |= uLongf(uint8_t(bytes[i])) << (8 * i);
    if (size == 0 || size > MaxText) json.Fail("it is damaged");
    std::string text(size, '\0');
    int result = uncompress(reinterpret_cast<Bytef*>(text.data()), &size,
                            reinterpret_cast<const Bytef*>(bytes.data()) + 4, uLong(bytes.size() - 4));
    if (result != Z_OK || size != text.size()) json.Fail("it is damaged");
    return common::JsonDocument::Parse(std::move(text), json.Location());
}

} // namespace

std::string SdGraph::Pack(const common::JsonValue& nodes) {
    common::JsonWriter writer;
    Copy(nodes, writer);
    const std::string& text = writer.Text();
    uLongf size = compressBound(uLong(text.size()));
    std::string bytes(4 + size, '\0');
    for (size_t i = 0; i < 4; ++i) bytes[i] = char(text.size() >> (8 * i) & 255);
    compress2(reinterpret_cast<Bytef*>(bytes.data()) + 4, &size, reinterpret_cast<const Bytef*>(text.data()),
              uLong(text.size()), Z_BEST_COMPRESSION);
    bytes.resize(4 + size);
    return ToBase64(bytes);
}

std::unique_ptr<SdNodes> ReadSdGraph(const JsonValue& json, int32_t* id) {
    *id = int32_t(json.At("ID").AsInt(1, std::numeric_limits<int32_t>::max()));
    const JsonValue* nodes = json.Find("Nodes");
    const JsonValue* buffer = json.Find("Buffer");
    for (const JsonValue& member : json)
        if (!member.Taken() && member.Name() != "ID" && &member != nodes && &member != buffer)
            member.Fail("there is no such field");
    if (nodes) return Reader().Read(*nodes);
    if (!buffer) json.Fail("a graph has \"Nodes\" or a \"Buffer\"");
    common::JsonDocument unpacked = Unpack(*buffer);
    return Reader().Read(unpacked.Root());
}

} // namespace sim
