#include "wire/service_records.h"

namespace wire {

ChatContent ChatMessage::Parsed() const {
    try {
        common::JsonDocument document = common::JsonDocument::Parse(Content, "chat");
        if (document.Root().IsObject()) {
            ChatContent content;
            common::ReadJson(document.Root(), content);
            return content;
        }
    } catch (const common::DataError&) { // plain text
    }
    return {ChatContentType::Unknown, Content};
}

} // namespace wire
