/*
 * Checks that a write is sent once per key while it runs, and that its callback is called only
 * after a success. The first test holds the answer back to look at the state in between; the
 * second lets one write fail and the next succeed.
 */
import { act, renderHook } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { useWrites } from "./use-writes";

it("creates once however often it is pressed, and leaves other rows free", async () => {
  const { result } = renderHook(useWrites);
  let finish = (_id: string) => {};
  // Sending hands its resolver to `finish`, so the write stays open until the test ends it.
  const send = vi.fn(() => new Promise<string>((resolve) => (finish = resolve)));
  const done = vi.fn();
  await act(async () => {
    void result.current.write("create", send, done);
    // Both presses fall into one act, before any render, so only the ref in the hook can stop the
    // second.
    void result.current.write("create", send, done);
  });
  expect(send).toHaveBeenCalledOnce();
  expect([result.current.running("create"), result.current.running("row 1")]).toEqual([true, false]);
  await act(async () => finish("id"));
  expect(done.mock.calls).toEqual([["id"]]);
  expect(result.current.running()).toBe(false);
});

it("changes nothing after a refusal, whose text stands until the next write", async () => {
  const { result } = renderHook(useWrites);
  const done = vi.fn();
  const refuse = () => Promise.reject(new Error("HTTP 500"));
  expect(await act(() => result.current.write("row", refuse, done))).toBe(false);
  expect([done.mock.calls.length, result.current.error]).toEqual([0, "HTTP 500"]);
  expect(await act(() => result.current.write("row", async () => "ok", done))).toBe(true);
  expect([done.mock.calls.length, result.current.error]).toEqual([1, null]);
});
