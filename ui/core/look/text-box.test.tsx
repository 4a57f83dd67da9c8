/*
 * Mounts boxes and reads back what each one does with a text: its `wrap`, its `data-veiled` mark
 * and the value that it holds. A text gets in by two paths. Rendered as a value, it is judged
 * while the component renders; pasted or brought back, it is judged by the listeners that the
 * box's module puts on the document. On the second path `beforeinput` has to be fired first and
 * `input` after it, since the first sets the marks ahead of the text and the second weighs them
 * again.
 */
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import { useState } from "react";
import { expect, it } from "vitest";
import { Field } from "./field";
import { TextBox } from "./text-box";
import { ToastHost } from "./toast";

const endless = "س".repeat(6000);

/**
 * Keeps the value in state, so that an `input` event leads to a new render with the new text, as
 * in a screen that controls its box.
 */
function Draft({ text }: { text: string }) {
  const [value, setValue] = useState(text);
  return <TextBox value={value} onChange={({ target }) => setValue(target.value)} />;
}

const box = () => screen.getByRole<HTMLTextAreaElement>("textbox");
/**
 * Only announces a change. The made-up event inserts nothing, so the value stays as it was until
 * `becomes` sets it.
 */
const about = (inputType: string, data: string | null) =>
  fireEvent(box(), new InputEvent("beforeinput", { inputType, data, bubbles: true }));
const becomes = (value: string) => fireEvent.input(box(), { target: { value } });

// What counts is how the text can be broken, not its length alone: the last two rows both hold
// 36,000 characters of "Ω e", on one line and in 120 paragraphs of 300, and only the first turns
// wrapping off.
it.each([
  ["an Arabic word without an end", endless, "off"],
  ["a Latin one", "1x".repeat(3000), "off"],
  ["Chinese marks that begin no line", "！".repeat(6000), "off"],
  ["the same behind blanks", "） ".repeat(3000), "off"],
  ["Chinese letters that are held together", "中\u2060".repeat(3000), "off"],
  ["words between which no line ends", "word\u00a0".repeat(1500), "off"],
  ["a long text", "قررنا اليوم ".repeat(3000), "soft"],
  ["a long Chinese text", "今天会议决定的事项".repeat(3000), "soft"],
  ["a long Japanese one", "「はい」と言って、ガラスを注文した！".repeat(1500), "soft"],
  ["a long Thai one", "การประชุมวันนี้ ตกลงกันแล้ว ".repeat(1500), "soft"],
  ["one long line of records", '{"id": "x1", "ok": [1, 2]}, '.repeat(3000), "soft"],
  ["a far longer one of Russian records", '{"станция": "Северная", "t": 12}, '.repeat(5700), "off"],
  ["Greek and Latin letters in turn", "Ω e".repeat(12_000), "off"],
  ["the same in paragraphs", `${"Ω e".repeat(100)}\n`.repeat(120), "soft"],
])("opens with %s quickly", (_, text, wrap) => {
  render(<Draft text={text} />);
  expect(box().wrap).toBe(wrap);
  // Wrapping goes off well before a text is veiled: `wrapFor` has its own limit and asks
  // `holdsUpWindow` with a second argument, the mark asks without it.
  expect(box().dataset["veiled"]).toBeUndefined();
});

it("turns no lines before an endless word is pasted or brought back, and does again once it is gone", () => {
  render(<Draft text="" />);
  // An undo does not say what it brings back. This box has not held a costly text yet, so its
  // lines may stay.
  about("historyUndo", null);
  expect(box().wrap).toBe("soft");
  about("insertFromPaste", endless);
  expect(box().wrap).toBe("off");
  becomes(endless);
  expect(box().wrap).toBe("off");
  becomes("");
  expect(box().wrap).toBe("soft");
  // The same event now turns wrapping off, because the paste has put the box among those that had
  // a costly text.
  about("historyUndo", null);
  expect(box().wrap).toBe("off");
  // The last render already said "soft", so React sees no change in `wrap`. The `input` listener
  // has to put it back.
  becomes("short");
  expect(box().wrap).toBe("soft");
});

it("leaves out unseen signs and piled marks when a text is full of them, and only then", () => {
  const { unmount } = render(<Draft text={"\u2067a\u2069\u2060".repeat(3000)} />);
  expect(box().value).toBe("a".repeat(3000));
  // `box` finds its element by role and throws when there are two, so each box goes before the
  // next one comes.
  unmount();
  const piled = render(<Draft text={`e${"\u0301".repeat(6000)}`} />);
  expect(box().value).toBe(`e${"\u0301".repeat(30)}`);
  piled.unmount();
  // Over 12,000 characters with just two direction signs: length alone must not cost a text its
  // signs.
  const honest = `Lea met \u2067דנה\u2069. ${"and ".repeat(3000)}`;
  render(<Draft text={honest} />);
  expect(box().value).toBe(honest);
});

