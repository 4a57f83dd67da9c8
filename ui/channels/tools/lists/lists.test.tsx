/*
 * Drives the lists tab through its rendered page against a fake engine that holds one list in
 * memory. `answer` reads and changes `list`, `columns`, `items` and `views`, so a test can check
 * both what the page shows and what the engine has stored. A test sets `instead` to refuse, delay
 * or hang chosen requests before that engine handles them. The tests change this state freely, so
 * `beforeEach` builds it anew together with the storages and the session.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { afterAll, beforeEach, expect, it } from "vitest";
import {
  type EngineAnswer,
  type EngineRequest,
  held,
  startFakeEngine,
} from "../../../core/session/testing/fake-engine";
import { installFakeHost, tokenOf } from "../../../core/session/testing/fake-host";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
installFakeHost();
/**
 * Loaded dynamically because static imports are evaluated before any statement here, and the
 * engine's address and the fake host have to be in place when these modules start.
 */
const { ChannelListsTab } = await import("./tab/channel-lists-tab");
const user = await import("../../../core/session/user-auth");
const { getViewContextIds, viewContextForChannel } = await import("../../../agents/view-context");
afterAll(engine.stop);

const LISTS = "/api/channels/lab/lists";
const members = [
  { member_id: "usr_ines", member_type: "user" as const, role: "member", name: "Ines", slug: "ines" },
  { member_id: "agt_almanac", member_type: "agent" as const, role: "member", name: "almanac", slug: "almanac" },
];

type Item = { id: string; fieldValues: Record<string, unknown>; completed?: boolean; createdByType?: string };
let list: Record<string, unknown>;
let columns: Record<string, unknown>[];
let items: Item[];
let views: Record<string, unknown>[];
/** Answers before the engine does, once or as long as it gives something. */
let instead: (request: EngineRequest) => EngineAnswer | "hang" | undefined;

/**
 * A request without a body reads as an empty object, so taking fields out of it gives undefined
 * instead of a parse error.
 */
const bodyOf = ({ body }: EngineRequest) => JSON.parse(body || "{}");

/** An engine that keeps one list. */
function answer(request: EngineRequest): EngineAnswer | "hang" {
  // What `instead` gives ends the request here: a refused or delayed write never reaches `items`,
  // even where the stub answers with status 200.
  const known = instead(request);
  if (known) return known;
  const { method, path } = request;
  // `/api/channels/lab/lists/l1/items/i1` becomes `["l1", "items", "i1"]`, and the bare lists path
  // becomes an empty array.
  const rest = path.slice(LISTS.length).split("/").slice(1);
  // Has to stand before the check for an empty `rest`: this path is shorter than `LISTS`, so
  // slicing leaves nothing of it and it would be answered as the overview of lists.
  if (path === "/api/chat/almanac") return { text: "  It is warm.\n" };
  // The method is not looked at, so a POST that makes a list gets this answer too, and no list is
  // added.
  if (rest.length === 0) return { json: { lists: [{ ...list, itemCount: items.length }] } };
  if (rest.length === 1) return { json: { list: { ...list, itemCount: items.length }, columns } };
  const [, part, id] = rest;
  if (part === "items" && method === "GET") return { json: { items } };
  if (part === "items" && method === "DELETE") items = items.filter((item) => item.id !== id);
  if (part === "items" && method === "POST") {
    const item = { id: `i${items.length + 1}`, ...bodyOf(request) };
    items = [...items, item];
    return { json: { item } };
  }
  if (part === "items" && method === "PUT") {
    const { fieldValues, completed } = bodyOf(request);
    // Fields that were not sent keep their value. With `??` a sent `false` clears the check mark,
    // while a missing `completed` leaves it alone.
    const change = (item: Item) => ({
      ...item,
      completed: completed ?? item.completed,
      fieldValues: { ...item.fieldValues, ...fieldValues },
    });
    items = items.map((item) => (item.id === id ? change(item) : item));
  }
  if (part === "columns" && method === "DELETE") columns = columns.filter((column) => column["id"] !== id);
  if (part === "columns" && method === "POST") {
    const { name, columnType, options } = bodyOf(request);
    // The options arrive as a JSON string inside the JSON body and are parsed once more, so that
    // the page gets them back as a structure.
    const column = { id: `c_${name}`, name, type: columnType, ...(options && { options: JSON.parse(options) }) };
    columns = [...columns, column];
    return { json: { column } };
  }
  if (part === "views") return { json: { views } };
  // Deletions and updates end here as well, after they have changed the state above.
  return {};
}

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  user.clearUserAuth();
  user.setUserToken(tokenOf({ exp: 4e9 }));
  instead = () => undefined;
  // Built anew for each test, since some change these in place: columns are pushed to `columns`,
  // and a key is set on `list`.
  list = { id: "l1", name: "Warm stations", icon: "🐛", todoMode: true };
  columns = [
    { id: "name", name: "Station", type: "text", isPrimary: true },
    { id: "off", name: "Off by", type: "number" },
    { id: "state", name: "State", type: "select", options: [{ value: "Open", color: "blue" }, { value: "Done" }] },
  ];
  items = [
    { id: "i1", fieldValues: { name: "Kellerweg", off: 2.9, state: "Open" } },
    { id: "i2", fieldValues: { name: "Hohe Mauer", off: 2.7 }, createdByType: "agent" },
  ];
  views = [];
  engine.answer(answer);
});

