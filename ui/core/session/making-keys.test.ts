import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "./testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { requestJson } = await import("./request-json");

it("gives a try after a lost answer the key of the first, and two equal things that are made on purpose their own", async () => {
  const keys: unknown[] = [];
  let isLost = false;
  engine.answer(({ headers }) => {
    keys.push(headers["x-client-request-id"]);
    return isLost ? "drop" : {};
  });
  const make = () => requestJson("/api/items", { method: "POST", json: { title: "Milk" }, makesOne: true });
  await Promise.all([make(), make()]);
  isLost = true;
  await expect(make()).rejects.toThrow("Network error");
  isLost = false;
  await make();
  await make();
  expect(keys[3]).toBe(keys[2]);
  expect([keys.length, new Set(keys).size]).toEqual([5, 4]);
});