it.each([
  ["letters of both directions in turn", "سa".repeat(30_000), "true"],
  ["letters and digits of both", "ש1".repeat(30_000), "true"],
  ["the same apart", "ש 1 ".repeat(30_000), "true"],
  ["Arabic letters and digits", "م٣".repeat(30_000), "true"],
  ["numbers behind one Hebrew letter", `ש${" 1".repeat(30_000)}`, "true"],
  ["the same in paragraphs, each of which is light", `${"مa".repeat(19_000)}\n`.repeat(12), "true"],
  ["Thai and English letters in turn", "ก a ".repeat(24_000), "true"],
  ["Thai and Russian letters in turn", "กю".repeat(48_000), "true"],
  ["letters and signs of several fonts in turn", "a‴ ".repeat(63_000), "true"],
  ["emoji and signs in turn", "✅★".repeat(95_000), "true"],
  ["Chinese and Korean letters in turn", "漢한".repeat(95_000), "true"],
  ["Chinese letters and signs in turn", "漢☃".repeat(95_000), "true"],
  [
    "a long text of Czech paragraphs",
    `${"Příliš žluťoučký kůň úpěl ďábelské ódy. ".repeat(20)}\n`.repeat(600),
    undefined,
  ],
  [
    "a long text of Japanese paragraphs",
    `${"霜が降りる前に、トマトを屋根の下へ。".repeat(30)}\n`.repeat(900),
    undefined,
  ],
  ["a long text of Thai paragraphs", `${"ฝนตกหนักมากในวันนี้ 12 มม. ".repeat(25)}\n`.repeat(700), undefined],
  [
    "a long text of Arabic paragraphs full of numbers",
    `${"طلبنا ١٢ لوحا في ٣٠ مارس ٢٠٢٦ من Norden. ".repeat(20)}\n`.repeat(350),
    undefined,
  ],
  ["records with Chinese texts, all on one line", '{"station": "北方的站点"}, '.repeat(12_000), "true"],
  ["the same on lines of their own", '{"station": "北方的站点"},\n'.repeat(12_000), undefined],
  ["English records with dashes, all on one line", '{"station": "North – cold"}, '.repeat(12_000), undefined],
  ["a long text with names in the other direction", "שלום Lea, מה שלומך?\n".repeat(30_000), undefined],
])("veils %s only when it would hold up the window", (_, text, veiled) => {
  render(<Draft text={text} />);
  // React writes `true` as the text "true" and leaves the attribute out for `undefined`.
  expect(box().dataset["veiled"]).toBe(veiled);
  expect(box().wrap).toBe(veiled ? "off" : "soft");
  // A veil changes how the text is shown, not what it is: nothing may be missing from the value.
  expect(box().value).toBe(text);
});

it("keeps a box of one line as light, whether its text was there before or is pasted", () => {
  const turning = "סa".repeat(30_000);
  const { rerender } = render(<Field value={"\u2067a\u2069".repeat(3000)} readOnly />);
  expect(box().value).toBe("a".repeat(3000));
  rerender(<Field value={turning} readOnly />);
  expect(box().dataset["veiled"]).toBe("true");
  rerender(<Field value="" readOnly />);
  expect(box().dataset["veiled"]).toBeUndefined();
  about("insertFromPaste", turning);
  expect(box().dataset["veiled"]).toBe("true");
  // No new value is rendered after the paste, so only the `input` listener can take the mark away,
  // once it finds "frost" light.
  becomes("frost");
  expect(box().dataset["veiled"]).toBeUndefined();
});

it("tells whoever pastes more than fits, what is selected being replaced", async () => {
  render(
    <>
      <TextBox maxLength={2000} defaultValue={"a".repeat(1500)} />
      <ToastHost />
    </>,
  );
  const told = () => screen.queryByText(/^Only 2,000 characters fit here/);
  // With all 1500 characters selected, 1500 - 1500 + 2000 is just the 2000 that fit.
  box().select();
  about("insertFromPaste", "b".repeat(2000));
  // Gives a toast the time to appear, or its absence would prove nothing.
  await new Promise((resolve) => setTimeout(resolve, 0));
  expect(told()).toBeNull();
  box().setSelectionRange(0, 0);
  // Nothing is selected now, and the value is still 1500 long: 1500 + 501 is one too many.
  about("insertFromPaste", "b".repeat(501));
  await waitFor(() => expect(told()).toBeTruthy());
});

it.each([
  ["by itself", { autoFocus: true }],
  ["from its dialog", { "data-autofocus": "" }],
])("is written on at the end of the text that it opens with when it gets the keyboard %s", (_, focus) => {
  render(<TextBox {...focus} aria-label="Text" value="All is well." onChange={() => {}} />);
  // The text has 12 characters, so this is its end. In the second case the box has no focus yet,
  // and the attribute alone must be enough.
  expect(screen.getByRole<HTMLTextAreaElement>("textbox").selectionStart).toBe(12);
});
