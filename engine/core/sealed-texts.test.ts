/*
 * Opens sealed texts with equal, different and altered inputs.
 */
import { expect, test } from "vitest";
import { SealedTexts } from "./sealed-texts";

test("a sealed text opens with the same secret only, and not once it was changed", () => {
  const sealed = new SealedTexts("one");
  const text = sealed.seal("k3y für Ötz");
  expect(sealed.seal("k3y für Ötz")).not.toBe(text);
  expect(new SealedTexts("one").open(text)).toBe("k3y für Ötz");
  expect(new SealedTexts("other").open(text)).toBeNull();
  // The last of 55 letters has unused bits, as 41 bytes don't fill it, so the one before changes.
  const last = text.at(-2) === "A" ? "B" : "A";
  expect(sealed.open(text.slice(0, -2) + last + text.at(-1))).toBeNull();
  expect(sealed.open("")).toBeNull();
});
