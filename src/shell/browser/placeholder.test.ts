/*
 * Checks that the address a window opens on and the name its place is kept under agree, since both
 * are derived separately from kind and profile. The tests share one temporary profile and really
 * write to it; the page's script runs in a bare context instead of a browser.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { runInNewContext } from "node:vm";
import { afterAll, expect, test } from "vitest";
import { placeholderKey, placeholderUrl, windowNames } from "./placeholder";
import { writePreferences } from "./preferences";

/**
 * The dot and the spaces are there to be escaped: the main window's address contains this path.
 * The inner folder does not exist until the code makes it.
 */
const profile = join(mkdtempSync(join(tmpdir(), "shell.names-")), "of a browser");
afterAll(() => rmSync(join(profile, ".."), { recursive: true, force: true }));

test.each(["main", "box"])(
  "a %s window that waits for its page has a plain name, under which its place is kept",
  (kind) => {
    const url = placeholderUrl({ kind, backgroundColor: "#ffffff" }, "key", profile);
    const { pathname } = new URL(url);
    expect(windowNames(kind, profile)[0]).toBe(`_${pathname}`);
    expect(pathname).not.toMatch(/[.<]/);
    expect(placeholderKey(url)).toBe("key");
  },
);

test("a window that may keep nothing has its colour all the same", () => {
  const url = new URL(placeholderUrl({ kind: "box", backgroundColor: "#fedcba" }, "key", profile));
  const window = {
    document: { bgColor: "" },
    location: url,
    // The script sets the colour before it touches storage, so this error must end in its own
    // catch.
    get localStorage() {
      throw new Error("Access is denied for this document");
    },
  };
  runInNewContext(/<script>(.*)<\/script>/.exec(decodeURI(url.search))?.[1] ?? "", window);
  expect(window.document.bgColor).toBe("fedcba");
});

test("a window opens where it stood under its other name", () => {
  const path = join(profile, "Default", "Preferences");
  const [name, otherName] = windowNames("main", profile);
  mkdirSync(join(profile, "Default"), { recursive: true });
  writeFileSync(path, JSON.stringify({ browser: { app_window_placement: { [otherName]: { left: 300, top: 200 } } } }));
  writePreferences(profile, { kind: "main", backgroundColor: "#ffffff", bounds: { width: 800, height: 600 } });
  const { browser } = JSON.parse(readFileSync(path, "utf8"));
  // The bounds give no x or y, so the old corner stays: 300 + 800 = 1100 and 200 + 600 = 800.
  expect(browser.app_window_placement[name]).toMatchObject({ left: 300, top: 200, right: 1100, bottom: 800 });
});