/**
 * Rendering again with a higher `changes` is how a test tells the tab that somebody else has
 * changed something.
 */
const tab = (changes = 0) => (
  <ChannelListsTab channelSlug="lab" members={members} currentUserId="usr_ines" changes={changes} />
);
async function open() {
  const shown = render(tab());
  fireEvent.click(await screen.findByText("Warm stations"));
  await screen.findByRole("button", { name: "New item" });
  return shown;
}
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));
/**
 * Looks for both kinds of cell because the primary column is drawn as a row header. It throws, so
 * that a failing test names the text instead of passing null on.
 */
const cellOf = (text: string) => {
  const cell = screen.getByText(text).closest<HTMLElement>("td, th");
  if (!cell) throw new Error(`${text} stands in no cell`);
  return cell;
};
/**
 * Only opens the cell and returns its field; the caller fires the change itself. A number field
 * has the role `spinbutton`, which is why the column's name decides.
 */
function type(text: string, into: string) {
  fireEvent.click(cellOf(text));
  const field = screen.getByRole(into === "Off by" ? "spinbutton" : "textbox", { name: into });
  return field;
}
/**
 * Reads what was sent, not what was stored, so refused writes and those still waiting for an
 * answer are in it too.
 */
const changesSent = () =>
  engine.requests
    .filter(({ method, path }) => method === "PUT" && path.includes("/items/"))
    .map((request) => bodyOf(request).fieldValues);

it("saves a cell once when Enter, Tab or another press ends it, and not at all after Escape", async () => {
  await open();
  const ends: [string, (field: HTMLElement) => void][] = [
    ["with Enter", (field) => fireEvent.keyDown(field, { key: "Enter" })],
    ["by leaving it", (field) => act(() => field.blur())],
  ];
  let before = "Kellerweg";
  for (const [text, end] of ends) {
    const field = type(before, "Station");
    fireEvent.change(field, { target: { value: text } });
    end(field);
    // Checked without waiting: the new text has to show before the engine's answer is in.
    expect(cellOf(text)).toBeTruthy();
    before = text;
  }
  const field = type(before, "Station");
  fireEvent.change(field, { target: { value: "given up" } });
  fireEvent.keyDown(field, { key: "Escape" });
  expect(document.activeElement).toBe(cellOf(before));
  // Opened and left as it was: what somebody else writes there meanwhile must not be undone.
  fireEvent.keyDown(type(before, "Station"), { key: "Enter" });
  await waitFor(() => expect(items[0]?.fieldValues["name"]).toBe("by leaving it"));
  // Four edits were ended but only two writes went out, so neither Escape nor Enter over an
  // unchanged text sends anything.
  expect(changesSent()).toEqual([{ name: "with Enter" }, { name: "by leaving it" }]);
});

