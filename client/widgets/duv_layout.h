#pragma once
#include "engine/ui/stack.h"

namespace client {

// The engine updates the layout every frame anyway; these functions do it immediately.
struct DUVContentSizeFitter : engine::ContentFit {
    void UpdateContentSize();
};
struct DuvHorizontalLayoutGroup : engine::Stack {
    void UpdateLayout();
};

} // namespace client
