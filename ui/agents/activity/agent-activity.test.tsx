/*
 * Drives the activity store through its public functions and checks what lists, hooks and the
 * indicator line make of it. Time is faked, so a test moves the clock itself and the store's
 * interval runs only when time is passed. The stores live at module level and outlast a test,
 * which is why setup and teardown surround each one. Most tests send frames with `frame`, date
 * them with `at` and read the result with `turns`.
 */
import type { ChannelEvent } from "@shared/bridge";
import { act, fireEvent, render, renderHook, screen } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { clearUserAuth } from "../../core/session/user-auth";
import {
  getAgentWorkingState,
  ingestAgentChannelEvent,
  LiveTurnIndicator,
  listChannelAgentTurns,
  noteAgentInvoke,
  parkKey,
  setParkedApproval,
  setRuntimePresence,
  subscribeAgentActivity,
  syncParkedApprovals,
  useChannelAgentTurns,
  useParkedApprovals,
} from ".";

const START = Date.parse("2026-03-05T08:00:00Z");
/** The agent's clock is a minute behind. */
const BEHIND = 60_000;

let leave: () => void;

// The fake clock must come first, because subscribing starts the store's interval. Without a
// listener there is no interval, and silent turns would never be given up.
beforeEach(() => {
  vi.useFakeTimers({ now: START });
  leave = subscribeAgentActivity(() => undefined);
});
afterEach(() => {
  leave();
  clearUserAuth();
  vi.useRealTimers();
});

/**
 * The given fields are spread last, so a test can replace a default even with undefined, as for a
 * frame that names no thread.
 */
const frame = (type: string, fields: Partial<ChannelEvent> = {}) =>
  ingestAgentChannelEvent({ type, slug: "frost-alerts", agentSlug: "almanac", parentId: null, ...fields });
/**
 * A moment `ms` after START, written on the agent's clock. A frame that arrives at once teaches
 * the store an offset of 60,000, which turns it back into START + ms.
 */
const at = (ms: number, seq = 0) => ({ ts: START - BEHIND + ms, seq });
const turns = (slug = "frost-alerts") => listChannelAgentTurns(slug);
const pass = (seconds: number) => vi.advanceTimersByTime(seconds * 1000);

describe("a turn", () => {
  it("starts with the call, runs on the agent's clock and ends with its last frame", () => {
    noteAgentInvoke("frost-alerts", "almanac", null);
    expect(turns()).toMatchObject([{ starting: true, anchorAt: START }]);
    pass(2);
    // Arrives at START + 2000 dated START - 58,000, so the offset is 60,000. The start it names,
    // START - 59,500, therefore shows as START + 500 and replaces the moment of the call.
    frame("agent_status", { ...at(2000), startedAt: START - BEHIND + 500, step: 3, maxSteps: 5 });
    frame("agent_tool_call", { ...at(2000, 1), toolName: "read" });
    frame("agent_tool_call", { ...at(2000, 2), toolName: "read" });
    frame("agent_tool_result", at(2000, 3));
    frame("agent_tool_call", { ...at(2000, 4), toolName: "read" });
    expect(turns()).toMatchObject([
      { starting: false, anchorAt: START + 500, step: 3, maxSteps: 5, tool: "read", activity: "tool" },
    ]);
    // Three calls give two entries: the second "read" repeats the tool already running, while the
    // result in between clears it, so that the last one counts as new.
    expect(turns()[0]?.log).toHaveLength(2);
    frame("agent_complete", at(2000, 5));
    expect(turns()).toHaveLength(0);
  });

  // The second frame is of another type than the first, so "streaming" shows that it was accepted
  // and "tool" that it was dropped. An earlier time loses even with the higher `seq` of 9.
  it.each([
    ["the same frame again", [at(0, 3), at(0, 3)], "tool"],
    ["a later frame of the same moment", [at(0, 3), at(0, 4)], "streaming"],
    ["an earlier frame", [at(10), at(5, 9)], "tool"],
  ])("takes %s once", (_, [first, second], activity) => {
    frame("agent_tool_call", first);
    frame("agent_token", second);
    expect(turns()).toMatchObject([{ activity }]);
  });

  // When the end has a time, a frame must be dated after it: 10 is refused even with a higher
  // `seq`, 11 opens a turn. When the end has none, the frame's time plus the offset known at the
  // end is compared with the end's arrival: START + 5000 is later than START and passes.
  it.each([
    ["a late frame", at(10), at(10, 1), 0],
    ["a frame of the next turn", at(10), at(11), 1],
    ["a frame without a time", {}, {}, 0],
    ["a frame from before the end", {}, at(-5000), 0],
    ["a frame from after the end", {}, at(5000), 1],
  ])("that has ended is not brought back by %s", (_, end, late, count) => {
    frame("agent_token", at(0));
    frame("agent_complete", end);
    frame("agent_token", late);
    expect(turns()).toHaveLength(count);
  });

  it("is begun again by a call", () => {
    // An end without any turn still leaves a marker, which would refuse the undated token below if
    // the call did not come between them.
    frame("agent_complete", {});
    noteAgentInvoke("frost-alerts", "almanac");
    frame("agent_token", {});
    expect(turns()).toMatchObject([{ starting: false }]);
  });

  it("ends with all others of its channel when the frame names no thread", () => {
    frame("agent_token", {});
    frame("agent_token", { parentId: "m1" });
    frame("agent_token", { slug: "orders" });
    // The undefined parent replaces the helper's null, so both threads of "frost-alerts" end while
    // the same agent's turn in "orders" stays.
    frame("agent_complete", { parentId: undefined });
    expect([turns().length, turns("orders").length]).toEqual([0, 1]);
  });

  it("that falls silent is given up after three minutes, unless it waits for a person", () => {
    noteAgentInvoke("frost-alerts", "almanac");
    noteAgentInvoke("orders", "porter");
    setParkedApproval("orders", parkKey("apr_1"), true, "porter");
    // The store checks every 5 seconds. At 125 the silence has passed 120 seconds and the
    // connection counts as lost; at 175 it still does, which protects the turn; at 180 that state
    // ends and the turn is dropped.
    pass(125);
    expect(turns()).toMatchObject([{ connectionLost: true }]);
    pass(50);
    expect(turns()).toHaveLength(1);
    pass(10);
    expect(turns()).toHaveLength(0);
    pass(600);
    expect(turns("orders")).toHaveLength(1);
    // Taking the approval away does not end the turn by itself; the next check does, as the
    // silence is counted from the call.
    setParkedApproval("orders", parkKey("apr_1"), false);
    pass(5);
    expect(turns("orders")).toHaveLength(0);
  });
});

