#include "sim/commands/match_end.h"

#include "sim/match/frame_extensions.h"
#include "sim/model/avatar.h"

namespace sim {

void CommandMatchEnd::Check(Frame& frame) {
    if (!FrameExtensions::InMatching(frame)) return;
    const bool isEmpty = !(frame.All<Avatar>().begin() != frame.All<Avatar>().end());
    if (isEmpty && frame.Global()->TimeStamp < 0) return; // no player list has arrived yet
    auto hasSent = [&](PlayerSlot player) {
        const auto* command = CommandExtensions::GetSentCommand<CommandMatchEnd>(frame, player);
        return command && (command->TimeStamp == 0 || command->TimeStamp <= frame.Global()->TimeStamp);
    };
    if (frame.HasMainLink() ? hasSent(frame.Global()->MainLink.Player)
                            : std::ranges::any_of(CommandExtensions::GetPlayers(frame), hasSent))
        frame.GameMatchEnd();
}

int32_t CommandMatchEnd::GetBotLevel(Frame& frame, const std::vector<int32_t>* weights) {
    if (!weights) return 0;
    int32_t sum = 0;
    for (size_t i = 1; i < weights->size(); i += 2) sum += (*weights)[i];
    int32_t r = frame.RNGNext(0, sum), total = 0;
    for (size_t i = 1; i < weights->size(); i += 2)
        if ((total += (*weights)[i]) > r) return (*weights)[i - 1];
    return 0;
}

} // namespace sim