it("keeps the lines of a text that has several", async () => {
  items = [{ id: "i1", fieldValues: { name: "One\nTwo" } }];
  await open();
  // Testing Library folds whitespace before it compares, so the line break in the stored text
  // matches a blank here.
  const field = type("One Two", "Station");
  fireEvent.change(field, { target: { value: "One\nTwo!" } });
  // Shift and Enter must not end the edit; the plain Enter after it does.
  fireEvent.keyDown(field, { key: "Enter", shiftKey: true });
  fireEvent.keyDown(field, { key: "Enter" });
  await waitFor(() => expect(items[0]?.fieldValues["name"]).toBe("One\nTwo!"));
});

it("draws only the beginning of a long text, and lets all of it be changed", async () => {
  // 10,000 times six characters less the trimmed blank are 59,999. The whole table has to stay
  // below 1,000, yet the opened field must hold the full text, or saving would cut it.
  const text = "frost ".repeat(10_000).trim();
  items = [{ id: "i1", fieldValues: { name: text } }];
  await open();
  expect(document.querySelector("td, th[scope=row]")?.closest("table")?.textContent?.length).toBeLessThan(1000);
  const shown = screen.getByText(/^(frost ?)+$/);
  fireEvent.click(shown.closest("td, th") ?? shown);
  expect(screen.getByRole("textbox", { name: "Station" })).toHaveProperty("value", text);
});

it("draws only the beginning of what somebody has put into a cell, an option or a group's name", async () => {
  const long = "אa".repeat(5000);
  const types = ["text", "number", "date", "select", "multi_select", "user", "link", "rating"];
  // One column for each type, all with an object as options, although columns of choices otherwise
  // have an array there. The views must cope with that as well.
  columns.push(...types.map((type) => ({ id: type, name: type, type, options: { emoji: long } })));
  columns[2] = { id: "state", name: "State", type: "select", options: [{ value: long }] };
  // Each item puts one shape into every column, whatever its type: the bare string, an array with
  // it, or an object around it.
  items = [long, [long], { x: long }].map((value, index) => ({
    id: `i${index}`,
    fieldValues: Object.fromEntries(columns.map(({ id }) => [id, value])),
  }));
  // Grouping by the text column brings the long value into the names of the groups too.
  views = [{ id: "v", name: "By text", isDefault: true, groupBy: "text" }];
  await open();
  for (const view of ["Table", "Board", "Gallery"]) {
    fireEvent.click(screen.getByRole("radio", { name: view }));
    await screen.findAllByText(/^אa/);
    // The limit holds for each element's own text. The view is passed along so that a failure says
    // which one drew too much.
    expect(screen.queryAllByText((text) => text.length > 1000).length, view).toBe(0);
  }
});

it("lets the agents' chat know which list is open", async () => {
  viewContextForChannel({ slug: "lab", name: "Lab" });
  await open();
  expect(getViewContextIds()).toEqual({ channelSlug: "lab", listId: "l1" });
  press("Lists");
  // Going back to the overview has to take `listId` away, or the chat would go on naming a list
  // that is closed.
  await waitFor(() => expect(getViewContextIds()).toEqual({ channelSlug: "lab" }));
});

it("keeps what is typed when the cell goes away under it", async () => {
  const shown = await open();
  fireEvent.change(type("Kellerweg", "Station"), { target: { value: "Half a sen" } });
  // No key has ended the edit, so the text must be saved because the cell goes away.
  shown.unmount();
  await waitFor(() => expect(items[0]?.fieldValues["name"]).toBe("Half a sen"));
});

