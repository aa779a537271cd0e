#pragma once
#include "engine/ui/input_field.h"

namespace client {

struct DuvInputText : engine::InputField {};

} // namespace client
