import { messageOf } from "../../shared/message-of";
import { log } from "../egress/log";

/** The embedded tools' views. Each module says once how its view is torn down; a sign-out runs them all. */
const teardowns = new Map<string, () => void>();

export interface ViewTeardownOutcome {
  name: string;
  ok: boolean;
}

/** A name that is registered again keeps its place in the order. */
export function registerViewTeardown(name: string, teardown: () => void): void {
  if (typeof name !== "string" || !name || typeof teardown !== "function") return;
  teardowns.set(name, teardown);
}

export function destroyAllViews(): ViewTeardownOutcome[] {
  return [...teardowns].map(([name, teardown]) => {
    try {
      teardown();
      return { name, ok: true };
    } catch (error) {
      log.warn(`[view-registry] The ${name} view was not torn down:`, messageOf(error));
      return { name, ok: false };
    }
  });
}
