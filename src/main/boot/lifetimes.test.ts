/*
 * Registers endings of several kinds out of order and checks the order in which one call runs
 * them.
 */
import { expect, it, vi } from "vitest";
import { createLifetime } from "./lifetimes";

it("ends what was started in the order of its kinds, past one that fails", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const ended: string[] = [];
  const { register, endAll } = createLifetime("quit");
  register("windows", "tray", () => ended.push("tray"));
  register("sockets", "channels", () => {
    throw new Error("stuck");
  });
  register("windows", "popover", () => ended.push("popover"));
  register("agents", "launches", () => ended.push("launches"));
  // The second "tray" replaces the first ending but keeps its place, so it runs before "popover"
  // and the first one never does.
  register("windows", "tray", () => ended.push("a later tray"));
  endAll();
  expect(ended).toEqual(["launches", "a later tray", "popover"]);
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('"channels" did not end:'), "stuck");
  warn.mockRestore();
});
