/*
 * Checks the emoji table and its search, skin tones, stored values and the key arithmetic as plain
 * functions, then both pickers through the keyboard. The picker tests seed localStorage before
 * they render, since the picker reads it when it mounts, and afterwards look at the calls and at
 * what was stored.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { describe, expect, it, vi } from "vitest";
import { CompactEmojiPicker } from "./compact-emoji-picker";
import { gridRows, moveInEmojiGrid } from "./emoji-grid";
import { EmojiPicker } from "./emoji-picker";
import { emojiSections, searchEmoji } from "./emoji-sections";
import { loadRecentEmoji, RECENT_EMOJI_KEY } from "./recent-emoji";
import { applySkinTone, EMOJI_SKIN_KEY, loadSkinTone } from "./skin-tones";

const sections = emojiSections();
const all = sections.flatMap(({ items }) => items);

it("has every emoji once, in its category", () => {
  // Changing the emoji table or its categories changes these sizes; together they make the 98
  // below.
  expect(sections.map(({ items }) => items.length)).toEqual([20, 49, 17, 12]);
  expect(new Set(all.map(({ emoji }) => emoji)).size).toBe(98);
});

// Words may come in any order and case, and all must match. An emoji typed as the query finds
// itself.
it.each([
  ["heart red", "❤️"],
  ["CHECK", "✅☑️✔️"],
  ["👍", "👍"],
  ["nothing like it", ""],
])("finds for %j %s", (query, found) =>
  expect(
    searchEmoji(all, query)
      .map(({ emoji }) => emoji)
      .join(""),
  ).toBe(found),
);

// Tones run from 1 to 5. A tone already there is replaced, 0 or a number out of range takes it
// off, and an emoji without tones stays as it is.
it.each([
  ["👍", 3, "👍🏽"],
  ["👍🏿", 1, "👍🏻"],
  ["👍🏿", 0, "👍"],
  ["👍🏿", 9, "👍"],
  ["✅", 3, "✅"],
])("%s in tone %j is %s", (emoji, tone, toned) => expect(applySkinTone(emoji, tone)).toBe(toned));

// Broken JSON and a value that is no list both give an empty list. The 7 is dropped before the
// list is cut to eight, otherwise only seven letters would be left.
it.each([
  ["[1,2", []],
  ['{"a":1}', []],
  [JSON.stringify(["a", 7, ..."bcdefghij"]), [..."abcdefgh"]],
])("reads the recent emoji %s", (stored, recent) => {
  localStorage.setItem(RECENT_EMOJI_KEY, stored);
  expect(loadRecentEmoji()).toEqual(recent);
});

// Only whole numbers within the range count; anything else falls back to 0.
it.each([
  ["5", 5],
  ["6", 0],
  ["1.5", 0],
  ["", 0],
])("reads the stored tone %j as %j", (stored, tone) => {
  localStorage.setItem(EMOJI_SKIN_KEY, stored);
  expect(loadSkinTone()).toBe(tone);
});

describe("the arrow keys", () => {
  // 0 1 2 | 3 4 5 6 7 8 9 10 11 | 12
  const rows = gridRows([3, 10]);
  // Moving up from 11, in column 8, lands on 2, the end of the shorter row. A page up from 12
  // stops at the first row, while from within that row it leads to the search field.
  it.each([
    [1, "ArrowUp", "search"],
    [2, "PageUp", "search"],
    [2, "ArrowRight", 3],
    [11, "ArrowUp", 2],
    [11, "ArrowDown", 12],
    [12, "ArrowRight", 12],
    [12, "PageUp", 0],
    [7, "End", 11],
    [7, "Home", 3],
  ])("go from cell %j by %s to %j", (from, key, to) => expect(moveInEmojiGrid(rows, from, key)).toBe(to));
});

describe("the picker", () => {
  it("picks the newest recent emoji as it was, and the others in the chosen tone", async () => {
    localStorage.setItem(RECENT_EMOJI_KEY, JSON.stringify(["👍🏿"]));
    localStorage.setItem(EMOJI_SKIN_KEY, "3");
    const onSelect = vi.fn();
    render(<EmojiPicker onSelect={onSelect} />);
    const user = userEvent.setup();
    // The first Enter takes the recent emoji, which keeps its own tone. After "thumbs" Enter takes
    // the first hit; then the arrows go to cell 0 and on to cell 1, where Enter clicks the button.
    await user.keyboard("{Enter}thumbs{Enter}{ArrowDown}{ArrowRight}{Enter}");
    expect(onSelect.mock.calls.flat()).toEqual(["👍🏿", "👍🏽", "👎🏽"]);
    expect(loadRecentEmoji()).toEqual(["👎🏽", "👍🏽", "👍🏿"]);
  });

  it("hides the categories while somebody searches", async () => {
    render(<EmojiPicker onSelect={() => {}} />);
    const tabs = () => screen.queryByRole("group", { name: "Emoji categories" });
    const user = userEvent.setup();
    // No click is needed first, because the picker puts the focus in the search field itself.
    await user.keyboard("zzzz");
    expect(screen.getByRole("status").textContent).toBe("No emoji match");
    expect(tabs()).toBeNull();
    await user.clear(screen.getByRole("searchbox"));
    expect(tabs()).not.toBeNull();
  });

  it("changes the tone at once with the arrows, and closes the choice with a pick", async () => {
    render(<EmojiPicker onSelect={() => {}} />);
    const user = userEvent.setup();
    await user.click(screen.getByRole("button", { name: "👋 Skin Tone" }));
    // Left from tone 0 wraps round to the last one, 5, and stores it before anything is confirmed.
    await user.keyboard("{ArrowLeft}");
    expect(localStorage.getItem(EMOJI_SKIN_KEY)).toBe("5");
    expect(screen.getByRole("radio", { name: "Dark skin tone" })).toBe(document.activeElement);
    await user.keyboard("{Enter}");
    expect(screen.getByRole("button", { name: "👋🏿 Skin Tone" })).toBeTruthy();
  });

  it("is small in the classic look, and matches the query as a whole", async () => {
    const onSelect = vi.fn();
    render(<CompactEmojiPicker onSelect={onSelect} />);
    // The table has two rows for this emoji, and the compact picker shows both where the full one
    // shows it once.
    expect(screen.getAllByRole("button", { name: "🤝" })).toHaveLength(2);
    // The two Enters pick twice, since a pick neither clears the query nor closes the dialog.
    await userEvent.setup().keyboard("love red{Enter}{Enter}");
    expect(onSelect.mock.calls.flat()).toEqual(["❤️", "❤️"]);
    expect(loadRecentEmoji()).toEqual([]);
  });
});
