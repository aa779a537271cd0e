#include "engine/ui/fonts.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include <harfbuzz/hb-ft.h>

#include <charconv>
#include <filesystem>
#include <map>
#include <memory>
#include <unordered_map>
#include <utility>

#include "common/content.h"
#include "common/errors.h"
#include "common/log.h"
#include "common/text.h"
#include "engine/ui/utf8.h"

namespace engine {

namespace {

constexpr float Spread = 7;        // range of a glyph's distance field, in units of its outline (Fonts::Em per em)
constexpr float LineShare = 1.16f; // line height relative to the font size
constexpr float IconShare = 1.15f; // icon height within text, relative to the font size

struct Face {
    FT_Face Ft = nullptr;
    hb_font_t* Hb = nullptr;
    std::unordered_map<uint32_t, Shape> Glyphs; // by glyph index; node-based, so pointers to them stay valid

    Shape& Glyph(uint32_t glyph) {
        auto [place, isNew] = Glyphs.try_emplace(glyph);
        if (isNew) {
            place->second.Range = Spread;
            place->second.Inside = Inside::Winding;
            place->second.Lines = [this, glyph] { return LinesOf(glyph); };
        }
        return place->second;
    }
    Outline LinesOf(uint32_t glyph) const;
};
using Chain = std::vector<Face*>;

struct FontLibrary {
    FT_Library Ft = nullptr;
    hb_buffer_t* Buffer = hb_buffer_create();
    std::map<std::string, std::unique_ptr<Face>> Faces; // by file name
    std::map<std::string, Chain, std::less<>> Fonts;
    FontLibrary() { FT_Init_FreeType(&Ft); }
};
FontLibrary& KnownFonts() {
    static FontLibrary& library = *new FontLibrary; // never destroyed: the atlas keeps pointers to glyphs
    return library;
}

vec2 ToPoint(const FT_Vector* at) { return vec2(float(at->x), -float(at->y)) / 64.f; }

Outline Face::LinesOf(uint32_t glyph) const {
    Outline out;
    if (FT_Load_Glyph(Ft, glyph, FT_LOAD_NO_HINTING)) return out;
    FT_Outline_Funcs pen{};
    pen.move_to = [](const FT_Vector* to, void* lines) {
        static_cast<Outline*>(lines)->Begin(ToPoint(to));
        return 0;
    };
    pen.line_to = [](const FT_Vector* to, void* lines) {
        static_cast<Outline*>(lines)->LineTo(ToPoint(to));
        return 0;
    };
    pen.conic_to = [](const FT_Vector* by, const FT_Vector* to, void* lines) {
        static_cast<Outline*>(lines)->Curve(ToPoint(by), ToPoint(to), 4);
        return 0;
    };
    pen.cubic_to = [](const FT_Vector* a, const FT_Vector* b, const FT_Vector* to, void* lines) {
        static_cast<Outline*>(lines)->Curve(ToPoint(a), ToPoint(b), ToPoint(to), 6);
        return 0;
    };
    FT_Outline_Decompose(&Ft->glyph->outline, &pen, &out);
    return out;
}

std::string FindFile(const std::string& name) {
    for (const std::string& folder :
         {common::ContentFolder() + "/Fonts/", std::string("/usr/share/fonts/truetype/noto/")})
        if (std::filesystem::exists(folder + name)) return folder + name;
    return {};
}

Face* LoadFace(const std::string& name) {
    auto& face = KnownFonts().Faces[name];
    if (face) return face.get();
    std::string file = FindFile(name);
    auto fresh = std::make_unique<Face>();
    if (file.empty() || FT_New_Face(KnownFonts().Ft, file.c_str(), 0, &fresh->Ft)) {
        common::SimLog::Error("Font file not found: {0}", name);
        return nullptr;
    }
    FT_Set_Pixel_Sizes(fresh->Ft, 0, FT_UInt(Fonts::Em));
    fresh->Hb = hb_ft_font_create(fresh->Ft, nullptr);
    hb_ft_font_set_load_flags(fresh->Hb, FT_LOAD_NO_HINTING);
    face = std::move(fresh);
    return face.get();
}

const Chain& FindChain(std::string_view font) {
    LoadLook();
    auto& fonts = KnownFonts().Fonts;
    auto found = fonts.find(font);
    if (found != fonts.end()) return found->second;
    common::SimLog::Error("Unknown font {0}", font);
    return fonts[std::string(font)] = fonts.empty() ? Chain() : fonts.begin()->second;
}

bool IsNumber(std::string_view text) {
    int number = 0;
    auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), number);
    return problem == std::errc() && end == text.data() + text.size();
}

bool ReadColor(std::string_view text, Color* color) {
    try { // exceptions are slow, but layouts are cached
        *color = Color::Parse(text);
        return !text.empty();
    } catch (const common::DataError&) {
        return false;
    }
}

struct Layouter {
    const TextStyle& Style;
    const Chain& Faces;
    TextLayout& Out;
    std::string_view Text;

