import { messageOf } from "../../shared/message-of";
import { log } from "../egress/log";

/**
 * Whoever starts a service says there how it ends, so nothing that runs can be forgotten at quit or at sign-out. What
 * works for the user ends before the sockets that it reports through; windows, and what the system lent, come last.
 */
const ORDER = ["agents", "timers", "sockets", "streams", "viewers", "memory", "windows", "shortcuts"] as const;

export type ServiceKind = (typeof ORDER)[number];

interface Ending {
  kind: ServiceKind;
  end: () => void;
}

export function createLifetime(occasion: string) {
  const endings = new Map<string, Ending>();
  return {
    /** A service that starts again under its name keeps its place. `end` is called even when nothing runs any more. */
    register(kind: ServiceKind, name: string, end: () => void): void {
      endings.set(name, { kind, end });
    },
    /** Within a kind, the first that was started ends first. One that fails keeps none of the others running. */
    endAll(): void {
      const all = [...endings];
      for (const kind of ORDER) for (const [name, ending] of all) if (ending.kind === kind) attempt(name, ending.end);
    },
  };

  function attempt(name: string, end: () => void): void {
    try {
      end();
    } catch (error) {
      log.warn(`[qor-desktop] At ${occasion}, "${name}" did not end:`, messageOf(error));
    }
  }
}

/** Neither waits: a quit cannot, and after a sign-out nothing may act for the user who has left. */
export const { register: endsAtQuit, endAll: endAllAtQuit } = createLifetime("quit");
export const { register: endsAtSignOut, endAll: endAllAtSignOut } = createLifetime("sign-out");
