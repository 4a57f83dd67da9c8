/*
 * Drives a paged list through a fake loader and checks which answers are let into the list. Each
 * call of the loader is kept as a pending request that the test settles by its number, in
 * whichever order it likes, so late and overtaken answers can be played out. The hook is read
 * afresh after every step, because a result taken before an act is a snapshot of an older render.
 * Requests are numbered over the whole test, with first pages and further pages counted together.
 */
import { act, renderHook } from "@testing-library/react";
import { expect, it, onTestFinished, vi } from "vitest";
import { type ListPage, usePages } from "./use-pages";

type Row = { id: string };

/** A list whose pages the test gives one by one. */
function pagesOf(initial: string, delay?: number) {
  const requests: {
    asked: string;
    answer: (ids: string, next?: string) => Promise<void>;
    fail: () => Promise<void>;
  }[] = [];
  // The promise stays open until the test answers or fails it, and `asked` joins query and cursor:
  // "a/" is a first page, "a/p2" a further one.
  const load = (query: string, cursor: string | null) =>
    new Promise<ListPage<Row>>((resolve, reject) => {
      requests.push({
        asked: `${query}/${cursor ?? ""}`,
        // Each letter of `ids` becomes a row, so "12" gives the rows "1" and "2". Without `next`
        // the page is the last.
        answer: (ids, next) =>
          act(async () => resolve({ items: Array.from(ids, (id) => ({ id })), next: next ?? null })),
        fail: () => act(async () => reject(new Error(""))),
      });
    });
  const hook = renderHook(
    ({ query }) => usePages(query, { load, failure: "No list.", moreFailure: "No more.", delay }),
    {
      initialProps: { query: initial },
    },
  );
  const request = (index: number) => {
    const found = requests[index];
    if (!found) throw new Error(`No request ${index}`);
    return found;
  };
  const now = () => hook.result.current;
  return {
    ...hook,
    requests,
    request,
    now,
    ids: () =>
      now()
        .items.map(({ id }) => id)
        .join(""),
  };
}

it("adds a page only to the list that it follows on", async () => {
  const { now, ids, rerender, request, requests } = pagesOf("a");
  await request(0).answer("12", "p2");
  act(() => void now().loadMore());
  // The second call finds the first still running for the same first page and asks nothing, which
  // is why only two requests are counted below.
  act(() => void now().loadMore());
  // Row "2" is in both pages and is kept once: "12" and "23" give "123".
  await request(1).answer("23", "p3");
  expect([ids(), requests.length]).toEqual(["123", 2]);

  act(() => void now().loadMore());
  rerender({ query: "b" });
  expect([ids(), now().hasMore]).toEqual(["123", false]);
  // Request 3 is the first page of "b", request 2 the further page of "a" that was still open. The
  // late "4" belongs to an outdated first page and is dropped.
  await request(3).answer("7", "p2");
  await request(2).answer("4");
  expect([ids(), now().loadingMore, now().hasMore]).toEqual(["7", false, true]);
});

it("tells a missing first page from a missing further one, and reads on where a page is empty", async () => {
  const { now, ids, request } = pagesOf("a");
  await request(0).fail();
  expect(now()).toMatchObject({ error: "No list.", loading: false });
  act(() => void now().reload());
  expect(now()).toMatchObject({ error: null, loading: true });
  await request(1).answer("", "p2");
  // Nobody called loadMore here: an empty page with a cursor makes the hook ask for the next by
  // itself, until "1" arrives.
  await request(2).answer("", "p3");
  await request(3).answer("1", "p4");
  act(() => void now().loadMore());
  await request(4).fail();
  expect([ids(), now().error, now().moreError, now().hasMore]).toEqual(["1", null, "No more.", true]);
});

it("waits while somebody types, unless told to look at once", async () => {
  vi.useFakeTimers();
  const { now, rerender, requests } = pagesOf("a", 200);
  expect(now().loading).toBe(true);
  rerender({ query: "ab" });
  act(() => void vi.advanceTimersByTime(199));
  expect(requests).toHaveLength(0);
  act(() => void vi.advanceTimersByTime(1));
  rerender({ query: "abc" });
  // The settled query is still "ab", so reload settles "abc" at once. Its 200 ms timer runs out
  // during the 500 ms below and must not ask a second time.
  act(() => void now().reload());
  act(() => void vi.advanceTimersByTime(500));
  expect(requests.map(({ asked }) => asked)).toEqual(["ab/", "abc/"]);
  vi.useRealTimers();
});

it("shows what was added elsewhere when its user comes back, unless they have read on", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { now, ids, request, requests } = pagesOf("a");
  const comeBack = () => {
    window.dispatchEvent(new Event("focus"));
    return act(() => vi.advanceTimersByTimeAsync(1_000));
  };
  await request(0).answer("12", "p2");
  await comeBack();
  // Request 1 is under way by now, but a look after a focus is quiet and does not show as loading.
  expect(now().loading).toBe(false);
  await request(1).answer("012", "p2");
  expect(ids()).toBe("012");

  act(() => void now().loadMore());
  await request(2).answer("3", "p3");
  await comeBack();
  // The count stays at 3: once a further page was read, coming back no longer replaces the list.
  expect([ids(), requests.length]).toEqual(["0123", 3]);
});
