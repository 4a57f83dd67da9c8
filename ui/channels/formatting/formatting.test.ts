import { describe, expect, it } from "vitest";
import { changedStretch } from "./commit-edit";
import { formatKindForShortcut, shortcutHint, spokenShortcut } from "./format-shortcuts";
import { activeFormats, applyFormat, type TextFormat } from "./format-text";
import { buildMarkdownLink, validateLinkUrl } from "./link";
import type { TextEdit } from "./text-edit";

/** In these texts the selection stands between "‹" and "›", and an empty one is "‹›". */
function edit(shown: string): TextEdit {
  const start = shown.indexOf("‹");
  return { value: shown.replace(/[‹›]/g, ""), start, end: shown.indexOf("›") - 1 };
}
const show = ({ value, start, end }: TextEdit) =>
  `${value.slice(0, start)}‹${value.slice(start, end)}›${value.slice(end)}`;

describe("formats", () => {
  it.each<[TextFormat, string, string]>([
    ["bold", "a ‹›", "a **‹›**"],
    ["bold", "a **‹›**", "a ‹›"],
    ["bold", "a‹ word ›b", "a **‹word›** b"],
    ["bold", "a‹   ›b", "a**‹›**   b"],
    ["bold", "a **wo‹r›d** b", "a wo‹r›d b"],
    ["bold", "a ‹**word**› b", "a ‹word› b"],
    ["bold", "**a** ‹b› **c**", "**a** **‹b›** **c**"],
    ["strike", "‹one\ntwo›", "~~‹one\ntwo›~~"],
    ["code", "run `‹it›`", "run ‹it›"],
    ["italic", "my_var ‹and› your_var", "my_var _‹and›_ your_var"],
    ["italic", "un‹believ›able", "un_‹believ›_able"],
    ["italic", "un_‹believ›_able", "un‹believ›able"],
    ["italic", "_a ‹b›_ and c_d", "a ‹b› and c_d"],
    ["ordered", "‹a\n\nb›", "1. ‹a\n\n2. b›"],
    ["ordered", "1. ‹a\n\n2. b›", "‹a\n\nb›"],
    ["bullet", "‹1. a\n2. b›", "‹- a\n- b›"],
    ["bullet", "‹- a\nb›", "‹- a\n- b›"],
    ["bullet", "x\n‹›\ny", "x\n- ‹›\ny"],
    ["bullet", "‹a\n›b", "- ‹a\n›b"],
    ["quote", "‹> a\nb›", "‹> a\n> b›"],
    ["quote", ">‹a›", "‹a›"],
    ["codeblock", "a ‹b› c", "a \n```\n‹b›\n```\n c"],
    ["codeblock", "a\n‹b›\nc", "a\n```\n‹b›\n```\nc"],
    ["codeblock", "a\n```\n‹b›\n```\nc", "a\n‹b›\nc"],
    ["codeblock", "```ts\n```‹›\nc", "‹›\nc"],
    ["codeblock", "~~~\n‹a›\n~~~", "~~~\n```\n‹a›\n```\n~~~"],
  ])("%s makes of %j", (kind, before, after) => expect(show(applyFormat(edit(before), kind))).toBe(after));

  it.each([
    ["**b ‹and _i›t_**", ["bold"]],
    ["- **‹a›**", ["bold", "bullet"]],
    ["> ‹a\n> b›", ["quote"]],
    ["```\nx_‹y›_z\n```", ["italic", "codeblock"]],
    ["snake_case ‹and› snake_case", []],
  ])("of %j are shown as pressed", (shown, kinds) => expect([...activeFormats(edit(shown))]).toEqual(kinds));
});

it.each([
  [{ key: "b" }, "bold"],
  [{ key: "и", code: "KeyB" }, "bold"],
  [{ key: "X", shiftKey: true }, "strike"],
  [{ key: "*", code: "Digit8", shiftKey: true }, "bullet"],
  [{ key: "Ç", code: "KeyC", shiftKey: true, altKey: true }, "codeblock"],
  [{ key: "8", code: "Digit8" }, null],
  [{ key: "c", altKey: true }, null],
  [{ key: "B", shiftKey: true }, null],
])("takes %j with Ctrl or Command for %j", (keys, kind) => {
  const event = { code: "", shiftKey: false, altKey: false, ctrlKey: false, metaKey: false, ...keys };
  expect(formatKindForShortcut({ ...event, ctrlKey: true })).toBe(kind);
  expect(formatKindForShortcut({ ...event, metaKey: true })).toBe(kind);
  expect(formatKindForShortcut(event)).toBeNull();
});

it("names the keys as the platform does", () => {
  const keys = { key: "C", shift: true, alt: true };
  expect([shortcutHint(keys, true), shortcutHint(keys, false)]).toEqual(["⌘⌥⇧C", "Ctrl+Alt+Shift+C"]);
  expect([spokenShortcut(keys, true), spokenShortcut(keys, false)]).toEqual([
    "Meta+Alt+Shift+C",
    "Control+Alt+Shift+C",
  ]);
});

describe("links", () => {
  const CHARACTERS = "The link contains characters that are not allowed.";
  it.each([
    [" ", "Enter a link."],
    ["https://a.example/b c", CHARACTERS],
    ['https://a.example/"', CHARACTERS],
    ["https://a.example/%2", "The link has a broken % escape."],
    ["a.example", "Start the link with https://, http:// or mailto:."],
    ["ftp://a.example", "Only https://, http:// and mailto: links are allowed."],
    ["javascript:alert(1)", "Only https://, http:// and mailto: links are allowed."],
    ["mailto:ann@example", "Enter a valid email address after mailto:."],
    ["mailto:ann@a.example,bo@a.example", "Enter a valid email address after mailto:."],
    ["http://ann:secret@a.example", "Links with a user name or password are not allowed."],
  ])("refuses %j", (link, reason) => expect(validateLinkUrl(link)).toEqual({ ok: false, reason }));

  it.each([
    ["see ‹it›", " the [x]\nfile ", "https://a.example/b_(c)", "see [the \\[x\\] file](https://a.example/b_%28c%29)‹›"],
    ["‹›", " ", "mailto:ann%40a.example", "[mailto:ann%40a.example](mailto:ann%40a.example)‹›"],
  ])("are written in place of %j", (before, label, link, after) => {
    const linked = buildMarkdownLink(edit(before), label, link);
    expect(linked && show(linked)).toBe(after);
  });
});

it.each([
  ["a b c", "a **b** c", { from: 2, to: 3, text: "**b**" }],
  ["aa", "aaa", { from: 2, to: 2, text: "a" }],
  // Both hands begin with the same half of a character.
  ["x👍", "x👎", { from: 1, to: 3, text: "👎" }],
])("replaces no more of %j than it must for %j", (before, after, stretch) =>
  expect(changedStretch(before, after)).toEqual(stretch),
);
