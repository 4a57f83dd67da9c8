import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, renderHook, waitFor } from "@testing-library/react";
import { afterAll, expect, it } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { useChannelScreen } = await import("./use-channel-screen");
afterAll(engine.stop);

it("shows a reader who is in the channel once the engine is back", async () => {
  engine.answer(() => ({ status: 503 }));
  const channel = { id: "ch_1", slug: "orders", name: "orders", type: "public", is_member: 0 };
  const { result } = renderHook(() => useChannelScreen({ channel, currentUser: { id: "me", name: "Jonas" } }));
  await waitFor(() => expect(result.current.history.failed).toBe(true));
  engine.answer(() => ({ json: { messages: [], members: [{ member_id: "u1", member_type: "user" }] } }));
  act(() => result.current.history.reload());
  await waitFor(() => expect(result.current.detail.members).toHaveLength(1));
});
