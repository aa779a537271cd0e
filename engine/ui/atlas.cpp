#include "engine/ui/atlas.h"

#include <algorithm>

#include "common/log.h"

namespace engine {

// Maximum texture height: room for about 20,000 glyphs, and supported by all phones.
static constexpr int MaxRows = 8192;

int Atlas::Shelf::FindGap(int width, size_t* place) const {
    int x = 0;
    for (*place = 0; *place < Items.size(); ++*place) {
        const Item& item = Items[*place];
        if (item.X - x >= width) return x;
        x = item.X + item.Width;
    }
    return Width - x >= width ? x : -1;
}

// Puts the shape on a shelf of about its height, an empty shelf, or a new one at the bottom.
bool Atlas::Place(Shape& shape, int width, int height) {
    const int rounded = (height + 7) / 8 * 8;
    auto put = [&](Shelf& shelf) {
        size_t place;
        int x = shelf.FindGap(width, &place);
        if (x < 0) return false;
        shelf.Items.insert(shelf.Items.begin() + long(place), {x, width, &shape});
        shape.X = uint16_t(x);
        shape.Y = uint16_t(shelf.Y);
        return true;
    };
    for (Shelf& shelf : m_shelves)
        if (shelf.Height >= height && shelf.Height <= height + height / 4 + 8 && put(shelf)) return true;
    for (size_t i = 0; i < m_shelves.size(); ++i) {
        if (!m_shelves[i].Items.empty() || m_shelves[i].Height < rounded) continue;
        Shelf rest{m_shelves[i].Y + rounded, m_shelves[i].Height - rounded, {}};
        m_shelves[i].Height = rounded;
        if (rest.Height > 0) m_shelves.insert(m_shelves.begin() + long(i) + 1, std::move(rest));
        return put(m_shelves[i]);
    }
    const int y = m_shelves.empty() ? 0 : m_shelves.back().Y + m_shelves.back().Height;
    return y + rounded <= m_height && put(m_shelves.emplace_back(Shelf{y, rounded, {}}));
}

void Atlas::DropIdle(uint32_t since) {
    for (Shelf& shelf : m_shelves)
        std::erase_if(shelf.Items, [since](const Item& item) {
            if (item.Owner->LastUsed >= since) return false;
            item.Owner->InAtlas = false;
            return true;
        });
    // Merges adjacent empty shelves, so that shapes of any height fit again.
    for (size_t i = m_shelves.size(); i-- > 1;) {
        if (!m_shelves[i].Items.empty() || !m_shelves[i - 1].Items.empty()) continue;
        m_shelves[i - 1].Height += m_shelves[i].Height;
        m_shelves.erase(m_shelves.begin() + long(i));
    }
    if (!m_shelves.empty() && m_shelves.back().Items.empty()) m_shelves.pop_back();
}

bool Atlas::Add(Shape& shape) {
    DistanceField picture = DistancesTo(shape.Lines(), shape.Range, shape.Stroke, shape.Inside);
    shape.IsEmpty = picture.Texels.empty() || picture.Width > Width;
    if (shape.IsEmpty) return false;
    // An empty texel between shapes, so that filtering doesn't blend neighbours.
    int width = picture.Width + 1, height = picture.Height + 1;
    if (!Place(shape, width, height)) {
        DropIdle(m_frame - Idle);
        while (!Place(shape, width, height)) {
            if (m_height >= MaxRows) {
                if (!m_isFullLogged) common::SimLog::Error("The interface's atlas is full");
                m_isFullLogged = true;
                return false;
            }
            m_height = std::max(512, m_height * 2);
            m_texels.resize(size_t(m_height) * Width);
        }
    }
    for (int y = 0; y < height; ++y) {
        uint8_t* row = &m_texels[size_t(shape.Y + y) * Width + shape.X];
        std::fill_n(row, width, uint8_t(0));
        if (y < picture.Height) std::copy_n(&picture.Texels[size_t(y) * size_t(picture.Width)], picture.Width, row);
    }
    shape.Low = picture.Low;
    shape.High = picture.Low + vec2(picture.Width, picture.Height);
    shape.InAtlas = true;
    if (m_changes.First == m_changes.End) m_changes = {shape.Y, shape.Y + height};
    m_changes = {std::min(m_changes.First, int(shape.Y)), std::max(m_changes.End, shape.Y + height)};
    return true;
}

size_t Atlas::ShapeCount() const {
    size_t count = 0;
    for (const Shelf& shelf : m_shelves) count += shelf.Items.size();
    return count;
}

Atlas::Rows Atlas::TakeChanges() {
    Rows changes = m_changes;
    m_changes = {};
    return changes;
}

} // namespace engine
