export { ChannelView } from "./channel-view";
export { type PlaceLeft, placeLeftIn } from "./place-left";
export type { ChannelViewProps } from "./use-channel-screen";
