#include "engine/scene/template.h"

#include <algorithm>
#include <glm/gtc/quaternion.hpp>
#include <map>

#include "common/content.h"
#include "common/format.h"
#include "common/json.h"
#include "engine/scene/ui_event.h"

namespace engine {

using common::Format;
using common::JsonValue;

Object& CopyTree(const Object& original);

namespace {

struct Link { // to be found when the whole tree stands
    const JsonValue* Json;
    const Kind* Type;
    void* At;
};

// Reads one file's objects. References are left for the end, since they may point anywhere in the file.
struct Reader {
    Object* Root; // none for a data asset
    std::vector<Link> Links;

    explicit Reader(Object* root) : Root(root) {}

    void ReadObject(const JsonValue& json, Object& object);
    void ReadComponent(const JsonValue& json, Object& object, std::string_view className);
    void ReadValue(const JsonValue& json, const Kind& kind, void* at);
    Object& FindObject(const JsonValue& json, std::string_view path);
    void Resolve(const Link& link);
    void Bind(const JsonValue& json, const Kind& event, std::vector<UIEventBase::Binding>& bindings);
};

Object& Begin(const JsonValue& json) {
    if (const JsonValue* base = json.Take("Template")) {
        try {
            return CopyTree(Template(base->AsText()));
        } catch (const common::DataError& error) {
            base->Fail(error.what());
        }
    }
    return *new Object("");
}

void ReadFloats(const JsonValue& json, float* at, size_t count) {
    if (json.AsList().Count() != count) json.Fail(Format("expected {0} numbers", count));
    for (size_t i = 0; i < count; ++i) at[i] = float(json[i].AsDouble());
}

// ["TopLeft", x, y, width, height] or ["Fill", left, top, right, bottom]
void ReadRect(const JsonValue& v, Rect& r) {
    auto name = v.AsList()[0].AsText();
    float n[4] = {};
    for (size_t i = 1; i < v.Count(); ++i) n[i - 1] = float(v[i].AsDouble());
    auto has = [&](std::string_view part) { return name.find(part) != name.npos; };
    float x = has("Left") ? 0 : has("Right") ? 1 : 0.5f, y = has("Top") ? 1 : has("Bottom") ? 0 : 0.5f;
    r.AnchorMin = r.AnchorMax = r.Pivot = {x, y};
    r.Position = {n[0], n[1]}, r.SizeDelta = {n[2], n[3]};
    if (!has("Fill")) return;
    if (name == "Fill") {
        r.AnchorMin = {0, 0}, r.AnchorMax = {1, 1}, r.Pivot = vec2(0.5f);
        r.Position = {(n[0] - n[2]) / 2, (n[3] - n[1]) / 2}, r.SizeDelta = {-n[0] - n[2], -n[1] - n[3]};
    } else if (has("Top") || has("Bottom")) { // left, y, right, height
        r.AnchorMin.x = 0, r.AnchorMax.x = 1;
        r.Position = {(n[0] - n[2]) / 2, n[1]}, r.SizeDelta = {-n[0] - n[2], n[3]};
    } else { // x, top, width, bottom
        r.AnchorMin.y = 0, r.AnchorMax.y = 1;
        r.Position = {n[0], (n[3] - n[1]) / 2}, r.SizeDelta = {n[2], -n[1] - n[3]};
    }
}

void Reader::ReadObject(const JsonValue& json, Object& object) {
    for (const JsonValue& member : json.AsObject()) {
        std::string_view name = member.Name();
        if (member.Taken()) continue;
        if (name == "Name")
            object.Name = member.AsText();
        else if (name == "Tag")
            object.Tag = member.AsText();
        else if (name == "Layer")
            object.Layer = int(member.AsInt());
        else if (name == "Active")
            object.SetActive(member.AsBool());
        else if (name == "Position")
            ReadFloats(member, &object.Position.x, 3);
        else if (name == "Rect") {
            if (!object.Rect) object.Rect = std::make_unique<Rect>();
            ReadRect(member, *object.Rect);
        } else if (name == "Set") { // an override is written like an object, found by name below
            for (const JsonValue& each : member.AsObject()) {
                Object* target = object.FindBelow(each.Name());
                if (!target) each.Fail("no such object below");
                ReadObject(each, *target);
            }
        } else if (name == "Scale" && member.IsNumber())
            object.Scale = glm::vec3(float(member.AsDouble()));
        else if (name == "Rotation" && member.IsNumber())
            object.Rotation = glm::angleAxis(glm::radians(float(member.AsDouble())), glm::vec3(0, 0, 1));
        else if (name == "Scale")
            ReadFloats(member, &object.Scale.x, 3);
        else if (name == "Rotation") {
            glm::vec3 degrees;
            ReadFloats(member, &degrees.x, 3);
            object.Rotation = glm::quat(glm::radians(degrees));
        } else if (name == "Components") { // the long form
            for (const JsonValue& each : member.AsList()) ReadComponent(each, object, each.At("Class").AsText());
        } else if (name == "Children") {
            for (const JsonValue& each : member.AsList()) {
                const JsonValue* childName = each.AsObject().Find("Name");
                Object* child = childName ? object.Find(childName->AsText()) : nullptr;
                if (!child) {
                    child = &Begin(each);
                    if (object.Rect && !child->Rect) child->Rect = std::make_unique<Rect>();
                    child->SetParent(&object);
                }
                ReadObject(each, *child);
            }
        } else
            ReadComponent(member, object, name);
    }
}

void Reader::ReadComponent(const JsonValue& json, Object& object, std::string_view className) {
    const ClassInfo* type = FindClass(className);
    if (!type || !type->Create) json.Fail(Format("no component class {0}", className));
    Component* component = object.Get(*type);
    if (!component || &component->Class() != type) component = &object.Add(*type);
    if (!json.IsObject()) { // a plain value is the first field
        if (!type->Members->Type) json.Fail("expected fields");
        ReadValue(json, *type->Members->Type, reinterpret_cast<std::byte*>(component) + type->Members->Offset);
        return;
    }
    for (const JsonValue& value : json) {
        if (value.Name() == "Class") continue;
        if (value.Name() == "Enabled") {
            component->SetEnabled(value.AsBool());
            continue;
        }
        const Member* field = type->Find(value.Name());
        if (!field || !field->Type) value.Fail(Format("{0} has no such field", type->Name));
        ReadValue(value, *field->Type, reinterpret_cast<std::byte*>(component) + field->Offset);
    }
}

void Reader::ReadValue(const JsonValue& json, const Kind& kind, void* at) {
    switch (kind.Form) {
    case Form::Bool:
        *static_cast<bool*>(at) = json.AsBool();
        break;
    case Form::Int: {
        int bits = int(kind.Size) * 8 - kind.IsSigned;
        int64_t high = bits >= 63 ? INT64_MAX : (int64_t(1) << bits) - 1;
        int64_t value = json.AsInt(kind.IsSigned ? -high - 1 : 0, high);
        std::memcpy(at, &value, kind.Size); // little-endian, as all phones are
        break;
    }
    case Form::Enum: {
        int64_t value = 0;
        if (!common::EnumFromText(kind.Names(), json.AsText(), &value))
            json.Fail(Format("expected one of {0}", kind.Names().Names));
        std::memcpy(at, &value, kind.Size);
        break;
    }
    case Form::Float:
        if (kind.Size == sizeof(float))
            *static_cast<float*>(at) = float(json.AsDouble());
        else
            *static_cast<double*>(at) = json.AsDouble();
        break;
    case Form::Text:
        *static_cast<std::string*>(at) = json.AsText();
        break;
    case Form::Floats:
        ReadFloats(json, static_cast<float*>(at), kind.Size / sizeof(float));
        break;
    case Form::Color:
        *static_cast<Color*>(at) = Color::Parse(json.AsText());
        break;
    case Form::Asset:
        static_cast<AssetPath*>(at)->Path = json.AsText();
        break;
    case Form::List: {
        kind.Resize(at, json.AsList().Count());
        std::byte* item = kind.Items(at).data();
        for (const JsonValue& each : json) {
            ReadValue(each, *kind.Element, item);
            item += kind.Element->Size;
        }
        break;
    }
    case Form::Record:
        for (const JsonValue& value : json.AsObject()) {
            auto members = kind.Members();
            auto field =
                std::find_if(members.begin(), members.end(), [&](auto& each) { return each.Name == value.Name(); });
            if (field == members.end()) value.Fail("no such field");
            ReadValue(value, *field->Type, static_cast<std::byte*>(at) + field->Offset);
        }
        break;
    case Form::Ref:
    case Form::Event:
        Links.push_back({&json, &kind, at});
        break;
    case Form::Function:
    case Form::None:
        json.Fail("can't be set by a template");
    }
}

Object& Reader::FindObject(const JsonValue& json, std::string_view path) {
    if (!Root) json.Fail("data can't point into a scene");
    if (!path.starts_with('#')) json.Fail("expected \"#Path/In/This/Template\"");
    Object* found = path.size() == 1 ? Root : Root->FindBelow(path.substr(1));
    if (!found) json.Fail(Format("no object {0} in this template", path));
    return *found;
}

void Reader::Resolve(const Link& link) {
    const JsonValue& json = *link.Json;
    if (link.Type->Form == Form::Event) {
        Bind(json, *link.Type, static_cast<UIEventBase*>(link.At)->Bindings);
        return;
    }
    auto& ref = *static_cast<AnyRef*>(link.At);
    ref = AnyRef();
    if (json.IsNull()) return;
    Object& object = FindObject(json, json.AsText());
    ref =
        AnyRef(link.Type->Class == &ClassOf<Object> ? static_cast<Referable*>(&object) : object.Get(*link.Type->Class));
    if (!ref) json.Fail(Format("{0} has no {1}", json.AsText(), link.Type->Class->Name));
}

// "#Path.Method" or "#Path.Method(argument)"
void Reader::Bind(const JsonValue& json, const Kind& event, std::vector<UIEventBase::Binding>& bindings) {
    bindings.clear();
    for (const JsonValue& each : json.AsList()) {
        std::string_view text = each.AsText();
        std::string_view call = text.substr(0, text.find('('));
        size_t dot = call.rfind('.');
        if (dot == call.npos) each.Fail("expected \"#Path.Method\"");
        Object& object = FindObject(each, call.substr(0, dot));
        std::string_view name = call.substr(dot + 1);
        UIEventBase::Binding binding;
        for (Component* component : object.Components()) {
            const Member* method = component->Class().Find(name);
            if (!method || !method->Call) continue;
            binding.Target = AnyRef(component);
            binding.Method = method;
            break;
        }
        if (!binding.Method) each.Fail(Format("no component of {0} has a method {1}", call.substr(0, dot), name));
        auto wanted = binding.Method->Args;
        if (call.size() < text.size()) {
            if (wanted.size() != 1 || !text.ends_with(')')) each.Fail(Format("{0} doesn't take one argument", name));
            std::string argument(text.substr(call.size() + 1, text.size() - call.size() - 2));
            const Kind& kind = *wanted[0];
            binding.Constant = std::shared_ptr<void>(::operator new(kind.Size), [&kind](void* value) {
                kind.Destroy(value);
                ::operator delete(value);
            });
            kind.Construct(binding.Constant.get());
            if (kind.Form == Form::Text || kind.Form == Form::Enum) argument = '"' + argument + '"';
            ReadValue(common::JsonDocument::Parse(argument, each.Place()).Root(), kind, binding.Constant.get());
        } else if (wanted.size() > event.Args.size() || !std::equal(wanted.begin(), wanted.end(), event.Args.begin())) {
            each.Fail(Format("{0} takes other arguments than the event gives", name));
        }
        bindings.push_back(std::move(binding));
    }
}

} // namespace

static Object& Read(const JsonValue& json) {
    std::unique_ptr<Object> root(&Begin(json));
    Reader reader(root.get());
    reader.ReadObject(json, *root);
    for (const Link& link : reader.Links) reader.Resolve(link);
    return *root.release();
}

static const common::JsonDocument& Load(std::string_view path) {
    static std::map<std::string, common::JsonDocument, std::less<>> files;
    auto it = files.find(path);
    if (it == files.end())
        it = files.emplace(path, common::JsonDocument::Load(common::ContentFile(path))).first;
    return it->second;
}
// "UI/Kit|Orb" is the member "Orb" of UI/Kit.json.
static const JsonValue& Find(std::string_view path) {
    size_t bar = path.find('|');
    return bar == path.npos ? Load(path).Root() : Load(path.substr(0, bar)).Root().At(path.substr(bar + 1));
}

Object& ReadTemplate(std::string text, std::string_view file) {
    return Read(common::JsonDocument::Parse(std::move(text), file).Root());
}

const Object& Template(std::string_view path) {
    static std::map<std::string, std::unique_ptr<Object>, std::less<>> templates;
    auto it = templates.find(path);
    if (it == templates.end()) {
        it = templates.emplace(path, nullptr).first; // marks it as being read
        try {
            it->second.reset(&Read(Find(path)));
        } catch (...) {
            templates.erase(it);
            throw;
        }
    }
    if (!it->second) throw common::DataError(Format("template {0} contains itself", path));
    return *it->second;
}

void ReadData(std::string_view path, const Kind& kind, void* value) {
    Reader reader(nullptr);
    reader.ReadValue(Find(path), kind, value);
    for (const Link& link : reader.Links) reader.Resolve(link);
}

} // namespace engine
