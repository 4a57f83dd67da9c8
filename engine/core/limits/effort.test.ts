/*
 * Drives `Effort` with a made-up clock and processor time, so that waiting and working can be told
 * apart exactly.
 */
import { expect, test, vi } from "vitest";
import { Effort } from "./effort";

test("only the engine's own work counts against a person, not what other programs make it wait", () => {
  const effort = new Effort();
  let [clock, processor] = [0, 0];
  vi.spyOn(performance, "now").mockImplementation(() => clock);
  vi.spyOn(process, "cpuUsage").mockImplementation(() => ({ user: processor * 1000, system: 0 }));
  const ask = (ms: number, worked: number) =>
    effort.count("bo", () => {
      clock += ms;
      processor += worked;
    });
  ask(60_000, 9000);
  expect(() => effort.refuseBusy("bo")).not.toThrow();
  // A quarter of the 12,000 ms that pass is forgiven: 9000 - 3000 + 12,000 = 18,000, which is 8000
  // too many and takes 32,000 ms to wait off.
  ask(12_000, 12_000);
  expect(() => effort.refuseBusy("bo")).toThrow("Try again in a moment.");
  expect(() => effort.refuseBusy("cy")).not.toThrow();
  clock += effort.waitOf("bo");
  expect(() => effort.refuseBusy("bo")).not.toThrow();
});
