import type { QorBridge } from "@shared/bridge";
import { BRIDGE_SUBSCRIPTIONS, type SubscriptionMember } from "@shared/bridge-channels";

type Listener = (...args: unknown[]) => void;

/** Puts a bridge on the page that answers as the test says and whose pushes the test sends. */
export function installFakeHost(members: Partial<QorBridge> = {}) {
  const listeners = new Map<string, Set<Listener>>();
  const subscribe = (member: string) => (listener: Listener) => {
    const all = listeners.get(member) ?? new Set();
    listeners.set(member, all.add(listener));
    return () => void all.delete(listener);
  };
  const subscriptions = Object.keys(BRIDGE_SUBSCRIPTIONS).map((member) => [member, subscribe(member)] as const);
  const qor = { ...Object.fromEntries(subscriptions), ...members };
  Object.defineProperty(window, "qor", { value: qor, configurable: true, writable: true });
  return {
    push(member: SubscriptionMember, ...payload: unknown[]) {
      for (const listener of listeners.get(member) ?? []) listener(...payload);
    },
    listening: (member: SubscriptionMember) => listeners.get(member)?.size ?? 0,
  };
}

/** A token as the engine makes it, without a signature. */
export function tokenOf(claims: Record<string, unknown>): string {
  const bytes = new TextEncoder().encode(JSON.stringify(claims));
  const payload = btoa(String.fromCharCode(...bytes))
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .replaceAll("=", "");
  return `e30.${payload}.unsigned`;
}
