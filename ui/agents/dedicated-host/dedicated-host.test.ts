/*
 * Covers the failure parser, the progress text and the reply poller through the folder's index.
 * The parsers run on tables of inputs; the poller runs on real timers with short intervals and
 * faked fetches.
 */
import { waitFor } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import {
  createReplyPoller,
  dedicatedHostProgressText,
  parseDedicatedHostFailure,
  parseDedicatedHostPart,
  replyHasArrived,
} from ".";

/**
 * Wraps the JSON in other text, so each case also checks that the object is found inside it.
 */
const failure = (fields: object) => `HTTP 503: ${JSON.stringify(fields)} (end)`;

it.each([
  [
    { error: "dedicated_host_offline", reason: "draft" },
    { title: "Not active yet", tone: "info" },
  ],
  [
    { code: "dedicated_host_offline", reason: "went_offline" },
    { title: "Host is offline", startHost: true, retry: true },
  ],
  [
    { code: "dedicated_host_no_reply", reason: "?" },
    { kind: "waiting", pollForReply: true },
  ],
  [{ code: "dedicated_host_failed", message: "[x]" }, { message: "The host could not complete this message." }],
  [{ code: "dedicated_host_failed", message: "x".repeat(700) }, { message: `${"x".repeat(599)}…` }],
])("reads what the owner's machine says: %j", (fields, view) =>
  expect(parseDedicatedHostFailure(failure(fields))).toMatchObject(view),
);

it("takes nothing else for it", () => {
  // One such text alone would parse; two joined do not, as the cut then spans both objects.
  const one = failure({ code: "dedicated_host_failed" });
  for (const other of [one + one, "{}", "dedicated_host_failed", failure({ code: "toString" }), null])
    expect(parseDedicatedHostFailure(other)).toBeNull();
});

it.each([
  [
    { type: "data-dedicated-host", data: { state: "running", elapsedMs: 90_000_000 } },
    "Running on the owner's machine… (86402s)",
  ],
  [{ kind: "queued", elapsedMs: -5 }, "Waiting for the owner's machine to pick this up… (2s)"],
])("tells how far a turn is there", (part, text) => {
  const progress = parseDedicatedHostPart(part);
  // The 90,000,000 ms are capped at 86,400,000, and the 2000 ms since receipt make 86402 seconds.
  // The -5 counts as 0, which leaves 2.
  expect(progress && dedicatedHostProgressText(progress, 2000)).toBe(text);
});

it("waits for a reply, but not for one that came while the user went on", async () => {
  const asked = [{ role: "user", content: "?" }];
  const answered = [...asked, { role: "assistant", content: "!" }, { role: "tool", content: "" }];
  // The tool row after the answer is skipped, and a blank answer does not count as a reply.
  expect([asked, answered, [{ role: "assistant", content: " " }]].map(replyHasArrived)).toEqual([false, true, false]);

  const onArrived = vi.fn();
  // The first check sees only the question, so the reply can be reported only by a later one.
  const fetchRows = vi.fn().mockResolvedValueOnce(asked).mockResolvedValue(answered);
  createReplyPoller({ fetchRows, onArrived, intervalMs: 5 });
  await waitFor(() => expect(onArrived.mock.calls).toEqual([[answered]]));

  // The window was away, and then without a connection, for longer than anybody waits.
  fetchRows.mockResolvedValueOnce(null);
  // With maxMs at 0 every check is a last one. The null answer must not end the polling, so the
  // next check still finds the reply.
  createReplyPoller({ fetchRows, onArrived, intervalMs: 5, maxMs: 0 });
  await waitFor(() => expect(onArrived).toHaveBeenCalledTimes(2));

  // Holds the fetch open until the test answers it, so that the poller can be stopped in between.
  let answer: (rows: unknown[]) => void = () => undefined;
  const late = vi.fn(() => new Promise<unknown[]>((resolve) => (answer = resolve)));
  const stop = createReplyPoller({ fetchRows: late, onArrived, intervalMs: 5 });
  await waitFor(() => expect(late).toHaveBeenCalled());
  stop();
  answer(answered);
  await new Promise((resolve) => setTimeout(resolve, 20));
  // The late answer is dropped: there was one fetch, and onArrived still has just its two earlier
  // calls.
  expect([late.mock.calls.length, onArrived.mock.calls.length]).toEqual([1, 2]);
});
