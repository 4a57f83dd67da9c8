export { ChannelView } from "./channel-view";
export { codeWorkspaceErrorText } from "./code-workspace-error-text";
export type { ChannelViewProps } from "./use-channel-screen";
