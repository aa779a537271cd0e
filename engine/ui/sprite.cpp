#include "engine/ui/sprite.h"

#include <map>
#include <utility>

#include "common/content.h"
#include "common/errors.h"
#include "common/json.h"
#include "common/log.h"
#include "engine/ui/fonts.h"
#include "engine/ui/look.h"

namespace engine {

[[maybe_unused]] static const bool HasPalette = Color::SetPaletteSource(&LoadLook);

using common::JsonValue;

namespace {

struct SpriteLibrary {
    // Entries are never removed: images keep pointers to them.
    std::map<std::string, std::unique_ptr<Sprite>, std::less<>> All;
    std::vector<Sprite> Replaced; // old versions, whose shapes the atlas may still refer to

    Sprite& Make(std::string_view name) {
        auto& place = All[std::string(name)];
        if (!place) place = std::make_unique<Sprite>();
        if (!place->Layers.empty()) Replaced.push_back(std::move(*place));
        *place = Sprite();
        place->Name = name;
        return *place;
    }
};
SpriteLibrary& KnownSprites() {
    static SpriteLibrary library;
    return library;
}

Color ReadColor(const JsonValue& json) {
    try {
        return Color::Parse(json.AsText());
    } catch (const common::DataError& error) {
        json.Fail(error.what());
    }
}

vec4 ReadFour(const JsonValue& json) {
    if (json.IsNumber()) return vec4(float(json.AsDouble()));
    if (json.AsList().Count() != 4) json.Fail("expected one number or four");
    return {json[0].AsDouble(), json[1].AsDouble(), json[2].AsDouble(), json[3].AsDouble()};
}

SpriteLayer ReadBox(const JsonValue& json) {
    SpriteLayer layer;
    for (const JsonValue& value : json.AsObject()) {
        std::string_view name = value.Name();
        if (name == "Inset")
            layer.Inset = ReadFour(value);
        else if (name == "Radius")
            layer.Radius = ReadFour(value);
        else if (name == "Cut")
            layer.Radius = -ReadFour(value);
        else if (name == "Skew")
            layer.Skew = float(value.AsDouble());
        else if (name == "Soft")
            layer.Soft = float(value.AsDouble());
        else if (name == "Border")
            layer.Border = float(value.AsDouble());
        else if (name == "Stripes") {
            layer.Period = float(value.AsDouble());
            layer.Kind = QuadKind::Stripes;
        } else if (name == "Fill") { // one colour, or a gradient from top to bottom
            layer.Top = ReadColor(value.IsList() && value.Count() == 2 ? value[0] : value);
            layer.Bottom = value.IsList() ? ReadColor(value[1]) : layer.Top;
        } else if (name == "Edge")
            layer.Edge = ReadColor(value);
        else if (name == "Glow")
            layer.Glow = value.AsBool();
        else if (name == "Tint")
            layer.Tint = value.AsBool();
        else
            value.Fail("a box has no such field");
    }
    return layer;
}

// An icon layer: [colour, path, stroke?]. "!" before the colour: unaffected by the image's tint.
SpriteLayer ReadPath(const JsonValue& json) {
    if (json.AsList().Count() < 2) json.Fail("expected a colour and a path");
    std::string_view color = json[0].AsText();
    SpriteLayer layer;
    layer.Kind = QuadKind::Shape;
    layer.Tint = !color.starts_with('!');
    try {
        layer.Top = layer.Bottom = Color::Parse(layer.Tint ? color : color.substr(1));
        layer.Picture = std::make_shared<Shape>();
        layer.Picture->Lines = [outline = Outline::FromPath(json[1].AsText())] { return outline; };
    } catch (const common::DataError& error) {
        json.Fail(error.what());
    }
    layer.Picture->Range = 6;
    if (json.Count() > 2) layer.Picture->Stroke = float(json[2].AsDouble());
    return layer;
}

void ReadIcon(const JsonValue& json, Sprite& icon) {
    icon.Size = {64, 64};
    icon.IsIcon = true;
    for (const JsonValue& part : json.AsList()) {
        if (part.AsList().Count() == 2 && part[0].IsNumber())
            icon.Size = {part[0].AsDouble(), part[1].AsDouble()};
        else
            icon.Layers.push_back(ReadPath(part));
    }
}

void ReadLook(const JsonValue& root) {
    for (const JsonValue& group : root.AsObject())
        for (const JsonValue& each : group) {
            std::string_view kind = group.Name();
            if (kind == "Palette")
                Color::AddToPalette(each.Name(), ReadColor(each));
            else if (kind == "Fonts") {
                std::vector<std::string> files;
                for (const JsonValue& file : each.AsList()) files.emplace_back(file.AsText());
                Fonts::Add(each.Name(), files);
            } else if (kind == "Boxes") {
                Sprite& box = KnownSprites().Make(each.Name());
                for (const JsonValue& layer : each.AsList()) box.Layers.push_back(ReadBox(layer));
            } else if (kind == "Icons")
                ReadIcon(each, KnownSprites().Make(each.Name()));
            else
                group.Fail("unknown part of the look");
        }
}

const Sprite& Placeholder(std::string_view name) {
    common::SimLog::Error("No sprite named {0}", name);
    Sprite& sprite = KnownSprites().Make(name);
    SpriteLayer box;
    box.Top = box.Bottom = {255, 0, 255, 120};
    sprite.Layers.push_back(box);
    return sprite;
}

} // namespace

static bool s_isLoaded = false;
void ReloadLook() { s_isLoaded = false; }
void LoadLook() {
    if (std::exchange(s_isLoaded, true)) return;
    try {
        ReadLook(common::JsonDocument::Load(common::ContentFile("UI/Look")).Root());
    } catch (const std::exception& error) { // logged here, since some callers ignore the exception
        common::SimLog::Exception(error);
        throw;
    }
}

const Sprite* Sprites::Find(std::string_view name) {
    LoadLook();
    auto found = KnownSprites().All.find(name);
    return found == KnownSprites().All.end() ? nullptr : found->second.get();
}

const Sprite* (*Sprites::ReadFile)(std::string_view name) = nullptr;

const Sprite& Sprites::Get(std::string_view name) {
    const Sprite* found = Find(name.empty() ? "White" : name);
    if (!found && ReadFile && name.find('.') != name.npos) found = ReadFile(name);
    return found ? *found : Placeholder(name);
}

void Sprites::Add(std::string_view name, TexturePtr picture, vec4 uv) {
    LoadLook();
    Sprite& sprite = KnownSprites().Make(name);
    if (picture && uv == vec4(0, 0, 1, 1)) sprite.Size = {picture->Width(), picture->Height()};
    sprite.Texture = std::move(picture);
    sprite.Uv = uv;
}

} // namespace engine