it("puts back what the engine refuses, says so, and sends it again on demand", async () => {
  await open();
  // Only writes are refused. Reading still goes to the engine, so the page can load the items as
  // they are stored.
  instead = ({ method }) => (method === "PUT" ? { status: 500, json: { error: "The disk is full." } } : undefined);
  const field = type("Kellerweg", "Station");
  fireEvent.change(field, { target: { value: "A long text about the cellar" } });
  fireEvent.keyDown(field, { key: "Enter" });
  expect(cellOf("A long text about the cellar")).toBeTruthy();
  expect(await screen.findByText(/The disk is full. Not saved: “A long text about the cellar”/)).toBeTruthy();
  // The refused value no longer covers the item, so the loaded one shows again without being
  // written back.
  expect(cellOf("Kellerweg")).toBeTruthy();
  instead = () => undefined;
  press("Try again");
  await waitFor(() => expect(items[0]?.fieldValues["name"]).toBe("A long text about the cellar"));
  expect(screen.queryByText(/Not saved/)).toBeNull();
});

it("has what the engine did not get at hand after a new start, and an unfinished item too", async () => {
  const before = await open();
  instead = ({ method }) => (method === "PUT" ? { status: 500 } : undefined);
  // The two rows end differently: Enter sends the first text, which is refused, while F5 does not
  // finish the second, so that it exists only as a kept value.
  for (const [text, end] of [
    ["Kellerweg", "Enter"],
    ["Hohe Mauer", "F5"],
  ] as const) {
    const field = type(text, "Station");
    fireEvent.change(field, { target: { value: `${text}, row 3` } });
    fireEvent.keyDown(field, { key: end });
  }
  press("New item");
  // The cell of the second row may still be open under the same name, so the last field is taken,
  // which belongs to the new item.
  fireEvent.change(screen.getAllByRole("textbox", { name: "Station" }).at(-1) as HTMLElement, {
    target: { value: "Ritterpfad" },
  });
  await screen.findByText(/Not saved/);
  // The program ends without a word to its pages.
  const stored = { ...localStorage };
  before.unmount();
  user.clearUserAuth();
  user.setUserToken(tokenOf({ exp: 4e9 }));
  // The copy was made before unmounting. Putting it back overwrites whatever the unmount and the
  // change of session have done to the storage.
  Object.assign(localStorage, stored);
  instead = () => undefined;
  render(tab());
  fireEvent.click(await screen.findByText("Warm stations"));
  expect(await screen.findByDisplayValue("Ritterpfad")).toBeTruthy();
  expect(await screen.findByText(/Not saved: “Kellerweg, row 3”, “Hohe Mauer, row 3”/)).toBeTruthy();
  press("Try again");
  await waitFor(() =>
    expect(items.map(({ fieldValues }) => fieldValues["name"])).toEqual(["Kellerweg, row 3", "Hohe Mauer, row 3"]),
  );
  // `forgetValue` passes null instead of an empty array when the last entry goes, so the key
  // itself disappears.
  await waitFor(() => expect(localStorage.getItem("qor:list-unsaved:lab:l1")).toBeNull());
});

// Both changes are made before either is answered. What must remain is the newest accepted value:
// with C refused and B taken over it is B, although C was written later, and with both refused it
// is the loaded text.
it.each([
  { name: "both refused", refused: ["B", "C"], shown: "Kellerweg" },
  { name: "the last stored", refused: ["B"], shown: "C" },
  { name: "the first stored", refused: ["C"], shown: "B" },
])("shows what the engine holds after two quick changes, $name", async ({ refused, shown }) => {
  await open();
  const typed = held();
  instead = (request) => {
    if (request.method !== "PUT") return undefined;
    // This stub stores nothing, so `items` still says “Kellerweg”. An accepted B or C can only
    // show because the page takes it over from its own write.
    return { status: refused.includes(bodyOf(request).fieldValues.name) ? 409 : 200, after: typed.until };
  };
  let before = "Kellerweg";
  for (const text of ["B", "C"]) {
    const field = type(before, "Station");
    fireEvent.change(field, { target: { value: text } });
    fireEvent.keyDown(field, { key: "Enter" });
    before = text;
  }
  expect(cellOf("C")).toBeTruthy();
  typed.release();
  await waitFor(() => expect(changesSent()).toHaveLength(2));
  // Where C is accepted it already shows before any answer, so checking at once would prove
  // nothing. The pause lets both answers take effect first.
  await act(() => new Promise((wait) => setTimeout(wait, 100)));
  await waitFor(() => expect(cellOf(shown)).toBeTruthy());
});

