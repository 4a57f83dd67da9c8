/*
 * Checks that `sendElsewhere` waits for the engine's answer even though the host has accepted the
 * message, and discards a refused one.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";

const sendMessage = vi.fn(async (..._: unknown[]) => ({ ok: true, queued: false }));
const discardMessage = vi.fn(async () => ({ ok: true as const }));
const host = installFakeHost({ sendMessage, discardMessage });
const { sendElsewhere } = await import("./send-elsewhere");
beforeEach(() => void vi.clearAllMocks());

it.each([
  { applied: true, outcome: "sent" },
  { applied: false, outcome: "Error: This task room is closed and read-only." },
])("says what became of a message in another channel: $outcome", async ({ applied, outcome }) => {
  // Turns a rejection into its text, so that both outcomes compare as strings.
  const sending = sendElsewhere("room", "Look at this").catch(String);
  await vi.waitFor(() => expect(sendMessage).toHaveBeenCalled());
  // The fifth argument is the key made inside `sendElsewhere`; an acknowledgement without it would
  // be ignored.
  const clientRequestId = String(sendMessage.mock.lastCall?.[4]);
  host.push("onChannelEvent", { type: "command_ack", slug: "room", clientRequestId, applied });
  // This error names no request, so it counts only because the refusal came before it.
  if (!applied)
    host.push("onChannelEvent", { type: "error", slug: "room", error: "This task room is closed and read-only." });
  expect(await sending).toBe(outcome);
  // The host must not go on with what is refused.
  expect(discardMessage).toHaveBeenCalledTimes(applied ? 0 : 1);
});
