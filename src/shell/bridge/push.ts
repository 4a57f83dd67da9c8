import { BRIDGE_SUBSCRIPTIONS } from "../../shared/bridge-channels";
import { codec } from "./bridge-script";
import type { ToPage } from "./page-bridge";

const NAVIGATION_CHANNELS = new Set<string>(
  Object.entries(BRIDGE_SUBSCRIPTIONS)
    .filter(([member]) => member.startsWith("onNavigate") || member === "onConnectApp")
    .map(([, channel]) => channel),
);

/** What one or more pages are told, encoded once, when the first of them takes it. */
export class Push {
  /** Whoever clicks a link or a notification wants to get there, however long the page takes to listen. */
  readonly waits: boolean;
  private text = "";

  constructor(
    readonly channel: string,
    readonly args: unknown[],
  ) {
    this.waits = NAVIGATION_CHANNELS.has(channel);
  }

  encoded(): string {
    const message: ToPage = [this.waits ? "held" : "push", this.channel, this.args];
    this.text ||= codec.encode(message);
    return this.text;
  }
}
