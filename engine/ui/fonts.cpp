#include "engine/ui/fonts.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include <harfbuzz/hb-ft.h>

#include <map>
#include <memory>

#include "common/errors.h"

namespace engine {
static constexpr int Em = 48, Spread = 7;

struct Fonts::Face {
    FT_Face Ft = nullptr;
    hb_font_t* Hb = nullptr;
    std::unordered_map<uint32_t, Glyph> Glyphs;
};
struct Fonts::Font {
    std::vector<Face*> Chain;
    float Slant = 0, Ascent = 0, Height = 0;
};
struct Fonts::Data {
    FT_Library Library;
    hb_buffer_t* Buffer = hb_buffer_create();
    std::map<std::string, std::unique_ptr<Face>> Faces;
    std::map<std::string, Font> Fonts;
};

Fonts::Fonts(Painter& painter) : m_painter(painter), m_data(new Data) {
    FT_Init_FreeType(&m_data->Library);
}
Fonts::~Fonts() { delete m_data; }

void Fonts::Add(const std::string& name, const std::vector<std::string>& files, float slant) {
    Font& font = m_data->Fonts[name];
    font.Slant = slant;
    for (auto& file : files) {
        auto& face = m_data->Faces[file];
        if (!face) {
            face = std::make_unique<Face>();
            if (FT_New_Face(m_data->Library, file.c_str(), 0, &face->Ft)) throw common::DataError("no font " + file);
            FT_Set_Pixel_Sizes(face->Ft, 0, Em);
            face->Hb = hb_ft_font_create(face->Ft, nullptr);
            hb_ft_font_set_load_flags(face->Hb, FT_LOAD_NO_HINTING);
        }
        font.Chain.push_back(face.get());
    }
    auto& m = font.Chain[0]->Ft->size->metrics;
    font.Ascent = m.ascender / 64.f / Em, font.Height = 1.16f;
}
float Fonts::Slant(const std::string& name) const { return m_data->Fonts.at(name).Slant; }
size_t Fonts::GlyphCount() const {
    size_t n = 0;
    for (auto& [_, face] : m_data->Faces) n += face->Glyphs.size();
    return n;
}

static uint32_t Next(std::string_view text, size_t& i) {
    auto c = uint8_t(text[i++]);
    int more = c < 0x80 ? 0 : c < 0xe0 ? 1 : c < 0xf0 ? 2 : 3;
    uint32_t code = more == 0 ? c : c & (0x3f >> more);
    while (more-- && i < text.size()) code = code << 6 | (uint8_t(text[i++]) & 0x3f);
    return code;
}

static VectorPath Lines(const FT_Outline& letter) {
    VectorPath out;
    auto at = [](const FT_Vector* v) { return vec2(float(v->x), -float(v->y)) / 64.f; };
    static auto place = at;
    FT_Outline_Funcs f{};
    f.move_to = [](const FT_Vector* a, void* o) { static_cast<VectorPath*>(o)->Begin(place(a)); return 0; };
    f.line_to = [](const FT_Vector* a, void* o) { static_cast<VectorPath*>(o)->Lines.back().push_back(place(a)); return 0; };
    f.conic_to = [](const FT_Vector* a, const FT_Vector* b, void* o) { static_cast<VectorPath*>(o)->Curve(place(a), place(b), 4); return 0; };
    f.cubic_to = [](const FT_Vector* a, const FT_Vector* b, const FT_Vector* c, void* o) {
        static_cast<VectorPath*>(o)->Curve(place(a), place(b), place(c), 6);
        return 0;
    };
    FT_Outline_Decompose(const_cast<FT_Outline*>(&letter), &f, &out);
    return out;
}

TextLayout Fonts::Lay(std::string_view text, const TextStyle& style) {
    auto found = m_data->Fonts.find(style.Font);
    if (found == m_data->Fonts.end()) throw common::DataError("no font named " + style.Font);
    Font& font = found->second;
    TextLayout out;
    float x = 0, y = 0, size = style.Size;
    Color ink;
    std::vector<Color> inks;
    std::vector<float> sizes;
    size_t lineStart = 0, wordStart = 0;
    float wordX = 0, wordEnd = 0; // where the last word starts, and where the line would end without it
    auto endLine = [&](size_t last, float width) {
        out.Lines.push_back({last, width});
        out.Size.x = std::max(out.Size.x, width);
        y -= style.Size * font.Height;
        lineStart = last;
    };
    auto place = [&](const Glyph* shape, const Sprite* icon, float advance, vec2 offset) {
        if (style.Width > 0 && x + advance > style.Width + 0.5f && wordStart > lineStart) {
            endLine(wordStart, wordEnd);
            for (size_t k = wordStart; k < out.Glyphs.size(); ++k) out.Glyphs[k].At += vec2(-wordX, -style.Size * font.Height);
            x -= wordX;
            wordX = 0;
        }
        out.Glyphs.push_back({shape, icon, vec2(x, y) + offset, size, ink, !inks.empty()});
        x += advance;
    };
    auto run = [&](std::string_view part, Face& face) {
        hb_buffer_t* buffer = m_data->Buffer;
        hb_buffer_clear_contents(buffer);
        hb_buffer_add_utf8(buffer, part.data(), int(part.size()), 0, int(part.size()));
        hb_buffer_guess_segment_properties(buffer);
        hb_shape(face.Hb, buffer, nullptr, 0);
        unsigned count;
        auto* infos = hb_buffer_get_glyph_infos(buffer, &count);
        auto* places = hb_buffer_get_glyph_positions(buffer, &count);
        for (unsigned i = 0; i < count; ++i) {
            auto [at, fresh] = face.Glyphs.try_emplace(infos[i].codepoint);
            Glyph& g = at->second;
            if (fresh && !FT_Load_Glyph(face.Ft, infos[i].codepoint, FT_LOAD_NO_HINTING)) {
                g = m_painter.AddShape(Lines(face.Ft->glyph->outline), Spread, 0, true);
                std::swap(g.Min.y, g.Max.y); // the atlas's rows go down, a letter's y goes up
                g.Min *= vec2(1, -1) / float(Em), g.Max *= vec2(1, -1) / float(Em), g.Range /= Em;
            }
            float scale = size / Em / 64;
            float advance = places[i].x_advance * scale;
            bool space = part[infos[i].cluster] == ' ';
            if (space) wordEnd = x;
            place(&g, nullptr, advance, vec2(places[i].x_offset, places[i].y_offset) * scale);
            if (space || uint8_t(part[infos[i].cluster]) >= 0xe3) {
                if (!space) wordEnd = x;
                wordStart = out.Glyphs.size(), wordX = x;
            }
        }
    };
    size_t i = 0;
    while (i < text.size()) {
        if (text[i] == '\n') {
            endLine(out.Glyphs.size(), x);
            x = 0, ++i, wordStart = lineStart, wordX = 0;
            continue;
        }
        size_t close = text[i] == '<' ? text.find('>', i) : text.npos;
        if (close != text.npos) {
            auto tag = text.substr(i + 1, close - i - 1);
            i = close + 1;
            if (tag.starts_with("color=")) inks.push_back(ink), ink = Color::Parse(tag.substr(6));
            else if (tag == "/color" && !inks.empty()) ink = inks.back(), inks.pop_back();
            else if (tag.starts_with("size=")) {
                sizes.push_back(size);
                float v = std::stof(std::string(tag.substr(5)));
                size = tag.back() == '%' ? style.Size * v / 100 : v;
            } else if (tag == "/size" && !sizes.empty()) size = sizes.back(), sizes.pop_back();
            else if (tag.starts_with("sprite=")) {
                size_t gap = tag.find(" color=");
                auto* icon = m_painter.FindSprite(tag.substr(7, gap == tag.npos ? gap : gap - 7));
                Color before = ink;
                ink = gap == tag.npos ? Color{} : Color::Parse(tag.substr(gap + 7)); // icons keep their colours otherwise
                place(nullptr, icon, size * 1.15f * icon->Size.x / icon->Size.y, vec2(0, -size * 0.2f));
                ink = before;
            }
            continue;
        }
        // A run of one face: the first in the chain that knows the letter.
        size_t start = i;
        Face* face = nullptr;
        while (i < text.size() && text[i] != '<' && text[i] != '\n') {
            size_t before = i;
            uint32_t code = Next(text, i);
            Face* one = font.Chain[0];
            for (Face* f : font.Chain)
                if (FT_Get_Char_Index(f->Ft, code)) { one = f; break; }
            if (face && one != face) { i = before; break; }
            face = one;
        }
        if (i == start) ++i; // a lone '<'
        run(text.substr(start, i - start), *(face ? face : font.Chain[0]));
    }
    endLine(out.Glyphs.size(), x);
    out.LineHeight = style.Size * font.Height;
    out.Size.y = out.LineHeight * out.Lines.size();
    return out;
}
} // namespace engine
