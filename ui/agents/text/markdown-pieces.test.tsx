/*
 * Holds `markdownPieces` to two promises: the pieces read the same as the whole text, and only a
 * piece that costs too much is marked `plain`. For the first, each piece is rendered behind its
 * definitions and the joined HTML is compared with that of the uncut text. For the second, long
 * texts of many kinds go in and the list of `plain` flags comes out. As that list has one entry
 * for each piece, `[false]` or `[true]` also says that the text was not cut.
 */
import { renderToStaticMarkup } from "react-dom/server";
import Markdown from "react-markdown";
import remarkGfm from "remark-gfm";
import { expect, it } from "vitest";
import { markdownPieces } from "./markdown-pieces";

const html = (text: string) => renderToStaticMarkup(<Markdown remarkPlugins={[remarkGfm]}>{text}</Markdown>);
/**
 * The parser puts line breaks between blocks, and these are missing where two pieces meet, so they
 * are left out of the comparison.
 */
const bare = (markup: string) => markup.replace(/\n/g, "");
/**
 * 72 characters seven times make 504, above the minimum of 400, so one such paragraph is enough
 * for a cut before the next block.
 */
const words = "Some words that fill the paragraph up to a length where a cut may come. ".repeat(7);

// The number is how many pieces must come out. With headings and tables, the table starts at 5 +
// 504 + 2 = 511 and is cut off there; the second heading and its paragraph start less than 400
// further on, so they stay with it and the count is 2. A count of 1 stands where a definition or
// markup reaches too far for any cut.
it.each([
  ["paragraphs", `${words}\n\n${words}\n\n${words}`, 3],
  ["headings and tables", `# A\n\n${words}\n\n| a | b |\n|---|---|\n| c | d |\n\n## B\n\n${words}`, 2],
  ["a list with space between its items", `${words}\n\n- a\n\n- b\n\n  more of b\n\n- c\n\n${words}\n\nEnd`, 3],
  ["code with empty lines", `${words}\n\n\`\`\`js\na\n\nb\n\`\`\`\n\n${words}`, 2],
  [
    "code inside a list",
    `${words}\n\n- \`\`\`\n  a\n\n  b\n  \`\`\`\n\n${words}\n\n~~~\nc\n\n${words}\n\nd\n~~~\n\nEnd`,
    4,
  ],
  ["code right after a list", `- a\n\`\`\`\n${words}\n\nb\n\`\`\`\n\n${words}`, 2],
  ["code that never ends", `${words}\n\n\`\`\`\na\n\n${words}\n\nb`, 2],
  ["quotes", `> ${words}\n\n> b\n\n${words}\n\nEnd`, 3],
  ["code that is set in", `${words}\n\n    a\n\n    b\n\n${words}`, 2],
  [
    "links that are defined elsewhere",
    `[a]: /first "A"\n[b c]: </second>\n\nSee [the table][A], ![b\nC] and [none].\n\n${words}\n\n[a] again\n\n${words}\n\n[a]: /last`,
    3,
  ],
  [
    "what only looks like a definition",
    `See [a] and [b].\n\n${words}\n\n${words}\n[a]: /x\n\n\`\`\`\n\n[b]: /y\n\`\`\``,
    1,
  ],
  ["a definition in a quote", `See [the table][t].\n\n${words}\n\n${words}\n\n> [t]: https://weather.example`, 1],
  ["a footnote", `A[^1]\n\n${words}\n\n${words}\n\n[^1]: note`, 1],
  ["markup that ends with its lines", `<details>\n<b>a</b>\n\n${words}\n\n</details>\n\n${words}\n\nEnd`, 3],
  ["markup that goes on", `<pre>\n\n${words}\n\n*a*\n\n</pre>\n\n${words}`, 1],
])("reads %s the same in pieces", (_, text, count) => {
  const pieces = markdownPieces(text);
  expect(pieces.map((piece) => piece.text).join("")).toBe(text);
  expect(bare(pieces.map(({ definitions, text }) => html(definitions + text)).join(""))).toBe(bare(html(text)));
  // Without the count, a text that was never cut would pass the checks above.
  expect(pieces).toHaveLength(count);
});

