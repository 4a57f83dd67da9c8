import type { QorBridge } from "@shared/bridge";

declare global {
  interface Window {
    qor?: QorBridge;
  }
  interface PageTransitionEvent {
    /** Where the program is quit: it goes on for this, some seconds at most. */
    waitUntil?(work: Promise<unknown>): void;
  }
}

/** The host's side of this page. A page opened outside the program has none, and an older host may lack a member. */
export const bridge = (): Partial<QorBridge> | undefined => window.qor;
