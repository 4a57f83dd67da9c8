import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { ContextMenuTarget } from "../../shell";
import { TestDesktop } from "../../shell/test-desktop";
import { contextMenuItems } from "./context-menu";

let desk: TestDesktop;
const copied: string[] = [];
beforeAll(() => {
  desk = new TestDesktop({ writeClipboardText: (text) => void copied.push(text) });
});
afterAll(() => desk.close());

function menuOn(target: Partial<ContextMenuTarget>) {
  const { page } = desk.open();
  const nothing = { linkUrl: "", linkText: "", altText: "", srcUrl: "", selectionText: "", isEditable: false } as const;
  const editFlags = { canCut: false, canCopy: false, canPaste: true };
  return contextMenuItems({ page, window: null, x: 0, y: 0, mediaType: "none", editFlags, ...nothing, ...target });
}

const image = { mediaType: "image", srcUrl: "https://x.example/a.png" } as const;
const imageItems = ["Copy Image", "Save Image As…", "Copy Image Address"];

it.each<[string, Partial<ContextMenuTarget>, string[]]>([
  [
    "a linked image",
    { ...image, linkUrl: "https://x.example" },
    [...imageItems, "-", "Open Link in Browser", "Copy Link"],
  ],
  ["a mail link", { linkUrl: "mailto:a@x.example" }, ["Copy Link"]],
  ["an empty area", {}, []],
  ["selected blanks", { selectionText: " \n " }, []],
  ["selected text", { selectionText: "word" }, ["copy", "-", "selectAll"]],
  ["an empty field", { isEditable: true }, ["(cut)", "(copy)", "paste", "-", "selectAll"]],
])("offers on %s what can be done there", (_, target, items) => {
  const names = menuOn(target).map(({ type, label, role, enabled }) => {
    const name = type === "separator" ? "-" : (label ?? role);
    return enabled === false ? `(${name})` : name;
  });
  expect(names).toEqual(items);
});

const gif = Buffer.from("GIF89a\u0000\u00ff", "latin1");

it.each([
  [`data:image/gif;base64,${gif.toString("base64")}`, "image.gif", gif],
  [`data:image/gif;BASE64,${encodeURIComponent(gif.toString("base64"))}`, "image.gif", gif],
  ["data:image/svg+xml,%3Csvg%20title=%22%C3%A9%22/%3E", "image.svg", Buffer.from('<svg title="é"/>')],
  ['data:image/svg+xml,<svg width="100%"/>', "image.svg", Buffer.from('<svg width="100%"/>')],
  ["data:image/heic;base64,AAAA", "image.png", Buffer.from([0, 0, 0])],
])("saves the bytes of %s unchanged", async (srcUrl, proposed, bytes) => {
  desk.saveTo = join(desk.folder, proposed);
  menuOn({ mediaType: "image", srcUrl })[1]?.click?.();
  await expect.poll(() => readFileSync(join(desk.folder, proposed))).toEqual(bytes);
  expect(desk.proposed).toBe(proposed);
});
