/*
 * Checks on a real store in a temporary folder that `recordsOf` keeps the order in which records
 * were put, with a clock that runs backwards and with changes between the steps of a read.
 */
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { temporaryFolder } from "../test-client";
import { recordsOf } from "./records";
import { Store } from "./store";

afterEach(() => void vi.useRealTimers());

test("a new record comes last, also while the time of day is behind the one before", () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const store = new Store(join(temporaryFolder(), "records.db"));
  const versions = recordsOf<{ id: string }>(store, "version");
  const noon = Date.parse("2026-03-02T12:00:00Z");
  for (const [id, at] of [
    ["a", noon],
    ["b", noon - 60_000],
    ["c", noon - 60_000],
    ["d", noon - 30_000],
    ["e", noon + 60_000],
  ] as const) {
    vi.setSystemTime(at);
    versions.put("rules", { id });
    expect(versions.last("rules")).toEqual({ id });
  }
  // `b` to `d` come before noon by the clock, so each is placed one millisecond after its
  // predecessor: 12:00:00.001, .002 and .003. `e` keeps its own time.
  expect(versions.list("rules").map(({ id }) => id)).toEqual(["a", "b", "c", "d", "e"]);
  store.close();
});

test("a long list is read step by step, in its order, also when records go and change meanwhile", () => {
  const store = new Store(join(temporaryFolder(), "records.db"));
  const notes = recordsOf<{ id: string; text: string }>(store, "note");
  for (const id of ["c", "a", "b", "d"]) notes.put("mine", { id, text: "old" });
  notes.put("yours", { id: "e", text: "old" });
  const steps = notes.steps("mine");
  expect(steps.next().done).toBe(false);
  notes.remove("a");
  notes.put("mine", { id: "b", text: "new" });
  // The ids were fixed by the first step, so the removed `a` still takes one, while `b` is read
  // only now, with its new text.
  for (const step of [steps.next(), steps.next(), steps.next()]) expect(step.done).toBe(false);
  expect(steps.next().value?.map(({ id, text }) => `${id} ${text}`)).toEqual(["c old", "b new", "d old"]);
  store.close();
});