it("sends the newer text of a cell after the older one, or at once when the page goes", async () => {
  await open();
  const stored = held();
  instead = ({ method }) => (method === "PUT" ? { status: 200, after: stored.until } : undefined);
  const write = (before: string, text: string) => {
    const field = type(before, "Station");
    fireEvent.change(field, { target: { value: text } });
    fireEvent.keyDown(field, { key: "Enter" });
  };
  write("Kellerweg", "Older");
  write("Older", "Newer");
  await act(() => new Promise((wait) => setTimeout(wait, 60)));
  // The older write is still held back without an answer, and the pause has given the newer one
  // time to go out wrongly. Two writes under way at once could be stored in the wrong order.
  expect(changesSent()).toEqual([{ name: "Older" }]);
  // A page that goes cannot wait for the answer, so the newer text has to leave now, although the
  // older one is still open.
  act(() => void window.dispatchEvent(new Event("pagehide")));
  await waitFor(() => expect(changesSent().at(-1)).toEqual({ name: "Newer" }));
  stored.release();
});

it("takes in what others change under an open cell, and keeps their text when one is saved over it", async () => {
  const shown = await open();
  const field = type("Kellerweg", "Station");
  fireEvent.change(field, { target: { value: "Mine" } });
  // Three changes at once: `i1` has a new name and number, `i2` is gone and `i3` is new. The name
  // clashes with the open edit, the number does not.
  items = [
    { id: "i1", fieldValues: { name: "Theirs", off: 1.1 } },
    { id: "i3", fieldValues: { name: "Ritterpfad" } },
  ];
  shown.rerender(tab(1));
  await screen.findByText("1.1");
  // The very same element, not just an equal one: a field that was built anew would lose the
  // cursor and the focus.
  expect(screen.getByRole("textbox", { name: "Station" })).toBe(field);
  fireEvent.keyDown(field, { key: "Enter" });
  expect(await screen.findByText("Ritterpfad")).toBeTruthy();
  await waitFor(() => expect(items[0]?.fieldValues["name"]).toBe("Mine"));
  expect(screen.getByText(/somebody else wrote there meanwhile: “Theirs”/)).toBeTruthy();
  // This is a write of its own, which puts the overwritten text back into the engine.
  press("Use theirs");
  await waitFor(() => expect(items[0]?.fieldValues["name"]).toBe("Theirs"));
});

it("shows what somebody else wrote into the same cell at the same moment", async () => {
  await open();
  // Here only the engine knows of the clash. The page still holds “Kellerweg” and learns of the
  // other text from `overtaken` in the answer.
  instead = ({ method }) => (method === "PUT" ? { json: { overtaken: { name: "Theirs" } } } : undefined);
  const field = type("Kellerweg", "Station");
  fireEvent.change(field, { target: { value: "Mine" } });
  fireEvent.keyDown(field, { key: "Enter" });
  expect(await screen.findByText(/somebody else wrote there meanwhile: “Theirs”/)).toBeTruthy();
  // The write carries the value from which the edit started, so that the engine can compare it
  // with what it holds.
  expect(bodyOf(engine.requests.at(-1) as EngineRequest).before).toEqual({ name: "Kellerweg" });
});

