#pragma once
#include <string>
#include <vector>

#include "common/enum_names.h"
#include "common/record.h"
#include "lockstep/assets/asset.h"
#include "lockstep/frame/per_scene.h"
#include "lockstep/math/vector.h"

// What every table of the simulation shares. A table is an asset with lists of records; when it loads, it enters the
// index that its static look-ups read. Settings of a table are copied into its statics X1, or are read through X2() or
// GetX(). After loading everything is only read, from any thread and without locks. What the tables of a scene fill is
// PerScene; that of the others is the process's and named in TableStatics.
namespace lockstep {
class EntityTemplate;
class FrameCore;
} // namespace lockstep

namespace sim {

using namespace lockstep;

class Frame;

// Lists the fields that the table's file has.
#define TABLE(Type, ...)                                             \
    RECORD(Type, 0, __VA_ARGS__)                                     \
    std::string_view ClassName() const override { return TypeName; } \
    void Read(const common::JsonValue& json) override;

} // namespace sim
