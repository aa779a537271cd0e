#pragma once
#include "engine/ui/text.h"

namespace engine {

// Arranges its children in a row, or in a column from top to bottom. If its own size is 0, it takes the size of its
// contents.
struct Stack : Graphic {
    bool vertical = false;
    float spacing = 0;
    vec4 padding{0}; // left, top, right, bottom
    Align align = Align::Left, across = Align::Center;
    bool stretch = false; // children fill the column's width or the row's height
    vec2 Preferred(float width) override;
    void Arrange() override;
};

// Arranges its children in rows of equally sized cells.
struct Grid : Graphic {
    vec2 cellSize{100}, spacing{0};
    vec4 padding{0};
    int columns = 0; // 0: as many as fit into the width
    Align align = Align::Left;
    vec2 Preferred(float width) override;
    void Arrange() override;

  private:
    int Columns(float width) const;
};

// Layout options of a child of a Stack.
struct LayoutItem : Graphic {
    bool ignore = false; // excluded from the layout
    float grow = 0;      // weight for its share of the remaining space
    vec2 least{0};       // minimum size
    vec2 Preferred(float) override { return least; }
};

// Resizes its rectangle to fit its contents, whatever size it has in the template.
struct ContentFit : Graphic {
    bool width = true, height = true;
    void Adapt() override;
};

} // namespace engine
