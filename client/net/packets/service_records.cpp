#include "client/net/packets/service_records.h"

namespace client {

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

} // namespace client
