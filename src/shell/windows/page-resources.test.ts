/*
 * Checks the name a picture is saved under: its own if that is a picture file's, otherwise the
 * last part of its address.
 */
import { expect, it } from "vitest";
import { proposedName } from "./page-resources";

it.each([
  ["frost map.png", "frost map.png"],
  ["100%.png", "100%.png"],
  ["A map of last night's frost. Blue is cold", "att_7b6b.png"],
  ["../../.profile.png", "att_7b6b.png"],
  ["Seen at frost.io", "att_7b6b.png"],
  ["setup.sh", "att_7b6b.png"],
  ["", "att_7b6b.png"],
])("proposes for a picture that calls itself %j the name %j", (known, name) => {
  // `att_7b6b` has no dot, so `image/png` adds `.png`.
  expect(proposedName("http://engine.example/api/channels/attachment/att_7b6b", "image/png", known)).toBe(name);
});
