export * from "./pin";
export * from "./pinned-cards";
export { PinnedCardsBar, type PinnedCardsBarProps } from "./pinned-cards-bar";
export { PinnedMessageBody } from "./pinned-message-body";
export * from "./use-pin-actions";
