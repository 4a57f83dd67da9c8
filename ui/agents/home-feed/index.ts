export { HomeConversationFeed, type HomeConversationFeedProps } from "./home-conversation-feed";
