#include "engine/scene/template.h"

#include <algorithm>
#include <map>
#include <set>

#include "common/content.h"
#include "common/format.h"
#include "common/json_content.h"
#include "common/json_repeat.h"
#include "engine/reflect/read_value.h"
#include "engine/scene/layers.h"
#include "engine/scene/ui_event.h"

namespace engine {

using common::Format;
using common::JsonDocument;
using common::JsonValue;

Object& CopyTree(const Object& original);
void ReadRect(const JsonValue& json, Rect& rect);

namespace {

// Reads one template. References are resolved at the end, since they may point anywhere in it.
struct Reader {
    Object* Root; // null for a data asset
    std::vector<Link> Links;

    void ReadObject(const JsonValue& json, Object& object);
    void ReadMember(const JsonValue& member, Object& object);
    void ReadChild(const JsonValue& json, Object& object);
    void ReadComponent(const JsonValue& json, Object& object, std::string_view className);

    void Resolve();
    void Resolve(const Link& link);
    Object& FindObject(const JsonValue& json, std::string_view path);
    UIEventBase::Binding Bind(const JsonValue& json, const Kind& event);
};

Object& Begin(const JsonValue& json) {
    const JsonValue* base = json.Take("Template");
    if (!base) return *new Object("");
    try {
        return CopyTree(Template(base->AsText()));
    } catch (const common::DataError& error) {
        base->Fail(error.what());
    }
}

int ReadLayer(const JsonValue& json) {
    if (json.IsNumber()) return int(json.AsInt(0, 31));
    int number = Layers::Number(json.AsText());
    if (number < 0) json.Fail("no such layer");
    return number;
}

glm::vec3 ReadVector(const JsonValue& json) {
    glm::vec3 v;
    ReadFloats(json, {&v.x, 3});
    return v;
}

void Reader::ReadObject(const JsonValue& json, Object& object) {
    for (const JsonValue& member : json.AsObject())
        if (!member.Taken()) ReadMember(member, object);
}

void Reader::ReadMember(const JsonValue& member, Object& object) {
    std::string_view name = member.Name();
    if (name == "Name") {
        object.Name = member.AsText();
    } else if (name == "Tag") {
        object.Tag = member.AsText();
    } else if (name == "Layer") {
        object.Layer = ReadLayer(member);
    } else if (name == "Active") {
        object.SetActive(member.AsBool());
    } else if (name == "Position") {
        object.Position = ReadVector(member);
    } else if (name == "Rotation") { // a single number is the angle about z, as for 2D objects
        object.SetAngles(member.IsNumber() ? glm::vec3(0, 0, member.AsDouble()) : ReadVector(member));
    } else if (name == "Scale") {
        object.Scale = member.IsNumber() ? glm::vec3(float(member.AsDouble())) : ReadVector(member);
    } else if (name == "Rect") {
        if (!object.Rect) object.Rect = std::make_unique<Rect>();
        ReadRect(member, *object.Rect);
    } else if (name == "Children") {
        std::set<std::string_view> names; // a repeated name would change the first child instead of adding one
        for (const JsonValue& each : member.AsList()) {
            const JsonValue* own = each.AsObject().Find("Name");
            if (own && !names.insert(own->AsText()).second) own->Fail("this list has a child of that name already");
            ReadChild(each, object);
        }
    } else if (name == "Set") { // changes existing descendants, found by name at any depth
        for (const JsonValue& each : member.AsObject()) {
            Object* target = object.FindBelow(each.Name());
            if (!target) each.Fail("no such object below");
            ReadObject(each, *target);
        }
    } else if (name == "Components") { // long form: each component names its "Class"
        for (const JsonValue& each : member.AsList()) ReadComponent(each, object, each.At("Class").AsText());
    } else {
        ReadComponent(member, object, name);
    }
}

void Reader::ReadChild(const JsonValue& json, Object& object) {
    const JsonValue* name = json.AsObject().Find("Name");
    Object* child = name ? object.Find(name->AsText()) : nullptr;
    if (!child) {
        child = &Begin(json);
        if (object.Rect && !child->Rect) child->Rect = std::make_unique<Rect>();
        child->SetParent(&object);
    }
    ReadObject(json, *child);
}

void Reader::ReadComponent(const JsonValue& json, Object& object, std::string_view className) {
    const ClassInfo* type = FindClass(className);
    if (!type || !type->Create) json.Fail(Format("no component class {0}", className));
    Component* component = object.Get(*type);
    if (!component || &component->Class() != type) component = &object.Add(*type);
    auto read = [&](const JsonValue& value, const Member& field) {
        ReadValue(value, *field.Type, reinterpret_cast<std::byte*>(component) + field.Offset, Links);
    };
    if (!json.IsObject()) { // a plain value sets the first field
        if (!type->Members->Type) json.Fail("expected fields");
        return read(json, *type->Members);
    }
    for (const JsonValue& value : json) {
        if (value.Name() == "Class") continue;
        if (value.Name() == "Enabled") {
            component->SetEnabled(value.AsBool());
            continue;
        }
        const Member* field = type->Find(value.Name());
        if (!field || !field->Type) value.Fail(Format("{0} has no such field", type->Name));
        read(value, *field);
    }
}

// --- References and events

Object& Reader::FindObject(const JsonValue& json, std::string_view path) {
    if (!path.starts_with('#')) {
        try {
            return const_cast<Object&>(Template(path));
        } catch (const common::DataError& error) {
            json.Fail(error.what());
        }
    }
    if (!Root) json.Fail("data can't point into a scene");
    Object* found = path.size() == 1 ? Root : Root->FindBelow(path.substr(1));
    if (!found) json.Fail(Format("no object {0} in this template", path));
    return *found;
}

void Reader::Resolve() {
    for (const Link& link : Links) Resolve(link);
}

void Reader::Resolve(const Link& link) {
    const JsonValue& json = *link.Json;
    if (link.Type->Form == Form::Event) {
        auto& bindings = static_cast<UIEventBase*>(link.At)->Bindings;
        bindings.clear();
        for (const JsonValue& each : json.AsList()) bindings.push_back(Bind(each, *link.Type));
        return;
    }
    auto& ref = *static_cast<AnyRef*>(link.At);
    ref = AnyRef();
    if (json.IsNull()) return;
    Object& object = FindObject(json, json.AsText());
    const ClassInfo& wanted = *link.Type->Class;
    ref = AnyRef(&wanted == &ClassOf<Object> ? static_cast<Referable*>(&object) : object.Get(wanted));
    if (!ref) json.Fail(Format("{0} has no {1}", json.AsText(), wanted.Name));
}

std::shared_ptr<void> ReadArgument(const JsonValue& json, std::string text, const Kind& kind) {
    std::shared_ptr<void> value(::operator new(kind.Size), [&kind](void* at) {
        kind.Destroy(at);
        ::operator delete(at);
    });
    kind.Construct(value.get());
    if (kind.Form == Form::Text || kind.Form == Form::Enum) text = '"' + text + '"';
    std::vector<Link> links;
    JsonDocument document = JsonDocument::Parse(text, json.Location());
    ReadValue(document.Root(), kind, value.get(), links);
    if (!links.empty()) json.Fail("a reference can't be an argument");
    return value;
}

// Binds an event to a method: "#Path.Method" or "#Path.Method(argument)".
UIEventBase::Binding Reader::Bind(const JsonValue& json, const Kind& event) {
    std::string_view text = json.AsText(), call = text.substr(0, text.find('('));
    size_t dot = call.rfind('.');
    if (dot == call.npos || !call.starts_with('#')) json.Fail("expected \"#Path.Method\"");
    std::string_view path = call.substr(0, dot), name = call.substr(dot + 1);

    UIEventBase::Binding binding;
    for (Component* component : FindObject(json, path).Components()) {
        const Member* method = component->Class().Find(name);
        if (!method || !method->Call) continue;
        binding.Target = AnyRef(component);
        binding.Method = method;
        break;
    }
    if (!binding.Method)
        json.Fail(
            Format("no component of {0} has a method {1}; the COMPONENT line of its class lists them", path, name));

    auto wanted = binding.Method->Args;
    if (call.size() < text.size()) {
        if (wanted.size() != 1 || !text.ends_with(')')) json.Fail(Format("{0} doesn't take one argument", name));
        std::string_view argument = text.substr(call.size() + 1, text.size() - call.size() - 2);
        binding.Constant = ReadArgument(json, std::string(argument), *wanted[0]);
    } else if (wanted.size() > event.Args.size() || !std::equal(wanted.begin(), wanted.end(), event.Args.begin())) {
        json.Fail(Format("{0} takes other arguments than the event gives", name));
    }
    return binding;
}

Object& Read(const JsonValue& json) {
    std::unique_ptr<Object> root(&Begin(json));
    Reader reader{root.get(), {}};
    reader.ReadObject(json, *root);
    reader.Resolve();
    return *root.release();
}

// --- Files

struct Library {
    std::map<std::string, JsonDocument, std::less<>> Files;
    // A null entry is being read: detects templates that contain themselves.
    std::map<std::string, std::unique_ptr<Object>, std::less<>> Templates;
    std::vector<std::unique_ptr<Object>> Former; // replaced after a reload, but may still be in use
};
Library& Known() {
    static auto* library = new Library; // never destroyed: the scene may use it until the process ends
    return *library;
}

const JsonValue& Load(std::string_view path) {
    auto& files = Known().Files;
    auto it = files.find(path);
    if (it == files.end()) {
        JsonDocument file = JsonDocument::Load(common::ContentFile(path));
        if (file.Root().Find("Class"))
            common::ExpandNames(file); // a data asset, not templates
        else
            common::ExpandRepeats(file);
        it = files.emplace(path, std::move(file)).first;
    }
    return it->second.Root();
}

// "UI/Kit|Orb" is the member "Orb" of UI/Kit.json.
const JsonValue& Find(std::string_view path) {
    size_t bar = path.find('|');
    return bar == path.npos ? Load(path) : Load(path.substr(0, bar)).At(path.substr(bar + 1));
}

void CollectTemplates(const JsonValue& json, std::vector<std::string>& found) {
    if (json.Name() == "Template" && json.IsText()) found.emplace_back(json.Text());
    for (const JsonValue& each : json) CollectTemplates(each, found);
}

} // namespace

Object& ReadTemplate(std::string text, std::string_view file) {
    JsonDocument document = JsonDocument::Parse(std::move(text), file);
    common::ExpandRepeats(document);
    return Read(document.Root());
}

const Object& Template(std::string_view path) {
    auto& templates = Known().Templates;
    auto it = templates.find(path);
    if (it == templates.end()) {
        it = templates.emplace(path, nullptr).first;
        try {
            it->second.reset(&Read(Find(path)));
            // A template without a name is named after its file, or after its key within the file.
            if (std::string& name = it->second->Name; name.empty()) name = path.substr(path.find_last_of("/|") + 1);
        } catch (...) {
            templates.erase(it);
            throw;
        }
    }
    if (!it->second) throw common::DataError(Format("template {0} contains itself", path));
    return *it->second;
}

std::vector<std::string> TemplatesIn(std::string_view path) {
    std::vector<std::string> found;
    CollectTemplates(Find(path), found);
    return found;
}

void ClearTemplates() {
    Library& known = Known();
    for (auto& [path, object] : known.Templates) known.Former.push_back(std::move(object));
    known.Templates.clear();
    known.Files.clear();
}

void ReadData(std::string_view path, const Kind& kind, std::string_view className, void* value) {
    const JsonValue& json = Find(path);
    if (const JsonValue* named = json.IsObject() ? json.Take("Class") : nullptr; named && named->AsText() != className)
        throw common::InvalidCastError(
            Format("{0}: it is a {1}, not a {2}", named->Location(), named->Text(), className));
    Reader reader{nullptr, {}};
    ReadValue(json, kind, value, reader.Links);
    reader.Resolve();
}

} // namespace engine
