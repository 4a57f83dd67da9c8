/*
 * Calls the functions registered under an event name, one after another in the order they were
 * added, before `emit` returns.
 */
import type { Unsubscribe } from "./types";

type Listener<T> = (payload: T) => void;

/** Listeners by event name. `on` gives the function that removes exactly that listener. */
export class Emitter<Events extends object> {
  private readonly listeners: { [Name in keyof Events]?: Set<{ call: Listener<Events[Name]> }> } = {};

  on<Name extends keyof Events>(event: Name, listener: Listener<Events[Name]>): Unsubscribe {
    // A new object for each call, so a function added twice is called twice and each remover takes
    // away just its own entry.
    const entry = { call: listener };
    const entries = this.listeners[event] ?? new Set();
    this.listeners[event] = entries;
    entries.add(entry);
    return () => entries.delete(entry);
  }

  emit<Name extends keyof Events>(event: Name, payload: Events[Name]): void {
    // Goes through a copy: a listener added meanwhile waits for the next `emit`, and one removed
    // meanwhile is still called.
    for (const { call } of [...(this.listeners[event] ?? [])]) call(payload);
  }

  hasListeners(event: keyof Events): boolean {
    return (this.listeners[event]?.size ?? 0) > 0;
  }
}