it("reads a long change log as Markdown, though its notes need it whole", () => {
  // A definition inside a quote is not collected, so it still counts as far-reaching and keeps all
  // 36,000 or so characters in one piece.
  const release = `## 2.1.0\n\n${"- The `offset` of **each** station is [measured][t] again.\n".repeat(10)}\n`;
  const pieces = markdownPieces(`${release.repeat(60)}\n> [t]: https://weather.example`);
  expect(pieces.map(({ plain }) => plain)).toEqual([false]);
});

it.each([
  ["table", `| 이름 | 결정 |\n|---|---|\n${"| 김 민수 | 오늘 회의에서 결정된 사항 ✅ |\n".repeat(150)}`],
  ["list", "- 오늘 회의에서 결정된 사항은 다음과 같습니다\n".repeat(150)],
  ["tree of folders", `\`\`\`\n${"│   │   ├── notes.md\n".repeat(300)}\`\`\``],
])("reads a long %s as Markdown, though the own font lacks its letters", (_, text) => {
  expect(markdownPieces(text).map(({ plain }) => plain)).toEqual([false]);
});

it.each([
  ["list", "* [`8a83972743`](https://code.example/c/1) **lib**: mend the `frost` alarm\n"],
  ["numbered list", "1. **Lea** reads\n   - `north`\n2. **Ben** waits\n"],
  [
    "table",
    "| [Pump](https://parts.example/1) | **12 €** | `open_order` |\n",
    "| Part | Price | State |\n|---|:-:|---|\n",
  ],
])("reads a long %s full of marks as Markdown", (_, row, head = "") => {
  // Each item or cell is parsed for marks by itself, so many marks in a long list stay cheap.
  expect(markdownPieces(head + row.repeat(400)).map(({ plain }) => plain)).toEqual([false]);
});

// Here the lines look like items or rows but run on as one paragraph. A numbered item can
// interrupt a paragraph only if it starts with 1, so `2.` after `a` is mere text, and a head of
// one cell above a rule of two makes no table.
it.each([
  ["numbers amid a text", "a\n", "2. *a _b\n"],
  ["numbers after a list's end", "1. a\n# b\nc\n", "2. *a _b\n"],
  ["rows without a head", "", "|*a|_b|\n"],
  ["rows below an item", "- a\n|a|b|\n|-|-|\n", "|*a|_b|\n"],
  ["rows whose head has other cells", "|a|\n|-|-|\n", "|*a|_b|\n"],
])("takes %s for one text, whose marks are costly together", (_, start, line) => {
  expect(markdownPieces(start + line.repeat(1100)).map(({ plain }) => plain)).toEqual([true]);
});

it("takes a text that turns its direction with each letter for a costly one, not one with some names set apart", () => {
  const plain = (text: string) => markdownPieces(text).map(({ plain }) => plain);
  // In the last of these, the spaces after the Hebrew letter run right to left and the digits left
  // to right, so the direction turns at each step.
  for (const costly of ["\u2067a\u2069".repeat(600), "م٣".repeat(2500), "مก".repeat(2500), `ש${" 1".repeat(2500)}`])
    expect(plain(costly)).toEqual([true]);
  expect(plain("Lea met \u2067דנה\u2069 at the gate. ".repeat(100))).toEqual([false]);
});

it.each([
  ["Arabic", "قررنا اليوم في الاجتماع أن نطلب الزجاج الجديد للبيت الزجاجي قبل نهاية الشهر. "],
  ["Arabic, with numbers,", "طلبنا ١٢ لوحا من الزجاج في ٣٠ مارس ٢٠٢٦ من Norden. "],
  ["Korean", "오늘 회의에서 온실의 새 유리를 이달 말까지 주문하기로 결정했습니다. "],
])("reads a paragraph of a thousand %s words as Markdown", (_, words) => {
  // Ordinary prose in these scripts must stay below the limit that the alternating letters above
  // exceed.
  expect(markdownPieces(words.repeat(100)).map(({ plain }) => plain)).toEqual([false]);
});

it("shows the very piece as it was written that costs too much", () => {
  // The cost is counted afresh for each piece, so the 2,400 costly characters do not make the
  // paragraph before them plain.
  const pieces = markdownPieces(`${words}\n\n${"이 a ".repeat(600)}`);
  expect(pieces.map(({ plain }) => plain)).toEqual([false, true]);
});
