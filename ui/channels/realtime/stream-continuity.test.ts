/*
 * Drives four small helpers directly, without a socket or a page, and checks how a channel
 * survives a broken line. One numbers the frames, one keeps commands until they are acknowledged,
 * one settles a reconnect, and one decides whether open questions are loaded again. They read a
 * fake clock that starts at 0, so a time set in a test is also the time elapsed.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createOfflineResyncDetector } from "./offline-resync";
import { createPendingCommandStore } from "./pending-commands";
import { createReconnectSettle } from "./reconnect-settle";
import { createStreamSeqTracker, type SequencedFrame } from "./stream-seq-tracker";

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

describe("the place in the stream", () => {
  const message = (streamSeq?: number): SequencedFrame => ({ type: "message", streamSeq });

  it.each<[string, SequencedFrame[], string, number | null]>([
    ["drops a repeat", [message(5), message(6), message(6)], "drop", 6],
    ["never drops a frame without a number", [message(5), message()], "", 5],
    [
      "asks for the history after a fresh start that missed frames",
      [message(7), { type: "connected", streamSeq: 10 }],
      "resync",
      10,
    ],
    ["but not for the first frame ever", [{ type: "connected", streamSeq: 10 }], "", 10],
    [
      "leaves the number to the replay after a resume",
      [message(7), { type: "connected", resumeSince: 7, streamSeq: 12 }, message(8)],
      "",
      8,
    ],
    [
      "follows the engine back when the cursor is gone",
      [message(9), { type: "cursor_expired", streamSeq: 3 }],
      "resync,replayDone",
      3,
    ],
    ["ends a replay", [message(9), { type: "replay_complete", streamSeq: 9 }], "replayDone", 9],
  ])("%s", (_, frames, verdict, max) => {
    // The earlier frames only build up state; the verdict checked is that of the last one. The
    // names of its true flags are joined in the order of the fields, hence "resync,replayDone".
    const tracker = createStreamSeqTracker();
    const last = frames.map((frame) => tracker.observe(frame)).at(-1) ?? {};
    const said = Object.entries(last).flatMap(([name, on]) => (on ? name : []));
    expect(said.join()).toBe(verdict);
    expect(tracker.max).toBe(max);
  });
});

describe("commands that wait for their acknowledgement", () => {
  it("keeps the latest fifty", () => {
    const store = createPendingCommandStore();
    // The loop adds 51 commands, so key-0 falls out and the oldest left is n = 1.
    for (let n = 0; n <= 50; n++) store.add(`key-${n}`, { type: "ask_user_response", n });
    expect(store.size()).toBe(50);
    expect(store.due()[0]).toMatchObject({ n: 1 });
    expect(store.settle("key-1")).toBe(true);
    expect(store.settle("key-1")).toBe(false);
  });

  it("gives up a stop after 15 seconds and others after 2 minutes", () => {
    const store = createPendingCommandStore();
    store.add("a", { type: "agent_stop" });
    store.add("b", { type: "ask_user_response" });
    vi.setSystemTime(16_000);
    expect(store.due()).toEqual([{ type: "ask_user_response" }]);
    vi.setSystemTime(121_000);
    expect(store.due()).toEqual([]);
  });
});

it("settles a reconnect once: by the end of the replay, else after 15 seconds with a new history", () => {
  const said: string[] = [];
  const settle = createReconnectSettle({
    setReconnecting: (on) => said.push(on ? "reconnecting" : "connected"),
    resendPending: () => said.push("resend"),
    requestResync: () => said.push("resync"),
  });
  // The second begin, at 10 s, starts the 15 seconds anew. Otherwise they would run out at 15 s,
  // before finish comes at 20 s, and a resync would be recorded.
  settle.begin();
  vi.advanceTimersByTime(10_000);
  settle.begin();
  vi.advanceTimersByTime(10_000);
  settle.finish();
  vi.advanceTimersByTime(20_000);
  expect(said.splice(0)).toEqual(["reconnecting", "reconnecting", "connected", "resend"]);
  settle.begin();
  vi.advanceTimersByTime(15_000);
  expect(said).toEqual(["reconnecting", "connected", "resend", "resync"]);
});

it.each([
  [59_999, 0, false],
  [60_000, 0, true],
  [0, 1, true],
])("after %i ms away, with %i history loads: open questions are loaded again: %s", (away, resyncs, due) => {
  const detector = createOfflineResyncDetector();
  // The absence is measured from here, at 0. Exactly 60,000 ms is already enough, and so is a
  // risen count of history loads after no time at all.
  detector.observe("connected", 0);
  detector.observe("reconnecting", 0);
  vi.setSystemTime(away);
  expect(detector.observe("connected", resyncs)).toBe(due);
});
