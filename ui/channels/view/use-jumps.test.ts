/*
 * Runs useJumps against a fake engine for messages that the list doesn't hold. findMessage finds
 * nothing here, so the end of a jump depends on loadAround and on the engine's answer. The tests
 * call jump and then play the part of the list, which reports the id as unresolved.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, renderHook, waitFor } from "@testing-library/react";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// The address must be in place before use-jumps and its imports are loaded. A static import would
// run ahead of this line, hence the dynamic one below.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { useJumps } = await import("./use-jumps");
afterAll(engine.stop);

/**
 * The parent_id is what sends a jump to "reply" into the thread of "old".
 */
const stored: Record<string, object> = {
  old: { id: "old", content: "Old" },
  reply: { id: "reply", content: "Reply", parent_id: "old" },
};

it.each([
  { id: "old", surrounded: true, ends: "in the list" },
  { id: "reply", surrounded: false, ends: "in the thread of old" },
  { id: "gone", surrounded: false, ends: "unresolved" },
  // Such an engine gives the newest messages, whatever is asked for.
  { id: "old", surrounded: false, ends: "unresolved" },
])("a jump to $id, which the list doesn't hold, ends $ends", async ({ id, surrounded, ends }) => {
  // The last part of the path is taken as the message's id; one that isn't stored, such as "gone",
  // gets a 404.
  engine.answer(({ path }) => {
    const message = stored[path.split("/").at(-1) ?? ""];
    return message ? { json: { message } } : { status: 404 };
  });
  const told = vi.fn();
  const { result } = renderHook(() =>
    useJumps({
      slug: "general",
      historyFailed: false,
      findMessage: () => undefined,
      loadAround: async () => surrounded,
      showList: () => undefined,
      openThread: (root, reply) => told(`in the thread of ${root.id}`, reply),
      onUnresolved: () => told("unresolved"),
    }),
  );
  act(() => result.current.jump(id));
  act(() => void result.current.onJumpUnresolved(id));
  // jump makes the request with nonce 1, and the loaded surroundings repeat it with nonce 2. In
  // the other cases the end is read from what was told last.
  if (surrounded) await waitFor(() => expect(result.current.jumpRequest).toEqual({ id, nonce: 2 }));
  else await waitFor(() => expect(told.mock.lastCall?.[0]).toBe(ends));
});

it("goes to a message whose link was opened without a connection as soon as the history is there", () => {
  const onUnresolved = vi.fn();
  const { result, rerender } = renderHook(
    (historyFailed: boolean) =>
      useJumps({
        slug: "general",
        historyFailed,
        findMessage: () => undefined,
        loadAround: async () => false,
        showList: () => undefined,
        openThread: () => undefined,
        onUnresolved,
      }),
    { initialProps: false },
  );
  act(() => result.current.jump("old"));
  rerender(true);
  // With a failed history this report only notes that the jump waits; the engine isn't asked.
  act(() => void result.current.onJumpUnresolved("old"));
  rerender(false);
  // The history's return raises the nonce from 1 to 2, so the same id is asked for again.
  expect(result.current.jumpRequest).toEqual({ id: "old", nonce: 2 });
  expect(onUnresolved).not.toHaveBeenCalled();
});
