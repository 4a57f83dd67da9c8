/*
 * Plays the host side of a code session for tests, with vitest mocks for the calls and a set of
 * listeners for the events. Start, prompt and cancel succeed at once, while the answer to a
 * permission request stays pending until the test settles it through `take`.
 */
import type { CodeSessionEvent, QorBridge } from "@shared/bridge";
import { vi } from "vitest";

type Answer = { ok: true } | { ok: false; code: string };

/** A host with one session, whose news and answers the test sends. */
export function fakeSessionHost() {
  const listeners = new Set<(event: CodeSessionEvent) => void>();
  let seq = 0;
  // Settles the newest pending answer. Another call of codeSessionAnswer replaces it, so a test
  // should settle one answer before it causes the next.
  let take: (answer: Answer) => void = () => undefined;
  const later = () => new Promise<Answer>((resolve) => (take = resolve));
  const host = {
    codeSessionStart: vi.fn<QorBridge["codeSessionStart"]>(async () => ({
      ok: true,
      sessionId: "one",
      mode: "untrusted",
    })),
    codeSessionPrompt: vi.fn<QorBridge["codeSessionPrompt"]>(async () => ({ ok: true })),
    codeSessionAnswer: vi.fn<QorBridge["codeSessionAnswer"]>(later),
    codeSessionCancel: vi.fn<QorBridge["codeSessionCancel"]>(async () => ({ ok: true })),
    onCodeSessionEvent(listener: (event: CodeSessionEvent) => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
  const tell = (type: string, fields: Record<string, unknown> = {}) => {
    // Numbers start at 1. The given fields are spread last, so a test can override the session or
    // the number.
    const event = { sessionId: "one", seq: ++seq, type, ...fields };
    for (const listener of [...listeners]) listener(event);
  };
  return {
    host,
    tell,
    /** Asks for a command, as the host does. */
    ask: (requestId: string, command = "npm test") =>
      tell("permission-request", {
        requestId,
        kind: "bash",
        tool: "Bash",
        toolUseId: `call ${requestId}`,
        payload: { command, description: "", truncated: false, background: false },
        expiresAt: Date.now() + 299_000,
      }),
    /** Takes the answer that is on its way. */
    take: async (answer: Answer) => take(answer),
    listening: () => listeners.size,
  };
}
