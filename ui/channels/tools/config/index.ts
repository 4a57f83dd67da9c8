import { latePart } from "@core";

/** What steers the agents of a channel; its code comes when it is first opened. */
export const ChannelConfigEditor = latePart(async () => (await import("./channel-config-editor")).ChannelConfigEditor);
