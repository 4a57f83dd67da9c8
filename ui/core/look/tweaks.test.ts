/*
 * Checks the tweaks first as plain functions, from stored text to a record and on to attributes
 * and CSS variables, then through the hook. There a choice has to reach the store, the document
 * and the functions that format messages. The hook's test makes its choices in order, as each
 * builds on the record left by the one before.
 */
import { act, renderHook } from "@testing-library/react";
import { describe, expect, it } from "vitest";
import { authorDisplayName, isTwelveHourClock } from "./message-display";
import { accentAttribute, parseNewLookTweaks, tweakCssVariables, withTweak } from "./tweaks";
import { useNewLookTweaks } from "./use-new-look-tweaks";

const KEY = "qor:newlook-tweaks";

describe("stored tweaks", () => {
  // Each row names only the keys that matter to it. A font counts only with both `fontChosen` and
  // version 2, and a missing `v` is read as 1. Unknown keys such as `later` are kept.
  it.each([
    ["nothing stored", null, { font: "lato", accent: "blue", fontScale: 100 }],
    ["damaged text", "{", { density: "comfy" }],
    ["a font that nobody chose", '{"font":"inter","v":2}', { font: "lato" }],
    ["a font of the first version", '{"font":"inter","fontChosen":true}', { font: "lato" }],
    ["a chosen font", '{"font":"inter","fontChosen":true,"v":2}', { font: "inter" }],
    ["an unsafe accent", '{"colorSafe":true,"accent":"violet","v":2}', { accent: "blue" }],
    ["a scale that is none", '{"fontScale":120,"clock":"12H"}', { fontScale: 100, clock: "24h" }],
    ["a foreign density", '{"density":"huge","later":1}', { density: "comfy", later: 1 }],
  ])("%s", (_, text, tweaks) => {
    expect(parseNewLookTweaks(text)).toMatchObject(tweaks);
  });

  it("takes the accent along into colour-safe, and leaves it there", () => {
    const rose = withTweak(parseNewLookTweaks(null), "accent", "rose");
    const safe = withTweak(rose, "colorSafe", true);
    // Rose becomes amber, and nothing remembers the rose when colour-safe is switched off.
    expect([safe.accent, withTweak(safe, "colorSafe", false).accent]).toEqual(["amber", "amber"]);
    expect([accentAttribute(safe), accentAttribute({ accent: "blue" })]).toEqual(["amber", undefined]);
  });

  it("scales the text by variables only where it is scaled", () => {
    const tweaks = parseNewLookTweaks(null);
    expect(tweakCssVariables(tweaks)).not.toHaveProperty("--fs-body");
    // 15 * 110 / 100 is 16.5, and 18 * 110 / 100 is 19.8.
    expect(tweakCssVariables({ ...tweaks, fontScale: 110 })).toMatchObject({
      "--fs-body": "16.5px",
      "--lh-ui": "19.8px",
    });
  });
});

it("stores a choice, acts on the document and keeps a font once chosen", () => {
  const { result } = renderHook(useNewLookTweaks);
  // Reads `result.current` at each call, so that each choice goes through the setter of the latest
  // render.
  const set: (typeof result.current)[1] = (key, value) => act(() => result.current[1](key, value));
  set("animations", false);
  expect(document.documentElement.dataset["tqMotion"]).toBe("off");
  // No font has been chosen yet, so the default must not be stored as if it had been.
  expect(JSON.parse(localStorage.getItem(KEY) ?? "")).not.toHaveProperty("font");
  set("font", "plex");
  set("clock", "12h");
  set("nameDisplay", "first");
  set("animations", true);
  expect(document.documentElement.dataset["tqMotion"]).toBeUndefined();
  expect(JSON.parse(localStorage.getItem(KEY) ?? "")).toMatchObject({ font: "plex", fontChosen: true, v: 2 });
  // These functions are given no tweaks and must find the choices themselves. "first" shortens
  // Ann's name, while `true` keeps the other whole.
  expect([
    isTwelveHourClock(),
    authorDisplayName("Ann Marie Lee", false),
    authorDisplayName("Build Bot", true),
  ]).toEqual([true, "Ann", "Build Bot"]);
});