it("says where an agent works", () => {
  frame("agent_token", { slug: "orders" });
  expect(getAgentWorkingState("almanac", "frost-alerts")).toMatchObject({ working: false, source: "none" });
  expect(getAgentWorkingState("almanac", "orders")).toMatchObject({ working: true, source: "stream" });
  // The answer for "frost-alerts" was already cached as idle, so this also shows that a change of
  // presence empties that cache.
  setRuntimePresence("dm:almanac", { agentId: "almanac", startedAt: START, lastSignalAt: START });
  expect(getAgentWorkingState("almanac", "frost-alerts").source).toBe("runtime");
});

it("draws a list again only when its own channel changes", () => {
  const drawn = vi.fn();
  const { result } = renderHook(() => {
    drawn();
    return useChannelAgentTurns("frost-alerts").length + useParkedApprovals("frost-alerts").length;
  });
  // Listeners are called for these changes too, but the lists read for "frost-alerts" stay the
  // same objects, so React skips the draw.
  act(() => {
    frame("agent_token", { slug: "orders", agentSlug: "porter" });
    syncParkedApprovals("orders", [{ approvalId: "apr_1" }]);
  });
  expect(drawn).toHaveBeenCalledTimes(1);
  act(() => {
    frame("agent_token");
    setParkedApproval("frost-alerts", '"perm_1"', true);
    syncParkedApprovals("frost-alerts", [{ approvalId: "apr_2" }]);
    syncParkedApprovals("frost-alerts", []);
  });
  // One turn and one park: the last sync, with an empty list, must not take every park of the
  // channel away.
  expect(result.current).toBe(2);
});

// Each row's props override the defaults of a turn 65 seconds old with a signal just now. A step
// of 0 is left out together with its maximum, and waiting outranks a lost connection.
it.each([
  [{}, "almanac is working… 1m 5s · step 3/5 · thinking…"],
  [{ starting: true, startedAt: START - 5000, step: 0 }, "almanac is starting… 5s · thinking…"],
  [{ received: true, activity: "streaming" as const }, "almanac received 1m 5s · step 3/5 · streaming…"],
  [
    { tool: "read", lastSignalAt: START - 50_000 },
    "almanac is working… 1m 5s · step 3/5 · read · no signal for 50s… ⚠",
  ],
  [
    { connectionLost: true, lastSignalAt: START - 130_000 },
    "almanac is working… 1m 5s · step 3/5 · thinking… · connection lost — no signal for 130s… ⚠",
  ],
  [
    { waiting: true, connectionLost: true },
    "almanac is waiting for you… 1m 5s · step 3/5 · thinking… · waiting for your approval",
  ],
  [
    { waiting: true, awaits: "approver" as const },
    "almanac is waiting… 1m 5s · step 3/5 · thinking… · awaiting an authorized approver",
  ],
])("tells how a turn with %j stands", (props, line) => {
  const { container } = render(
    <LiveTurnIndicator
      name="almanac"
      startedAt={START - 65_000}
      lastSignalAt={START}
      step={3}
      maxSteps={5}
      {...props}
    />,
  );
  expect(container.textContent).toBe(line);
});

it("lists the last tools and stops the run", () => {
  const onStop = vi.fn();
  const log = Array.from({ length: 10 }, (_, index) => ({ tool: `tool_${index}`, at: START + index * 1000 }));
  render(<LiveTurnIndicator name="almanac" startedAt={START} lastSignalAt={START} log={log} onStop={onStop} />);
  fireEvent.click(screen.getByRole("button", { name: "10 tools" }));
  // The button counts all ten entries, while the open list shows only the last eight.
  expect(screen.getAllByRole("listitem").map(({ textContent }) => textContent)).toHaveLength(8);
  expect(screen.getByText("tool_9").nextSibling?.textContent).toBe("+9s");
  fireEvent.click(screen.getByRole("button", { name: "Stop" }));
  expect(onStop).toHaveBeenCalledOnce();
});
