import { beforeEach, expect, it, vi } from "vitest";
import type { ExecutionSummary } from "./run-status";

const at = (minute: number) => `2026-03-10T09:${String(minute).padStart(2, "0")}:00.000Z`;
const run = (id: string, status: string, minute: number): ExecutionSummary => ({
  id,
  status,
  agent_id: `agent of ${id}`,
  created_at: at(minute),
});
const ids = (runs: ExecutionSummary[]) => runs.map(({ id }) => id);

let store: typeof import("./unseen-runs");
let page: typeof import("@testing-library/react");
let badge: { current: { count: number; failed: boolean } };

/** As after a reload: what the device keeps stays. */
async function reload() {
  vi.resetModules();
  page = await import("@testing-library/react");
  store = await import("./unseen-runs");
  store.subscribeUnseenRuns(() => {
    throw new Error("another listener's fault");
  });
  badge = page.renderHook(store.useUnseenRuns).result;
}
const poll = (...runs: ExecutionSummary[]) => {
  const notices = { waiting: [] as string[], started: [] as string[] };
  page.act(() => {
    const { waiting, started } = store.updateUnseenRuns(runs);
    Object.assign(notices, { waiting: ids(waiting), started: ids(started) });
  });
  return notices;
};

beforeEach(reload);

it("takes what is there at first for seen", () => {
  expect(poll(run("a", "failed", 1), run("b", "waiting", 2))).toEqual({ waiting: [], started: [] });
  expect(localStorage.getItem("qor:runsSeenAt")).toBe(at(2));
  expect(badge.current.count).toBe(0);
});

it("counts the first run ever of an engine that had none", () => {
  poll();
  poll(run("a", "failed", 1));
  expect(badge.current).toEqual({ count: 1, failed: true });
});

it("counts runs that ended since the last look, and says how the newest ended", () => {
  poll(run("old", "completed", 1));
  poll(run("a", "failed", 3), run("b", "completed", 2), run("c", "timeout", 4), run("d", "running", 5));
  expect(badge.current).toEqual({ count: 3, failed: true });
  page.act(() => store.markRunsSeen(at(1)));
  expect(localStorage.getItem("qor:runsSeenAt")).toBe(at(1));
  expect(badge.current).toEqual({ count: 0, failed: false });
});

it("announces a wait once for each thing that is waited for, also over a reload", async () => {
  poll(run("old", "completed", 1));
  expect(poll(run("a", "waiting", 2)).waiting).toEqual(["a"]);
  expect(poll(run("a", "waiting", 2)).waiting).toEqual([]);
  expect(poll(run("a", "awaiting_input", 2)).waiting).toEqual(["a"]);
  await reload();
  expect(poll(run("a", "awaiting_input", 2)).waiting).toEqual([]);
});

it("announces the newest three of many starts, and none that were running before the page", async () => {
  poll(run("old", "completed", 1));
  const starts = [2, 3, 4, 5, 6].map((minute) => run(`r${minute}`, "running", minute));
  expect(poll(...starts).started).toEqual(["r6", "r5", "r4"]);
  await reload();
  expect(poll(...starts).started).toEqual([]);
});

it("leaves alone who looks at the window, and agents that were muted", () => {
  const candidates = { waiting: [run("a", "waiting", 1)], started: [run("b", "running", 2), run("a", "running", 1)] };
  const isMuted = (agentId: string) => agentId === "agent of b";
  expect(store.pickRunNotices(candidates, { focused: true, isMuted })).toEqual([]);
  expect(store.pickRunNotices(candidates, { focused: false, isMuted })).toEqual([run("a", "waiting", 1)]);
});
