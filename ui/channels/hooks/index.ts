export { channelHooksPath, setChannelHookEnabled } from "./channel-hooks";