it("keeps what others have written where a refused text is sent again", async () => {
  const shown = await open();
  instead = ({ method }) => (method === "PUT" ? { status: 500 } : undefined);
  const field = type("Kellerweg", "Station");
  fireEvent.change(field, { target: { value: "Mine" } });
  fireEvent.keyDown(field, { key: "Enter" });
  await screen.findByText(/Not saved: “Mine”/);
  instead = () => undefined;
  items = [{ id: "i1", fieldValues: { name: "Theirs" } }];
  shown.rerender(tab(1));
  await screen.findByText("Theirs");
  // The edit began at “Kellerweg” but the cell now holds “Theirs”. Sending again therefore
  // overwrites somebody's text, which must be offered just as after a first save.
  press("Try again");
  await waitFor(() => expect(items[0]?.fieldValues["name"]).toBe("Mine"));
  expect(screen.getByText(/somebody else wrote there meanwhile: “Theirs”/)).toBeTruthy();
});

it("takes away an item that somebody else has deleted once a change of it is refused", async () => {
  await open();
  items = items.slice(1);
  // `changes` stays at 0, so nobody tells the tab about the deletion. The refusal is its only sign
  // that the row has to go.
  instead = ({ method }) => (method === "PUT" ? { status: 404, json: { error: "There is no such item." } } : undefined);
  const field = type("Kellerweg", "Station");
  fireEvent.change(field, { target: { value: "Kellerweg 14" } });
  fireEvent.keyDown(field, { key: "Enter" });
  expect(await screen.findByText(/There is no such item. Not saved: “Kellerweg 14”/)).toBeTruthy();
  await waitFor(() => expect(screen.getAllByRole("rowheader")).toHaveLength(1));
});

it("leaves the arrows to the open list of a choice", async () => {
  await open();
  fireEvent.click(cellOf("Open"));
  // The combobox has to be there still on the next line, so this key must not be taken for a move
  // to another cell.
  fireEvent.keyDown(screen.getByRole("option", { name: "Open" }), { key: "ArrowDown" });
  fireEvent.change(screen.getByRole("combobox", { name: "State" }), { target: { value: "Done" } });
  await waitFor(() => expect(items[0]?.fieldValues["state"]).toBe("Done"));
});

it("deletes one item for each press of a key, however long it is held", async () => {
  await open();
  const [first] = screen.getAllByRole("button", { name: "Delete item" });
  // `fireEvent` returns false when a handler has prevented the default. The first press may still
  // become a click on the button, the repeated one may not, or holding the key would delete one
  // row after another.
  const presses = [{}, { repeat: true }].map((held) => first && fireEvent.keyDown(first, { key: "Enter", ...held }));
  expect(presses).toEqual([true, false]);
});

it("brings an item back whose deletion was refused", async () => {
  await open();
  instead = ({ method }) => (method === "DELETE" ? { status: 403, json: { error: "Only members may." } } : undefined);
  const [first] = screen.getAllByRole("button", { name: "Delete item" });
  if (first) fireEvent.click(first);
  // The row goes at once, before the refusal can have arrived.
  expect(screen.queryByText("Kellerweg")).toBeNull();
  expect(await screen.findByText(/Only members may./)).toBeTruthy();
  const rows = screen.getAllByRole("row").map(({ textContent }) => textContent);
  // The first row is the header, so this is the first item: it comes back to its old place and not
  // to the end.
  expect(rows[1]).toContain("Kellerweg");
});

it("moves no line under the pointer that ends an edit", async () => {
  await open();
  fireEvent.click(screen.getByRole("button", { name: /^Station/ }));
  const names = () => screen.getAllByRole("rowheader").map(({ textContent }) => textContent);
  expect(names()).toEqual(["Hohe MauerAI", "Kellerweg"]);
  const field = type("Hohe Mauer", "Station");
  fireEvent.change(field, { target: { value: "Zur Mauer" } });
  fireEvent.pointerDown(cellOf("Kellerweg"));
  act(() => field.blur());
  // “Zur Mauer” belongs after “Kellerweg” now, but the order holds while the pointer is down. If
  // the rows moved in between, the press would end on a different one.
  expect(names()).toEqual(["Zur MauerAI", "Kellerweg"]);
  fireEvent.pointerUp(cellOf("Kellerweg"));
  await waitFor(() => expect(names()).toEqual(["Kellerweg", "Zur MauerAI"]));
});

