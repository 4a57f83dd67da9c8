/*
 * Drives the memory tab as a user would, against a fake engine that records the requests it gets.
 * The tests share two variables: entries is what a GET returns, and refusal is what any other
 * request is answered with. Reassigning them in the middle of a test plays another person's change
 * or a failing write. The checks look both at what is on the screen and at what was sent, since a
 * save that has to be held back shows itself by a PUT that is missing.
 */
import { render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, held, startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// The address has to be set before the tab is loaded, hence the dynamic import below: a static one
// would be evaluated before any line of this module.
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { ChannelMemoryTab } = await import("./channel-memory-tab");

/**
 * The id serves as key and is part of the content, so "doors" reads "About doors". Fields in more
 * come last and win.
 */
const entry = (id: string, category: string, importance: number, more: object = {}) => ({
  ...{ id, category, key: id, content: `About ${id}`, importance, updated_at: "2026-03-05T14:30:00" },
  ...more,
});
let entries: ReturnType<typeof entry>[];
let refusal: EngineAnswer | null;
beforeEach(() => {
  entries = [
    entry("doors", "rules", 12),
    entry("weather", "odd", 4),
    entry("alarm", "rules", 5, { updated_by_type: "agent" }),
  ];
  refusal = null;
  // The function reads entries and refusal at each request, so a test can change them without
  // setting the answer again. With no refusal a write gets an empty answer.
  engine.answer(({ method }) => (method === "GET" ? { json: { entries } } : (refusal ?? {})));
});
/**
 * Gives path and parsed body of each request of one method, in the order of sending; a request
 * without a body keeps its empty value instead of being parsed.
 */
const sent = (method: string) =>
  engine.requests
    .filter((request) => request.method === method)
    .map(({ path, body }) => [path, body && JSON.parse(body)]);
const user = userEvent.setup();
const press = async (name: string) => user.click(await screen.findByRole("button", { name }));

it("files entries under their categories, with their weight, writer and time", async () => {
  render(<ChannelMemoryTab channelSlug="lab" />);
  await screen.findByText("3 entries");
  // "rules" has a label of its own, while "odd" is no known category and stands under its bare
  // key.
  expect(screen.getAllByRole("heading").map(({ textContent }) => textContent)).toEqual(["Rules (2)", "odd (1)"]);
  const [doors] = screen.getAllByRole("article");
  expect(doors?.textContent).toContain("by systemMar 5, 02:30 PM");
  // The weights come in the order of the cards: doors, alarm, weather. An importance of 12 draws
  // no more than 10 marks, 5 draws five as half, and 4 draws four as low.
  expect(screen.getAllByRole("img").map(({ className, childElementCount }) => [className, childElementCount])).toEqual([
    ["memory-weight full", 10],
    ["memory-weight half", 5],
    ["memory-weight low", 4],
  ]);
  await user.selectOptions(screen.getByRole("combobox", { name: "Category" }), "rules");
  await waitFor(() => expect(sent("GET").at(-1)?.[0]).toBe("/api/channels/lab/memory?category=rules"));
});

it("keeps the form until the entry is stored, also while others change the memory", async () => {
  const { rerender } = render(<ChannelMemoryTab channelSlug="lab" />);
  await press("Add Entry");
  const save = screen.getByRole<HTMLButtonElement>("button", { name: "Save" });
  // Nothing was clicked after the form opened, so the spaces go to the field that has the focus. A
  // key of blanks must leave Save disabled even when there is content.
  await user.keyboard("  ");
  await user.type(screen.getByRole("textbox", { name: "Content" }), "Who has them");
  expect(save.disabled).toBe(true);
  await user.type(screen.getByRole("textbox", { name: "Key" }), "keys ");

  entries = [...entries, entry("news", "context", 5)];
  // A higher changes makes the tab load again while the form is open; the new count shows that it
  // did, and the saves below that the words survived it.
  rerender(<ChannelMemoryTab channelSlug="lab" changes={1} />);
  await screen.findByText("4 entries");
  refusal = { status: 413, json: { error: "This is too long." } };
  await user.click(save);
  expect((await screen.findByRole("alert")).textContent).toBe("This is too long.");
  refusal = null;
  // What is remembered already is not written over unseen.
  entries = [...entries, entry("keys", "knowledge", 5)];
  // The engine now holds an entry with the same category and key, so this save must end in a
  // message and not in a PUT.
  await user.click(save);
  await waitFor(() => expect(screen.getByRole("alert").textContent).toMatch(/^There is an entry “keys” already/));
  entries = entries.slice(0, -1);
  // Two quick clicks may store only once. The two PUTs expected below are the one refused with 413
  // and this one; the save that met the existing entry sent none.
  await user.dblClick(save);
  await waitFor(() => expect(screen.queryByRole("form")).toBeNull());
  const stored = { category: "knowledge", key: "keys", content: "Who has them", importance: 5 };
  expect(sent("PUT")).toEqual(Array(2).fill(["/api/channels/lab/memory", stored]));
});

it("edits an entry in its place, and leaves one that could not be deleted", async () => {
  render(<ChannelMemoryTab channelSlug="lab" />);
  const card = async (index: number) => within((await screen.findAllByRole("article"))[index] as HTMLElement);
  // Cards follow their category groups, so index 2 is weather, although it is second in entries.
  // Its category "odd" must come through the edit unchanged.
  await user.click((await card(2)).getByRole("button", { name: "Edit" }));
  expect(screen.getByRole<HTMLInputElement>("textbox", { name: "Key" }).disabled).toBe(true);
  await user.type(screen.getByRole("textbox", { name: "Content" }), "!");
  await press("Save");
  await waitFor(() =>
    expect(sent("PUT")[0]?.[1]).toEqual({ category: "odd", key: "weather", content: "About weather!", importance: 4 }),
  );
  refusal = { status: 500 };
  await user.click((await card(0)).getByRole("button", { name: "Delete" }));
  await screen.findByText("HTTP 500");
  // A 404 means that the entry is gone already, so it leaves the list like a deleted one, whereas
  // the 500 before left it there.
  refusal = { status: 404 };
  await user.click((await card(0)).getByRole("button", { name: "Delete" }));
  await screen.findByText("2 entries");
});

it("buries nobody's words under an edit", async () => {
  render(<ChannelMemoryTab channelSlug="lab" />);
  const [card] = await screen.findAllByRole("article");
  await user.click(within(card as HTMLElement).getByRole("button", { name: "Edit" }));
  await user.type(screen.getByRole("textbox", { name: "Content" }), "!");
  // The tab isn't told of this change, so it can only come to light when the edit is saved.
  entries = entries.map((known) => (known.id === "doors" ? { ...known, content: "Locked at six" } : known));
  await press("Save");
  expect((await screen.findByRole("alert")).textContent).toMatch(/^Somebody has changed this entry meanwhile/);
  expect(sent("PUT")).toEqual([]);
  // The words stored by the other person come first and the user's own follow on the next line, so
  // neither is lost.
  expect(screen.getByRole("textbox", { name: "Content" })).toHaveProperty("value", "Locked at six\nAbout doors!");
  // Looked at, the words as they were before are a choice like any other.
  await user.clear(screen.getByRole("textbox", { name: "Content" }));
  // This is the very text with which the edit began. It must still be sent, because the stored
  // entry now says something else.
  await user.type(screen.getByRole("textbox", { name: "Content" }), "About doors");
  await press("Save");
  await waitFor(() => expect(sent("PUT")[0]?.[1]).toMatchObject({ content: "About doors" }));
});

it.each([
  ["edit", "rules", "doors"],
  ["new entry", "knowledge", "keys"],
])(
  "counts the user's own words as nobody else's when they type on while an %s is saved",
  async (kind, category, key) => {
    render(<ChannelMemoryTab channelSlug="lab" />);
    const [card] = await screen.findAllByRole("article");
    if (kind === "edit") await user.click(within(card as HTMLElement).getByRole("button", { name: "Edit" }));
    else {
      await press("Add Entry");
      await user.type(screen.getByRole("textbox", { name: "Key" }), key);
    }
    const content = screen.getByRole("textbox", { name: "Content" });
    await user.type(content, " one");
    // The answer to the PUT waits until release is called, which leaves time to type " two" while
    // the first save is under way.
    const save = held();
    refusal = { after: save.until };
    await press("Save");
    await user.type(content, " two");
    await waitFor(() => expect(sent("PUT")).toHaveLength(1));
    // From here on the engine returns what the first PUT brought. The second save then finds words
    // that differ from those the form opened with, and must know them as the user's own.
    entries = [entry(key, category, 5, { content: sent("PUT")[0]?.[1].content }), ...entries.slice(1)];
    save.release();
    // Save has to stop being busy before it is pressed again, or the second press could fall into
    // the first save.
    await waitFor(() => expect(screen.getByRole("button", { name: "Save" })).toHaveProperty("ariaBusy", null));
    await press("Save");
    await waitFor(() => expect(sent("PUT")[1]?.[1].content).toMatch(/one two$/));
    expect(screen.queryByRole("alert")).toBeNull();
  },
);

it("draws the beginning of a long entry, and gives all of it to whoever edits it", async () => {
  // 1,600 times six characters less the last space makes 9,599, far above the 1,200 that the whole
  // card may show.
  const content = "frost ".repeat(1_600).trim();
  entries = [entry("doors", "rules", 5, { content })];
  render(<ChannelMemoryTab channelSlug="lab" />);
  expect((await screen.findByRole("article")).textContent?.length).toBeLessThan(1_200);
  await press("Edit");
  expect(screen.getByRole("textbox", { name: "Content" })).toHaveProperty("value", content);
});

it("has what was being written again after a look at another tab, until it is stored or cancelled", async () => {
  const content = () => screen.getByRole("textbox", { name: "Content" });
  const { unmount } = render(<ChannelMemoryTab channelSlug="lab" />);
  const [card] = await screen.findAllByRole("article");
  await user.click(within(card as HTMLElement).getByRole("button", { name: "Edit" }));
  await user.type(content(), " and windows");
  unmount();
  // Another person changes only the importance while the tab is away. The save below must carry
  // the typed content together with the new 3, not the 12 that the edit began with.
  entries = entries.map((known) => (known.id === "doors" ? { ...known, importance: 3 } : known));
  const back = render(<ChannelMemoryTab channelSlug="lab" />);
  // There is no waiting here: the form has to be open with its draft at the first render, before
  // the list has been fetched.
  expect(content()).toHaveProperty("value", "About doors and windows");
  await press("Save");
  await waitFor(() => expect(sent("PUT")[0]?.[1]).toMatchObject({ content: "About doors and windows", importance: 3 }));
  await waitFor(() => expect(screen.queryByRole("form")).toBeNull());
  await press("Add Entry");
  await user.type(content(), "Never mind");
  await press("Cancel");
  // After Cancel the tab is mounted once more, to prove that the discarded words don't open the
  // form again.
  back.unmount();
  render(<ChannelMemoryTab channelSlug="lab" />);
  await screen.findByText("3 entries");
  expect(screen.queryByRole("form")).toBeNull();
});