    float X = 0, Y = 0, Size = Style.Size;
    Color Ink{};
    std::vector<Color>& Inks; // colours to restore at end tags
    std::vector<float>& Sizes;
    uint32_t LineStart = 0;
    uint32_t BreakAt = 0; // index of the first glyph after the latest line break opportunity
    float BreakX = 0;     // x position of the break opportunity
    float BreakWidth = 0; // the line's width up to the break opportunity, without trailing space
    bool IsAfterIcon = false;

    float LineHeight() const { return Style.Size * LineShare * Style.LineSpacing; }

    void EndLine(uint32_t end, float width) {
        Out.Lines.push_back({end, width});
        Out.Size.x = std::max(Out.Size.x, width);
        Y -= LineHeight();
        LineStart = BreakAt = end;
    }

    void Place(Shape* letter, const Sprite* icon, float advance, vec2 offset, size_t byte) {
        if (Style.Wrap && Style.Width > 0 && X + advance > Style.Width + 0.5f && Out.Glyphs.size() > LineStart) {
            uint32_t end = uint32_t(Out.Glyphs.size());
            bool hasBreak = BreakAt > LineStart; // otherwise a word longer than the line breaks anywhere
            uint32_t from = hasBreak ? BreakAt : end;
            float fromX = hasBreak ? BreakX : X;
            EndLine(from, hasBreak ? BreakWidth : X);
            for (uint32_t i = from; i < end; ++i) Out.Glyphs[i].At += vec2(-fromX, -LineHeight());
            X -= fromX;
        }
        Out.Glyphs.push_back({letter, icon, vec2(X, Y) + offset, Size, advance, Ink, !Inks.empty(), uint32_t(byte)});
        X += advance;
    }

    void AllowBreak(float width) {
        BreakAt = uint32_t(Out.Glyphs.size());
        BreakX = X;
        BreakWidth = width;
    }

    void Run(size_t from, size_t to, Face& face) { // shapes a run of text in a single font face
        hb_buffer_t* buffer = KnownFonts().Buffer;
        hb_buffer_clear_contents(buffer);
        hb_buffer_add_utf8(buffer, Text.data(), int(Text.size()), unsigned(from), int(to - from));
        hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
        hb_buffer_guess_segment_properties(buffer);
        hb_shape(face.Hb, buffer, nullptr, 0);
        unsigned count;
        const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
        const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
        const float scale = Size / Fonts::Em / 64;
        for (unsigned i = 0; i < count; ++i) {
            size_t byte = infos[i].cluster;
            bool isSpace = Text[byte] == ' ', isIdeograph = uint8_t(Text[byte]) >= 0xe3;
            if (isIdeograph) AllowBreak(X);
            float before = X;
            Place(&face.Glyph(infos[i].codepoint), nullptr, float(places[i].x_advance) * scale,
                  vec2(places[i].x_offset, places[i].y_offset) * scale, byte);
            if (isSpace && !IsAfterIcon) AllowBreak(before); // no break between an icon and the text after it
            IsAfterIcon = false;
        }
    }

    void PlaceIcon(const Sprite& icon, size_t byte) {
        float height = Size * IconShare;
        float share = icon.Size.y > 0 ? icon.Size.x / icon.Size.y : 1;
        Place(nullptr, &icon, height * share, vec2(0, -Size * 0.2f), byte);
        IsAfterIcon = true;
    }

    // An icon tag such as "Skull" or "Skull color=#FFFFFF". A number is shown in the "Title" font.
    bool ReadIcon(std::string_view tag, size_t byte) {
        std::string_view name = tag.substr(0, tag.find(' '));
        const size_t colorAt = tag.find(" color=");
        Color ink; // by default, an icon keeps its own colours
        if (colorAt != tag.npos && !ReadColor(tag.substr(colorAt + 7), &ink)) return false;
        if (IsNumber(name)) {
            const Chain& titles = FindChain("Title");
            if (colorAt != tag.npos) Inks.push_back(std::exchange(Ink, ink));
            const size_t from = size_t(name.data() - Text.data());
            if (!titles.empty()) Run(from, from + name.size(), *titles[0]);
            if (colorAt != tag.npos) {
                Ink = Inks.back();
                Inks.pop_back();
            }
            return true;
        }
        const Sprite* icon = Sprites::Find(name);
        if (!icon) return false;
        std::swap(ink, Ink);
        PlaceIcon(*icon, byte);
        std::swap(ink, Ink);
        return true;
    }

    bool ApplyTag(std::string_view tag, size_t byte) { // false: not a tag
        if (tag.starts_with("color=")) {
            Color ink;
            if (!ReadColor(tag.substr(6), &ink)) return false;
            Inks.push_back(Ink);
            Ink = ink;
        } else if (tag == "/color") {
            if (Inks.empty()) return true;
            Ink = Inks.back();
            Inks.pop_back();
        } else if (tag.starts_with("size=")) {
            std::string_view text = tag.substr(5);
            bool isShare = text.ends_with('%');
            if (isShare) text.remove_suffix(1);
            float size = 0;
            if (common::ReadReal(text, &size) != text.size() || !(size > 0 && size < 1000)) return false;
            Sizes.push_back(Size);
            Size = isShare ? Style.Size * size / 100 : size;
        } else if (tag == "/size") {
            if (Sizes.empty()) return true;
            Size = Sizes.back();
            Sizes.pop_back();
        } else if (tag.starts_with("sprite="))
            return ReadIcon(tag.substr(7), byte);
        else
            return false;
        return true;
    }

