#pragma once
#include "engine/ui/stack.h"

namespace client {

// The engine lays out anew in every frame, so these are never behind; asked to, they do it at once.
struct DUVContentSizeFitter : engine::ContentFit {
    void UpdateContentSize();
};
struct DuvHorizontalLayoutGroup : engine::Stack {
    void UpdateLayout();
};

} // namespace client
