#pragma once
#include <string>
#include <vector>

#include "common/enum_names.h"
#include "common/record.h"
#include "lockstep/assets/asset.h"
#include "lockstep/frame/per_scene.h"
#include "lockstep/math/vector.h"

// Base include of the simulation's tables. A table is an asset with lists of rows. Loading it builds the index that its
// static lookup functions use. Settings of a table are copied into static members (X1), or read through functions (X2()
// or GetX()). After loading, tables are read-only, so every thread can use them without locks. Values of scene tables
// are PerScene; those of all other tables belong to the process and are listed in TableStatics. Integer times and
// intervals are in ticks, unless noted otherwise.
namespace lockstep {
class EntityTemplate;
class FrameCore;
} // namespace lockstep

namespace sim {

using namespace lockstep;

class Frame;

// Lists the fields of the table's file.
#define TABLE(Type, ...)                                             \
    RECORD(Type, 0, __VA_ARGS__)                                     \
    std::string_view ClassName() const override { return TypeName; } \
    void Read(const common::JsonValue& json) override;

} // namespace sim