it("shows an item and leaves the keyboard at the way to the next one as soon as it is made, however slow the list is", async () => {
  await open();
  // No reload can finish, so the new row has to come from the answer to the POST alone.
  instead = ({ method }) => (method === "GET" ? "hang" : undefined);
  press("New item");
  const field = screen.getByRole("textbox", { name: "Station" });
  act(() => field.focus());
  fireEvent.change(field, { target: { value: "Ritterpfad" } });
  fireEvent.keyDown(field, { key: "Enter" });
  await waitFor(() => expect(document.activeElement?.textContent).toBe("New item"));
  expect(cellOf("Ritterpfad")).toBeTruthy();
});

it("has an agent fill a cell, and does not take a refused answer for a stored one", async () => {
  columns.push({
    id: "words",
    name: "Words",
    type: "ai",
    options: { promptTemplate: "{{ station }}: {{Off by}} {{nobody}}", agentSlug: "almanac", model: "m1" },
  });
  await open();
  // Only storing fails; the agent itself answers. The cell must show the error and not the text
  // that was never saved.
  instead = ({ method }) => (method === "PUT" ? { status: 500, json: { error: "Later" } } : undefined);
  const run = () => {
    const [first] = screen.getAllByRole("button", { name: "Run" });
    if (first) fireEvent.click(first);
  };
  run();
  expect(await screen.findByText("Later")).toBeTruthy();
  // `{{ station }}` finds “Station” despite its blanks and small letter, `{{Off by}}` gives 2.9,
  // and the unknown `{{nobody}}` gives nothing, which leaves the blank at the end.
  expect(bodyOf(engine.requests.filter(({ path }) => path.startsWith("/api/chat"))[0] as EngineRequest)).toEqual({
    message: "Kellerweg: 2.9 ",
  });
  instead = () => undefined;
  press("Retry");
  expect(await screen.findByText("It is warm.")).toBeTruthy();
  expect(items[0]?.fieldValues["words"]).toMatchObject({ result: "It is warm.", status: "done", model: "m1" });
});

it("keeps an arrangement without columns that are gone", async () => {
  localStorage.setItem(
    "qor:listview:lab:l1",
    JSON.stringify({
      filters: [{ columnId: "gone", operator: "eq", value: "x" }],
      hiddenColumns: ["gone"],
      sort: { columnId: "off", dir: "asc" },
    }),
  );
  await open();
  const names = () => screen.getAllByRole("rowheader").map(({ textContent }) => textContent);
  // If the filter on the missing column still applied, no row would match it. The sort is kept:
  // 2.7 comes before 2.9.
  expect(names()).toEqual(["Hohe MauerAI", "Kellerweg"]);
  press("Fields");
  fireEvent.click(screen.getByRole("checkbox", { name: "State" }));
  // What is written back has lost both mentions of the missing column, and the single sort object
  // has become an array.
  expect(JSON.parse(localStorage.getItem("qor:listview:lab:l1") ?? "")).toEqual({
    ...{ filters: [], hiddenColumns: ["state"], sort: [{ columnId: "off", dir: "asc" }], groupBy: null },
  });
});

it("opens in the default view, and stays as it is arranged while somebody looks at the board", async () => {
  views = [{ id: "v1", name: "By name", isDefault: true, sortBy: [{ columnId: "name", direction: "asc" }] }];
  await open();
  const names = () => screen.getAllByRole("rowheader").map(({ textContent }) => textContent);
  await waitFor(() => expect(names()).toEqual(["Hohe MauerAI", "Kellerweg"]));
  press("Reset");
  for (const name of ["Board", "Table"]) fireEvent.click(screen.getByRole("radio", { name }));
  await screen.findByRole("button", { name: "New item" });
  // Reset has taken the default view's sort away, leaving the engine's order. Switching to the
  // board and back must not apply that view again; only opening the list anew does.
  expect(names()).toEqual(["Kellerweg", "Hohe MauerAI"]);
  press("Lists");
  fireEvent.click(await screen.findByText("Warm stations"));
  await waitFor(() => expect(names()).toEqual(["Hohe MauerAI", "Kellerweg"]));
});

