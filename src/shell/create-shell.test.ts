/*
 * Drives a whole shell with one open window, on a page whose picture is a blob made by its own
 * script, and checks the clipboard, saving, colours and what forgetting leaves behind. The tests
 * share that window and run in order; the last one replaces the page's body, so a test that needs
 * the picture has to stand before it. Effects in the browser are polled with `eventually`, as the
 * calls that start them return before they are done.
 */
import { readdirSync, readFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { click, eventually, inPage, press, pressUntil, sessionOf, startTestShell, type TestShell } from "./test-shell";
import type { ContextMenuTarget, ShellWindow } from "./types";

/** One pixel. */
const PICTURE = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

/**
 * Any path gets the picture, so the address may carry whatever name a test needs.
 */
const server = createServer((_request, response) => {
  response.writeHead(200, { "content-type": "image/png" });
  response.end(Buffer.from(PICTURE, "base64"));
});
let desk: TestShell;
let window: ShellWindow;

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  desk = startTestShell();
  window = await desk.open(
    desk.page(
      "actions.html",
      `<img id="picture" style="position: fixed; left: 0; top: 0; width: 50px; height: 50px">
      <script>
        const bytes = Uint8Array.from(atob("${PICTURE}"), (sign) => sign.charCodeAt(0));
        picture.src = URL.createObjectURL(new Blob([bytes], { type: "image/png" }));
      </script>`,
    ),
  );
});
afterAll(async () => {
  await desk.end();
  server.close();
});

test("copies texts, and the picture under the pointer", async () => {
  // A browser refuses to read the clipboard for a document without focus, so this has to be waited
  // for first.
  await eventually(async () => expect(await inPage(window, "document.hasFocus()")).toBe(true));
  desk.shell.writeClipboardText("ein Text ✓");
  await eventually(async () => expect(await inPage(window, "navigator.clipboard.readText()")).toBe("ein Text ✓"));

  const targets: ContextMenuTarget[] = [];
  desk.shell.onContextMenu((target) => targets.push(target));
  // The point lies inside the picture, which covers 0 to 50 in both directions. The copy below
  // uses the same point.
  await click(window, 20, 20, "right");
  await eventually(() => expect(targets).toHaveLength(1));
  desk.shell.copyImageAt(window.page, 20, 20);
  const types = "navigator.clipboard.read().then(([item]) => item.types)";
  await eventually(async () => expect(await inPage(window, types)).toEqual(["image/png"]));
});

const save = (url: string) => window.page.downloadUrl(url);

test.each([
  ["a picture that only the page has", "own.png", async () => save(await inPage<string>(window, "picture.src"))],
  [
    "a picture from the network",
    "fetched.png",
    () => save(`http://127.0.0.1:${(server.address() as AddressInfo).port}/a%2Fb.png`),
  ],
  [
    "what the page hands over",
    "given.png",
    () =>
      inPage(window, `Object.assign(document.createElement("a"), { href: picture.src, download: "a.png" }).click()`),
  ],
])("saves %s where its user says", async (_name, file, begin) => {
  await begin();
  await eventually(async () => expect(await inPage(window, `!!document.querySelector("tamberlyn-panel")`)).toBe(true));
  // The proposed name has to give way to the inserted one, since the file is later looked for
  // under exactly that name.
  await press(window, "a", 2);
  await sessionOf(window).send("Input.insertText", { text: file });
  // There is no folder for downloads, so the dialog began in the one above it.
  await pressUntil(window, "Enter", () =>
    expect(readFileSync(join(desk.folder, file)).toString("base64")).toBe(PICTURE),
  );
});

test("shows pages in the colours that the host has chosen", async () => {
  const isDark = "matchMedia('(prefers-color-scheme: dark)').matches";
  // With two modes in a row, at least one differs from what the page showed before.
  for (const mode of ["dark", "light"] as const) {
    desk.shell.theme.setSource(mode);
    await eventually(async () => expect(await inPage(window, isDark)).toBe(mode === "dark"));
  }
});

test("forgets the way through its pages and what was typed there", async () => {
  const profile = join(desk.folder, "data", "browser", "Default");
  const keptFiles = () =>
    readdirSync(profile, { recursive: true, encoding: "utf8" }).filter((name) => /^Sessions\w*\//.test(name));
  await inPage(window, `document.body.innerHTML = "<textarea></textarea>"; document.querySelector("textarea").focus()`);
  await sessionOf(window).send("Input.insertText", { text: "only for her eyes" });
  // Leaves "#private" as a step behind and "#open" as the current one, which is the only entry
  // that may remain.
  await inPage(window, `location.hash = "private"; location.hash = "open"`);
  const typed = Buffer.from("only for her eyes", "utf16le");
  const isKept = () => keptFiles().some((name) => readFileSync(join(profile, name)).includes(typed));
  // The text must be found on disk first; otherwise its absence further down would prove nothing.
  await eventually(() => expect(isKept()).toBe(true));
  const before = keptFiles();

  await desk.shell.forgetPages();
  // Checked without polling: once the promise resolves, the text must already be gone.
  expect(isKept()).toBe(false);
  expect(keptFiles().filter((name) => before.includes(name))).toEqual([]);
  const { entries } = await sessionOf(window).send("Page.getNavigationHistory");
  expect(entries.map(({ url }) => new URL(url).hash)).toEqual(["#open"]);
});
