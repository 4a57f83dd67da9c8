/*
 * Sends the same request over and over to a fake engine that notes the key of each, with answers
 * that fail or succeed.
 */
import { afterAll, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "./testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { requestJson } = await import("./request-json");

it("gives a try the key of the one before that has no answer yet, and equal things one after the other their own", async () => {
  const keys: unknown[] = [];
  let failure: EngineAnswer | "drop" | null = null;
  engine.answer(({ headers }) => {
    keys.push(headers["x-client-request-id"]);
    return failure ?? {};
  });
  const make = () => requestJson("/api/items", { method: "POST", json: { title: "Milk" }, makesOne: true });
  // Numbers each key by where it first came: [0, 0, 2] means that the second request had the first
  // one's key and the third its own.
  const taken = () => keys.splice(0).map((key, _, all) => all.indexOf(key));
  await make();
  await make();
  expect(taken()).toEqual([0, 1]);
  // On a slow connection somebody presses again.
  await Promise.all([make(), make()]);
  await make();
  expect(taken()).toEqual([0, 0, 2]);
  // The loop sets the outer variable that the engine answers by.
  for (failure of ["drop", { status: 504 }] as const) {
    await expect(make()).rejects.toThrow();
    failure = null;
    await make();
    await make();
    expect(taken()).toEqual([0, 0, 2]);
  }
});
