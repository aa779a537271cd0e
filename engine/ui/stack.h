#pragma once
#include "engine/ui/text.h"

namespace engine {

// Places its children in a row, or in a column from top to bottom. With a rectangle of size 0 it is as large as they
// are.
struct Stack : Graphic {
    bool vertical = false;
    float spacing = 0;
    vec4 padding{0}; // left, top, right, bottom
    Align align = Align::Left, across = Align::Center;
    bool stretch = false; // the children are as wide as the column, or as high as the row
    vec2 Preferred(float width) override;
    void Arrange() override;
};

// Places its children in rows of cells of one size, as many in a row as fit.
struct Grid : Graphic {
    vec2 cellSize{100}, spacing{0};
    vec4 padding{0};
    int columns = 0; // 0: as many as fit
    Align align = Align::Left;
    vec2 Preferred(float width) override;
    void Arrange() override;

  private:
    int Columns(float width) const;
};

// A child's own wishes.
struct LayoutItem : Graphic {
    bool ignore = false; // the row or column leaves it alone
    float grow = 0;      // its share of the room that is left over
    vec2 least{0};       // its smallest size
    vec2 Preferred(float) override { return least; }
};

// Makes a rectangle as large as its contents, also where it has a size of its own.
struct ContentFit : Graphic {
    bool width = true, height = true;
    void Adapt() override;
};

} // namespace engine