it("can take away an agent that has left the channel", async () => {
  list["triggerAgentId"] = "agt_gone";
  await open();
  press("Trigger · on");
  const agent = screen.getByRole<HTMLSelectElement>("combobox", { name: "On item change, run:" });
  // The agent is not among `members`. A select can only have a value for which it has an option,
  // so the tab must add one for it.
  expect(agent.value).toBe("agt_gone");
  fireEvent.change(agent, { target: { value: "" } });
  expect(await screen.findByText("Trigger cleared")).toBeTruthy();
  const [sent] = engine.requests.filter(({ path }) => path.endsWith("/trigger"));
  // The empty choice is sent as null, not as an empty string.
  expect(sent && bodyOf(sent)).toEqual({ trigger_agent_id: null });
});

it("adds a column with its options, however they were written", async () => {
  await open();
  press("Columns");
  const dialog = within(screen.getByRole("dialog", { name: "Manage Columns" }));
  fireEvent.change(dialog.getByRole("textbox", { name: "New column's name" }), { target: { value: "Step" } });
  fireEvent.change(dialog.getByRole("combobox", { name: "Type" }), { target: { value: "select" } });
  fireEvent.change(dialog.getByRole("textbox", { name: "Options" }), { target: { value: "Open, Done, ,Open" } });
  fireEvent.click(dialog.getByRole("button", { name: "Add Column" }));
  // The second press comes before the first is answered and must not add another column: three at
  // the start and one new make the four checked below.
  fireEvent.click(dialog.getByRole("button", { name: "Add Column" }));
  expect(await dialog.findByText("Step")).toBeTruthy();
  // Of “Open, Done, ,Open” the blank entry and the repeated one are dropped, and the rest is
  // trimmed.
  expect(columns.at(-1)?.["options"]).toEqual([
    { value: "Open", color: "gray" },
    { value: "Done", color: "gray" },
  ]);
  expect(columns).toHaveLength(4);
});

it("adds a column of choices below the table, with something to choose", async () => {
  await open();
  press("Add column");
  fireEvent.change(screen.getByRole("textbox", { name: "Column name" }), { target: { value: "Step" } });
  fireEvent.change(screen.getByRole("combobox", { name: "Type" }), { target: { value: "select" } });
  fireEvent.change(screen.getByRole("textbox", { name: "Options" }), { target: { value: "Open" } });
  press("Add");
  await screen.findByRole("columnheader", { name: /Step/ });
  expect(columns.at(-1)?.["options"]).toEqual([{ value: "Open", color: "gray" }]);
});

it("makes a list of a template, once, and keeps the form when that fails", async () => {
  render(tab());
  await screen.findByText("Warm stations");
  press("New List");
  press(/Bug Tracker/);
  const name = screen.getByRole<HTMLInputElement>("textbox", { name: "List name" });
  expect(name.value).toBe("Bug Tracker");
  fireEvent.change(name, { target: { value: " Faults " } });
  // The answer carries no `error`, so the form has to show its own message.
  instead = ({ method }) => (method === "POST" ? { status: 400, json: {} } : undefined);
  press("Create List");
  expect(await screen.findByText("Failed to create list")).toBeTruthy();
  instead = () => undefined;
  // Pressed again without filling anything in, so the name and the template must have survived the
  // failure. The name is sent without the blanks around it.
  press("Create List");
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  const made = engine.requests.filter(({ method, path }) => method === "POST" && path === LISTS);
  expect(made.map(bodyOf).at(-1)).toEqual({ name: "Faults", template: "bug_tracker" });
});
