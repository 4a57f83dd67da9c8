export { ChannelView } from "./channel-view";
export type { ChannelViewProps } from "./use-channel-screen";
