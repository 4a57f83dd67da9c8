export { ChannelView } from "./channel-view";
export { threadLeftOpenIn } from "./threads-left-open";
export type { ChannelViewProps } from "./use-channel-screen";
