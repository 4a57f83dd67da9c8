import type { PushChannel } from "../../shared/bridge-channels";
import { desktop } from "../../shell";
import { sendToRenderer } from "../egress/egress";

/** The tray popover and the chat widgets show what the main window shows, so each window hears everything. */
export function pushToWindows(channel: PushChannel, payload: unknown): void {
  sendToRenderer(desktop().everyPage, channel, payload);
}
