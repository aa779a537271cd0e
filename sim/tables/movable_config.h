#pragma once
#include "sim/tables/table.h"

// Movement values of avatars.
namespace sim {

struct MovableData {
    int32_t Id = 0;
    int32_t Mass = 0;
    FixedNum MoveSpeed;
    FixedNum RotateSpeed;
    RECORD(MovableData, 0, Id, Mass, MoveSpeed, RotateSpeed)

    bool IsNull() const { return Id == 0; }
};

class MovableConfig : public SimAsset {
  public:
    FixedNum Acceleration = FixedNum::Half();
    std::vector<MovableData> Movables;
    TABLE(MovableConfig, Acceleration, Movables)

    static inline FixedNum Acceleration1 = FixedNum::Half();

    static void InitConfig(FrameCore& f);
    static const MovableData& GetData(int32_t id); // all zero if not found
};

} // namespace sim
