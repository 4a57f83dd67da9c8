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
  expect(versions.list("rules").map(({ id }) => id)).toEqual(["a", "b", "c", "d", "e"]);
  store.close();
});
