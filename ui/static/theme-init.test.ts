/*
 * Runs the theme script as text against a chosen storage and system theme, and compares what it
 * leaves on the root element: its classes, then its UI mode.
 */
import { beforeEach, expect, it } from "vitest";
import script from "./public/theme-init.js?raw";

const root = document.documentElement;

function run({
  systemDark = false,
  storage = localStorage,
}: {
  systemDark?: boolean;
  storage?: Pick<Storage, "getItem">;
}) {
  const matchMedia = (query: string) => ({ matches: systemDark && query === "(prefers-color-scheme: dark)" });
  // The parameters shadow the globals of the same names inside the script, so the real ones need
  // no replacing.
  new Function("localStorage", "matchMedia", script)(storage, matchMedia);
  return [...root.classList, root.dataset.uiMode].join(" ");
}

// The root element outlives each test, so its classes and mode would carry over.
beforeEach(() => {
  root.className = "";
  delete root.dataset.uiMode;
});

it.each([
  [{}, false, "dark new"],
  [{ "theme-color": "ocean", "theme-mode": "light" }, true, "theme-ocean new"],
  [{ "theme-mode": "system" }, true, "dark new"],
  [{ "theme-mode": "system" }, false, "new"],
  [{ "theme-mode": "blue", "qor:ui-mode": "Classic" }, false, "dark new"],
  [{ "qor:ui-mode": "classic" }, false, "dark classic"],
])("paints %j with the system's dark flag %s", (stored, systemDark, painted) => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  expect(run({ systemDark })).toBe(painted);
});

it("is dark when the storage is blocked", () => {
  const getItem = () => {
    throw new Error("blocked");
  };
  // The mode is never set here and joins as an empty string, which leaves a trailing space to
  // trim.
  expect(run({ storage: { getItem } }).trim()).toBe("dark");
});
