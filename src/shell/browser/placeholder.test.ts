import { expect, test } from "vitest";
import { placeholderUrl, windowName } from "./placeholder";

test("a window that waits for its page has a plain name, under which its place is kept", () => {
  const { pathname } = new URL(placeholderUrl({ kind: "box", backgroundColor: "#ffffff" }, "key"));
  expect(windowName("box")).toBe(`_${pathname}`);
  expect(pathname).not.toMatch(/[.<]/);
});