    size_t TagEnd(size_t at) { // position after the tag; 0: no tag starts here
        if (!Style.Tags || Text[at] != '<') return 0;
        size_t close = Text.find('>', at);
        if (close == Text.npos || !ApplyTag(Text.substr(at + 1, close - at - 1), at)) return 0;
        return close + 1;
    }

    Face* FaceFor(uint32_t letter) const { // the first face that has the character
        for (Face* face : Faces)
            if (FT_Get_Char_Index(face->Ft, letter)) return face;
        return Faces[0];
    }

    void LayOutAll() {
        size_t at = 0;
        while (at < Text.size()) {
            if (Text[at] == '\n') {
                EndLine(uint32_t(Out.Glyphs.size()), X);
                X = 0;
                ++at;
                continue;
            }
            if (size_t end = TagEnd(at)) {
                at = end;
                continue;
            }
            size_t start = at;
            Face* face = FaceFor(NextCodePoint(Text, at));
            while (at < Text.size() && Text[at] != '\n' && !(Style.Tags && Text[at] == '<')) {
                size_t next = at;
                if (FaceFor(NextCodePoint(Text, next)) != face) break;
                at = next;
            }
            Run(start, at, *face);
        }
        EndLine(uint32_t(Out.Glyphs.size()), X);
    }

    // Shortens the line to the width and ends it with an ellipsis.
    void Cut(size_t number) {
        TextLine& line = Out.Lines[number];
        uint32_t start = number > 0 ? Out.Lines[number - 1].End : 0;
        Face& face = *FaceFor(0x2026);
        uint32_t dots = FT_Get_Char_Index(face.Ft, 0x2026);
        FT_Load_Glyph(face.Ft, dots, FT_LOAD_NO_HINTING);
        float advance = float(face.Ft->glyph->advance.x) / 64 / Fonts::Em * Style.Size;
        uint32_t end = line.End;
        auto endX = [&] { return end > start ? Out.Glyphs[end - 1].At.x + Out.Glyphs[end - 1].Advance : 0; };
        auto isSpace = [&] { return std::string_view(" ,.;:").find(Text[Out.Glyphs[end - 1].Byte]) != Text.npos; };
        while (end > start && ((Style.Width > 0 && endX() + advance > Style.Width) || isSpace())) --end;
        PlacedGlyph mark{};
        mark.Glyph = &face.Glyph(dots);
        mark.At = {endX(), -float(number) * LineHeight()};
        mark.Size = Style.Size;
        mark.Advance = advance;
        if (end > start) {
            mark.Ink = Out.Glyphs[end - 1].Ink;
            mark.IsColored = Out.Glyphs[end - 1].IsColored;
        }
        mark.Byte = end < Out.Glyphs.size() ? Out.Glyphs[end].Byte : uint32_t(Text.size());
        Out.Glyphs.resize(end);
        Out.Glyphs.push_back(mark);
        line = {end + 1, mark.At.x + advance};
        Out.Lines.resize(number + 1);
        Out.IsCut = true;
    }

    void CutToSize() {
        bool isTooLong = !Style.Wrap && Style.Width > 0 && Out.Lines[0].Width > Style.Width + 0.5f;
        if (Style.MaxLines > 0 && Out.Lines.size() > size_t(Style.MaxLines))
            Cut(size_t(Style.MaxLines) - 1);
        else if (isTooLong && Out.Lines.size() == 1)
            Cut(0);
        if (!Out.IsCut) return;
        Out.Size.x = 0;
        for (const TextLine& line : Out.Lines) Out.Size.x = std::max(Out.Size.x, line.Width);
    }
};

} // namespace

void Fonts::Add(std::string_view name, const std::vector<std::string>& files) {
    Chain chain;
    for (const std::string& file : files)
        if (Face* face = LoadFace(file)) chain.push_back(face);
    KnownFonts().Fonts[std::string(name)] = std::move(chain);
}

void Fonts::LayOut(std::string_view text, const TextStyle& style, TextLayout& out) {
    static std::vector<Color> inks;
    static std::vector<float> sizes;
    inks.clear();
    sizes.clear();
    out.Glyphs.clear();
    out.Lines.clear();
    out.Size = vec2(0);
    out.IsCut = false;
    const Chain& faces = FindChain(style.Font);
    Layouter layouter{.Style = style, .Faces = faces, .Out = out, .Text = text, .Inks = inks, .Sizes = sizes};
    out.LineHeight = layouter.LineHeight();
    if (faces.empty()) return;
    layouter.LayOutAll();
    layouter.CutToSize();
    out.Size.y = out.LineHeight * float(out.Lines.size());
}

} // namespace engine
