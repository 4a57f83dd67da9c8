/*
 * Sends one turn twice to a fake engine, first with no answer and then with one. The stalled send
 * must fail as a network error, and the second must carry the same request id.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { afterAll, expect, it, onTestFinished, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// The address has to be on the global before turn-fetch loads; a static import would run ahead of
// this line.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { BEGINS_WITHIN_MS, fetchTurn } = await import("./turn-fetch");
afterAll(engine.stop);

it("a turn whose answer never begins has met a dead line, and is the same turn when it is sent again", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  engine.answer(() => "hang");
  const body = JSON.stringify({ id: "c1", messages: [{ id: "m1", role: "user", parts: [] }] });
  const send = () => fetchTurn(`${engine.url}/api/chat/almanac`, { method: "POST", body });
  // The rejection is awaited from the start, so it already has a handler when the timers move on.
  const lost = expect(send()).rejects.toThrow(TypeError);
  await vi.waitFor(() => expect(engine.requests).toHaveLength(1));
  vi.advanceTimersByTime(BEGINS_WITHIN_MS);
  await lost;
  const keyOf = () => engine.requests[0]?.headers["x-client-request-id"];
  const key = keyOf();
  expect(key).toBeTruthy();
  engine.answer(() => ({ json: "here" }));
  expect((await send()).status).toBe(200);
  expect(keyOf()).toBe(key);
});
