/*
 * Checks what `useLoaded` shows when answers come late, fail or cross with a write. The helper
 * passes it a plain function, so no two hooks share an entry, and the tests settle the recorded
 * requests by index in whatever order they need.
 */
import { act, renderHook, waitFor } from "@testing-library/react";
import { expect, it } from "vitest";
import { loadWhatFailed } from "./cache";
import { useLoaded } from "./use-loaded";

interface Request {
  choice: string;
  answer: (value: string[]) => Promise<void>;
  fail: (text: string) => Promise<void>;
}

/** The hook over requests that the test answers one by one. */
function loadedBy(initial: string | null, owner?: (choice: string | null) => unknown) {
  const requests: Request[] = [];
  const load = (choice: string) =>
    new Promise<string[]>((resolve, reject) => {
      requests.push({
        choice,
        answer: (value) => act(async () => resolve(value)),
        fail: (text) => act(async () => reject(new Error(text))),
      });
    });
  // Without `owner` the options are undefined, and every change of the choice empties the value.
  const hook = renderHook(({ choice }) => useLoaded(choice, load, owner && { owner: owner(choice) }), {
    initialProps: { choice: initial },
  });
  const request = (index: number) => {
    const found = requests[index];
    if (!found) throw new Error(`No request ${index}`);
    return found;
  };
  return { ...hook, requests, request, now: () => hook.result.current };
}

it("drops the answer for A that comes after B was chosen", async () => {
  const { now, rerender, request } = loadedBy("a");
  await request(0).answer(["a1"]);
  rerender({ choice: "b" });
  expect(now()).toMatchObject({ value: undefined, loading: true });
  // Each change of the choice begins a new visit with an entry of its own, even for a choice made
  // before. Thus a, b, a, b sends requests 0 to 3, and only 3 belongs to what is chosen in the
  // end.
  rerender({ choice: "a" });
  rerender({ choice: "b" });
  await request(3).answer(["b1"]);
  await request(2).answer(["late a"]);
  await request(1).answer(["older b"]);
  expect(now()).toMatchObject({ value: ["b1"], loading: false, error: null });
});

it("keeps after a failure only what was loaded for the same choice", async () => {
  const { now, rerender, request } = loadedBy("agent?page=1", () => "agent");
  await request(0).answer(["row"]);
  act(() => void now().reload());
  await request(1).fail("HTTP 500");
  expect(now()).toMatchObject({ value: ["row"], error: "HTTP 500", loading: false });

  // The owner stays "agent", so the row of page 1 bridges the load of page 2, while the error of
  // the old choice goes at once.
  rerender({ choice: "agent?page=2" });
  expect(now()).toMatchObject({ value: ["row"], error: null, loading: true });
  // Now the load has ended without data for page 2, and the row of page 1 may no longer stand in
  // for it.
  await request(2).fail("HTTP 401");
  expect(now()).toMatchObject({ value: undefined, error: "HTTP 401" });
});

it("lets a failed poll say nothing and hide no answer", async () => {
  const { now, request } = loadedBy("a");
  act(() => void now().reload({ quiet: true }));
  // A failed `refresh` changes neither the entry nor what counts as answered, so the first load
  // goes on and its answer is still taken.
  await request(1).fail("HTTP 500");
  expect(now()).toMatchObject({ error: null, loading: true });
  await request(0).answer(["a1"]);
  expect(now()).toMatchObject({ value: ["a1"], loading: false });
});

it("loads by itself what had failed once the engine is back, and asks for nothing else", async () => {
  const [failed, loaded] = [loadedBy("a"), loadedBy("b")];
  await failed.request(0).fail("No answer");
  await loaded.request(0).answer(["b1"]);
  // Picks entries on screen whose status is error. The second hook's entry has its answer and is
  // left alone.
  act(loadWhatFailed);
  await failed.request(1).answer(["a1"]);
  expect(failed.now()).toMatchObject({ value: ["a1"], error: null });
  expect(loaded.requests).toHaveLength(1);
});

it("asks again when a write overtakes a load that may not know of it", async () => {
  const { now, request, requests } = loadedBy("a");
  await request(0).answer(["kept", "deleted"]);
  act(() => void now().reload({ quiet: true }));
  // The quiet reload was sent before this write and is unanswered, so the change marks it as
  // outdated and sends request 2. Otherwise the answer to request 1 would bring the deleted row
  // back.
  act(() => now().change((rows) => rows.filter((row) => row !== "deleted")));
  await request(1).answer(["kept", "deleted"]);
  expect(now().value).toEqual(["kept"]);
  await waitFor(() => expect(requests).toHaveLength(3));
  await request(2).answer(["kept", "new"]);
  expect(now().value).toEqual(["kept", "new"]);
});

it("loads nothing where nothing is chosen", () => {
  // For null the entry gets no load function at all, and `loading` stays false although there is
  // no data.
  const { now, requests } = loadedBy(null);
  expect([now().loading, requests.length]).toEqual([false, 0]);
});
