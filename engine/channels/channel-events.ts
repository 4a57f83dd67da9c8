import { AsyncLocalStorage } from "node:async_hooks";
import type { Store } from "../core/store";
import type { Author } from "./activity-log";
import type { Channel } from "./channels";

export type ChannelEventName =
  | "post_message"
  | "on_task_created"
  | "on_task_completed"
  | "on_task_failed"
  | "on_agent_respond"
  | "on_idle"
  | "on_record_change";

export interface ChannelEvent {
  name: ChannelEventName;
  /** What happened: a second report of the same event carries the same id. */
  id: string;
  /** In words, for whoever is set to work by it. */
  text: string;
  by: Author["type"];
  messageId?: string;
  /** The thread in which that message stands. */
  parentId?: string | null;
  /** What outside systems are told. */
  data: object;
}

type Listener = (channel: Channel, event: ChannelEvent) => void;

/** Marks all that follows from an automation, agents that it sets to work included, however much later. */
const automation = new AsyncLocalStorage<string>();

/** The run of the automation from which what happens now follows. */
export const automationUnderWay = (): string | undefined => automation.getStore();

export const asAutomation = <T>(runId: string, work: () => T): T => automation.run(runId, work);

/** The one place that hears what happens in channels. Whoever wants to act on it listens here. */
export class ChannelEvents {
  private readonly listeners: Listener[] = [];

  constructor(private readonly store: Store) {}

  /**
   * Called in the write that stores the event: what the listener owes to others because of it is then kept with it, and
   * a crash loses neither. Work begins after that write (`store.after`, `store.begin`).
   */
  listen(listener: Listener): void {
    this.listeners.push(listener);
  }

  tell(channel: Channel, event: ChannelEvent): void {
    for (const listener of this.listeners) this.store.along(() => listener(channel, event));
  }
}
