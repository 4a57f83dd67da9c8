/*
 * Runs the follow hook against a fake engine; the hook is imported after the engine's address is
 * set.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, renderHook, waitFor } from "@testing-library/react";
import { afterAll, expect, it } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { useThreadFollow } = await import("./use-thread-follow");
afterAll(engine.stop);

it("learns that whoever replies follows the thread, so that they can stop", async () => {
  let following = false;
  // The getter reads `following` at the time of each request, so changing the variable changes the
  // next answer.
  engine.answer(({ method }) => (method === "GET" ? { json: { following } } : { json: {} }));
  const { result, rerender } = renderHook((ownReplies) => useThreadFollow("general", "root", true, ownReplies), {
    initialProps: 0,
  });
  await waitFor(() => expect(result.current.following).toBe(false));
  following = true;
  // One more own reply makes the hook ask again; nothing else would tell it.
  rerender(1);
  await waitFor(() => expect(result.current.following).toBe(true));
  await act(async () => result.current.toggle());
  expect(result.current.following).toBe(false);
});
