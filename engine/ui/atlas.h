#pragma once
#include <cstdint>
#include <vector>

#include "engine/ui/shape.h"

// The texture atlas of all glyphs and icons in use. When it is full, shapes that haven't been used for a while are
// evicted; if that isn't enough, it grows.
namespace engine {

class Atlas {
  public:
    static constexpr int Width = 1024;
    static constexpr uint32_t Idle = 1200; // frames without use after which a shape may be evicted

    // To be called before each use of a shape in a frame. False: the shape is empty, or the atlas is full.
    bool Use(Shape& shape) {
        shape.LastUsed = m_frame;
        return shape.InAtlas || (!shape.IsEmpty && Add(shape));
    }
    void NextFrame() { ++m_frame; }

    int Height() const { return m_height; }
    const std::vector<uint8_t>& Texels() const { return m_texels; }
    size_t ShapeCount() const;
    struct Rows { // a range of texel rows; End is exclusive
        int First = 0, End = 0;
    };
    Rows TakeChanges(); // the rows changed since the last call, for upload to the GPU

  private:
    struct Item {
        int X, Width;
        Shape* Owner;
    };
    struct Shelf { // a horizontal strip for shapes of similar height, filled from left to right
        int Y, Height;
        std::vector<Item> Items;
        int FindGap(int width, size_t* place) const; // the x position of a free gap; -1: none
    };
    bool Add(Shape& shape);
    bool Place(Shape& shape, int width, int height);
    void DropIdle(uint32_t since); // evicts shapes last used before that frame

    std::vector<Shelf> m_shelves; // from top to bottom
    std::vector<uint8_t> m_texels;
    int m_height = 0;
    Rows m_changes;
    uint32_t m_frame = Idle;
    bool m_isFullLogged = false;
};

} // namespace engine
