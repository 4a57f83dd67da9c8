/*
 * Drives shared queries, mostly through `useLoaded`, with a loader whose promises the tests settle
 * one by one. `asked` holds the requests in the order they were sent, and `aborted` counts their
 * aborts. Both outlive a test, as the cache does, so each test begins with a sign-out and fresh
 * counts. The last test brings a loader of its own.
 */
import { act, renderHook, waitFor } from "@testing-library/react";
import { beforeEach, expect, it } from "vitest";
import { clearUserAuth } from "../session";
import { changeShared, fetchShared, invalidate, readShared, sharedQuery } from "./shared-query";
import { useLoaded } from "./use-loaded";

/** A server whose answers the test gives one by one. */
const asked: { answer: (value: string) => Promise<void>; fail: () => Promise<void> }[] = [];
const ask = (_: string, signal: AbortSignal) =>
  new Promise<string>((resolve, reject) => {
    // The requests of one entry share a signal, so those already answered count here too when it
    // aborts.
    signal.addEventListener("abort", () => aborted++);
    asked.push({
      answer: (value) => act(async () => resolve(value)),
      fail: () => act(async () => reject(new Error("HTTP 500"))),
    });
  });
let aborted = 0;
const request = (index: number) => {
  const found = asked[index];
  if (!found) throw new Error(`No request ${index}`);
  return found;
};

const ROWS = sharedQuery("rows", ask);
const KEPT = sharedQuery("kept rows", ask, { freshMs: 60_000 });
const screenOf = (query = ROWS) => renderHook(() => useLoaded("all", query)).result;

beforeEach(() => {
  // Comes before the counts are reset, since it may abort what the last test left on its way.
  clearUserAuth();
  asked.length = 0;
  aborted = 0;
});

it("asks once for two screens, and shows a change made in one in the other", async () => {
  const [one, two] = [screenOf(), screenOf()];
  await request(0).answer("old");
  expect([one.current.value, two.current.value, asked.length]).toEqual(["old", "old", 1]);

  act(() => one.current.change((value) => `${value}, mended`));
  expect(two.current.value).toBe("old, mended");

  act(() => invalidate(ROWS));
  // `renew` asks for a shown entry through `refresh`, which writes the answer into the entry
  // without a fetch of the cache: the old value stays and nothing shows as loading.
  expect(one.current).toMatchObject({ value: "old, mended", loading: false });
  await request(1).answer("new");
  expect([one.current.value, two.current.value, asked.length]).toEqual(["new", "new", 2]);
});

it("shows a later screen what is known, and asks again for both", async () => {
  const one = screenOf();
  await request(0).answer("old");
  // With `freshMs` at 0 the known answer is stale at once, so this screen shows it and sends
  // request 1 quietly.
  const two = screenOf();
  expect(two.current).toMatchObject({ value: "old", loading: false });
  await request(1).fail();
  expect([one.current.error, two.current.error]).toEqual([null, null]);
  screenOf();
  await request(2).answer("new");
  expect([one.current.value, two.current.value]).toEqual(["new", "new"]);
});

it("keeps no answer that nobody shows, unless it may be kept", async () => {
  const { unmount } = renderHook(() => useLoaded("all", ROWS));
  await request(0).answer("old");
  unmount();
  // The cache removes an entry without screens by a timer, not within `unmount`, hence the wait.
  await waitFor(() => expect(readShared(ROWS, "all")).toBeUndefined());

  const fetched = fetchShared(KEPT, "all");
  await request(1).answer("kept");
  expect([await fetched, await fetchShared(KEPT, "all"), asked.length]).toEqual(["kept", "kept", 2]);
  expect(screenOf(KEPT).current.value).toBe("kept");
  // The screen opened above still shows the entry, so request 2 goes out at once. With nobody
  // showing it, `renew` would remove the entry instead.
  invalidate(KEPT);
  await request(2).answer("new");
  expect(await fetchShared(KEPT, "all")).toBe("new");
});

it("shows whoever comes back what was known, also when nothing can be asked", async () => {
  const lasting = sharedQuery("lasting rows", ask, { freshMs: 0, keepMs: Number.POSITIVE_INFINITY });
  const { unmount } = renderHook(() => useLoaded("all", lasting));
  await request(0).answer("old");
  unmount();
  // Gives a removal timer the time to run, had `keepMs` not ruled it out.
  await new Promise((resolve) => setTimeout(resolve, 5));
  const again = screenOf(lasting);
  expect(again.current).toMatchObject({ value: "old", loading: false });
  await request(1).fail();
  expect(again.current).toMatchObject({ value: "old", error: null });
});

it("does not let a read from before a change have the last word", async () => {
  const screen = screenOf();
  const fetched = fetchShared(ROWS, "all");
  // The fetch has joined the screen's request 0. `renew` puts request 1 in its place, and whoever
  // waited for the first gets the answer of the second.
  invalidate(ROWS);
  await request(0).answer("before");
  expect(screen.current).toMatchObject({ value: undefined, loading: true });
  await request(1).answer("after");
  expect([screen.current.value, await fetched]).toEqual(["after", "after"]);

  act(() => void screen.current.reload({ quiet: true }));
  // The cache numbers this entry's requests from 1, so the quiet reload is its third while two
  // count as answered. As 3 > 2, the change marks all three as answered and sends a fourth. The
  // late "after" of the third is then dropped.
  act(() => changeShared(ROWS, "all", () => "changed"));
  await request(2).answer("after");
  expect(screen.current.value).toBe("changed");
});

it("leaves the next user nothing, not even a late answer", async () => {
  const shown = screenOf();
  const own = renderHook(() => useLoaded("all", ask)).result;
  await request(0).answer("secret");
  await request(1).answer("secret");
  act(() => void shown.current.reload({ quiet: true }));
  act(() => void own.current.reload());
  const fetched = fetchShared(KEPT, "all");

  act(() => clearUserAuth());
  expect([shown.current.value, own.current.value, readShared(KEPT, "all")]).toEqual([undefined, undefined, undefined]);
  // Three were still on their way: both reloads and the fetch.
  expect(aborted).toBeGreaterThanOrEqual(3);
  // Attached before the late answers are given, so that the rejection never stands unhandled.
  const refused = expect(fetched).rejects.toThrow();
  // `splice` also empties the list, so the next user's request is number 0 again.
  for (const { answer } of asked.splice(0)) await answer("late secret");
  await refused;
  expect([shown.current.value, own.current.value, readShared(KEPT, "all")]).toEqual([undefined, undefined, undefined]);

  const next = fetchShared(KEPT, "all");
  await request(0).answer("mine");
  expect(await next).toBe("mine");
});

it("asks for few of the many things that one screen names at a time, and for all of them in the end", async () => {
  let running = 0;
  let most = 0;
  const CARDS = sharedQuery("cards", async (id: number) => {
    most = Math.max(most, ++running);
    await new Promise((end) => setTimeout(end));
    running--;
    // A failed task must pass its slot on as well, or those waiting behind it would never all run.
    // Of 50 cards, 49 arrive.
    if (id === 3) throw new Error("gone");
    return id;
  });
  const cards = await Promise.allSettled(Array.from({ length: 50 }, (_, id) => fetchShared(CARDS, id)));
  expect([most, cards.filter(({ status }) => status === "fulfilled").length]).toEqual([4, 49]);
});
