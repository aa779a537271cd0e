#pragma once
#include <functional>
#include <string_view>
#include <tuple>
#include <vector>

#include "common/log.h"
#include "common/profiler.h"
#include "lockstep/frame/frame.h"

// Base classes of systems. FrameT is the game's frame class. A system must not hold simulation state: that belongs in
// the frame, or it wouldn't be rolled back.
namespace lockstep {

// A frame and the index of the thread that works on it, as passed to worker slices and helper functions. A frame
// converts to it, with the index of the calling thread.
template <class FrameT>
class FrameView {
  public:
    FrameView(FrameT& frame) : m_frame(&frame), ThreadIndex(lockstep::ThreadIndex()) {}
    FrameView(FrameT& frame, int threadIndex) : m_frame(&frame), ThreadIndex(threadIndex) {}
    FrameT* operator->() const { return m_frame; }
    FrameT& operator*() const { return *m_frame; }

  private:
    FrameT* m_frame;

  public:
    int ThreadIndex;
};

// Runs once per tick on the simulation thread.
template <class FrameT>
class MainThreadSystemOf : public SystemBase {
  public:
    using SystemBase::SystemBase;
    virtual void Update(FrameT& frame) = 0;
    void Run(FrameCore& frame) final { Update(static_cast<FrameT&>(frame)); }
};

// Only handles signals.
class SignalOnlySystem : public SystemBase {
  public:
    using SystemBase::SystemBase;
};

// A filter is a plain struct: the entity, then a pointer for each component. These templates find its component types.
namespace detail {
template <class F, class... C>
struct FilterOf {
    static constexpr int Count = sizeof...(C);
    static constexpr std::array<int, sizeof...(C)> Types{ComponentId<C>...};
    using Tables = std::tuple<C*...>;
    static Tables TablesOf(const FrameStore& store) { return {store.DataOf<C>(0)...}; }
    static F Make(const Tables& tables, EntityHandle e) { return F{e, std::get<C*>(tables) + e.Index...}; }
};
template <class F>
auto FilterTypes() {
    constexpr size_t count = (sizeof(F) - sizeof(EntityHandle)) / sizeof(void*);
    static_assert(count >= 1 && count <= 8);
#define LOCKSTEP_FILTER(n, names, types)                                 \
    if constexpr (count == n) {                                          \
        auto probe = [](F f) {                                           \
            auto [e, LOCKSTEP_UNPACK names] = f;                         \
            (void)e;                                                     \
            return std::tuple{LOCKSTEP_UNPACK names};                    \
        };                                                               \
        return std::type_identity<decltype(probe(std::declval<F>()))>{}; \
    }
#define LOCKSTEP_UNPACK(...) __VA_ARGS__
    LOCKSTEP_FILTER(1, (a), )
    LOCKSTEP_FILTER(2, (a, b), )
    LOCKSTEP_FILTER(3, (a, b, c), )
    LOCKSTEP_FILTER(4, (a, b, c, d), )
    LOCKSTEP_FILTER(5, (a, b, c, d, g), )
    LOCKSTEP_FILTER(6, (a, b, c, d, g, h), )
    LOCKSTEP_FILTER(7, (a, b, c, d, g, h, i), )
    LOCKSTEP_FILTER(8, (a, b, c, d, g, h, i, j), )
#undef LOCKSTEP_FILTER
#undef LOCKSTEP_UNPACK
}
template <class F, class Tuple>
struct FilterFrom;
template <class F, class... C>
struct FilterFrom<F, std::tuple<C*...>> : FilterOf<F, C...> {};
} // namespace detail
template <class F>
struct FilterTraits : detail::FilterFrom<F, typename decltype(detail::FilterTypes<F>())::type> {};

// Calls f(filter) for every entity that has all components of the filter, by entity index. f may create and destroy
// entities; those destroyed before their turn are skipped.
template <class F, class Fn>
void ForEach(FrameCore& frame, Fn&& f) {
    using Traits = FilterTraits<F>;
    FrameStore& store = frame.Store();
    const uint64_t* rows[Traits::Count];
    for (int i = 0; i < Traits::Count; ++i) {
        if (store.CountOf(Traits::Types[size_t(i)]) == 0) return;
        rows[i] = store.Row(Traits::Types[size_t(i)]);
    }
    const auto tables = Traits::TablesOf(store);
    for (int w = 0; w < store.HighWords(); ++w) {
        uint64_t done = 0;
        for (;;) {
            uint64_t bits = ~done;
            for (const uint64_t* row : rows) bits &= row[w];
            if (!bits) break;
            int bit = std::countr_zero(bits);
            done = bit == 63 ? ~uint64_t(0) : (uint64_t(2) << bit) - 1;
            f(Traits::Make(tables, store.HandleOf(w * 64 + bit)));
        }
    }
}

// Updates every entity of the filter on the simulation thread. An exception for one entity is logged, and the next is
// updated.
template <class FrameT, class F>
class MainThreadFilterSystemOf : public SystemBase {
  public:
    using Filter = F;
    using SystemBase::SystemBase;
    virtual void Update(FrameT& frame, F& filter) = 0;
    void Run(FrameCore& frame) final {
        ForEach<F>(frame, [&](F filter) {
            if (frame.IsCulled(filter.Entity)) return;
            try {
                Update(static_cast<FrameT&>(frame), filter);
            } catch (const std::exception& error) {
                LogFailure(frame, filter.Entity, error);
            }
        });
    }
};

// Updates the entities of the filter in parallel slices. An update may only write its own entity's components, and may
// not add, remove or create anything.
template <class FrameT, class F>
class SlicedFilterSystemOf : public SystemBase {
  public:
    using Filter = F;
    using SystemBase::SystemBase;
    virtual int SlicesCount() const { return 16; }
    virtual void Update(FrameView<FrameT> frame, F& filter) = 0;
    void Run(FrameCore& frame) final {
        std::vector<int32_t>& found = frame.Context().Scratch();
        found.clear();
        ForEach<F>(frame, [&](const F& filter) {
            if (!frame.IsCulled(filter.Entity)) found.push_back(filter.Entity.Index);
        });
        Job job{this, &frame, &found};
        frame.Context().Slices().ForRanges(int(found.size()), std::clamp(SlicesCount(), 1, 32), m_cost, &Job::Work,
                                           &job);
    }

  private:
    struct Job {
        SlicedFilterSystemOf* System;
        FrameCore* Frame;
        const std::vector<int32_t>* Entities;

        static void Work(void* context, int first, int last) {
            Job& job = *static_cast<Job*>(context);
            FrameStore& store = job.Frame->Store();
            const auto tables = FilterTraits<F>::TablesOf(store);
            for (int i = first; i < last; ++i) {
                F filter = FilterTraits<F>::Make(tables, store.HandleOf((*job.Entities)[size_t(i)]));
                try {
                    job.System->Update(FrameView<FrameT>(static_cast<FrameT&>(*job.Frame)), filter);
                } catch (const std::exception& error) {
                    job.System->LogFailure(*job.Frame, filter.Entity, error);
                }
            }
        }
    };
    WorkCost m_cost;
};

} // namespace lockstep
