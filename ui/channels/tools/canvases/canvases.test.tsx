/*
 * Runs the canvases tab as a user would, against a fake engine that keeps its canvases in
 * `stored`. Each test starts with "Plan" and "Notes"; `next` makes a request fail, break off or
 * wait, and `others` changes a canvas behind the tab's back. Results are read from the screen,
 * from `stored` and from the drafts in `localStorage`.
 */
import { cleanup, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, held, startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
/**
 * Imported only now, because a static import would be evaluated before the engine's address is
 * set.
 */
const { ChannelCanvasesTab } = await import("./channel-canvases-tab");

const PATH = "/api/channels/lab/canvases";
const canvas = (id: string, title: string, content: string) => ({
  ...{ id, title, content, last_edited_by: "ines", last_edited_by_type: "user" },
  updated_at: "2026-01-02T08:00:00.000Z",
});
type Stored = ReturnType<typeof canvas>;

/** What the engine has, and how it answers a request that is to go wrong or to wait. */
let stored: Stored[];
/**
 * Undefined leaves the usual answer. An answer without `after` or "drop" replaces it, and the
 * engine's state stays as it is. With `after` the usual work is done at once and just the answer
 * waits.
 */
let next: ((method: string, path: string) => EngineAnswer | "drop" | undefined) | null;
/**
 * Makes each `updated_at` a new one, such as "save 1" and then "by others 2", so that a save based
 * on an older text is noticed.
 */
let saves: number;

beforeEach(() => {
  stored = [canvas("a", "Plan", "one\ntwo\nthree"), canvas("b", "Notes", "b text")];
  next = null;
  saves = 0;
  engine.answer(({ method, path, body }) => {
    const given = next?.(method, path);
    if (given === "drop" || (given && !given.after)) return given;
    const wait = { after: given?.after };
    const sent = body ? JSON.parse(body) : {};
    if (path === PATH && method === "GET") return { json: { canvases: stored } };
    if (path === PATH) {
      // With two canvases stored the new id is "new2". The content starts empty whatever was sent,
      // so text can only get in through a later PUT.
      const made = canvas(`new${stored.length}`, sent.title, "");
      stored = [made, ...stored];
      return { json: { canvas: made }, ...wait };
    }
    const known = stored.find(({ id }) => path === `${PATH}/${id}`);
    if (!known) return { status: 404 };
    // A DELETE goes on to the next line and is answered with the canvas that was removed.
    if (method === "DELETE") stored = stored.filter(({ id }) => id !== known.id);
    if (method !== "PUT") return { json: { canvas: known }, ...wait };
    // The same rule that `canvasKeeper` relies on: a save based on an outdated text is refused and
    // gets the current canvas back.
    if (sent.base_updated_at !== known.updated_at) return { status: 409, json: { canvas: known } };
    const { title, content } = sent;
    const saved = { ...known, title, content, updated_at: `save ${++saves}` };
    stored = stored.map((one) => (one.id === known.id ? saved : one));
    return { json: { canvas: saved }, ...wait };
  });
});
/**
 * The new `updated_at` matters as much as the content: without it the next save would overwrite
 * this text and not be refused.
 */
const others = (id: string, content: string) => {
  stored = stored.map((one) => (one.id === id ? { ...one, content, updated_at: `by others ${++saves}` } : one));
};

// Without pauses: an answer that came between two keys would change what the second one means.
const user = userEvent.setup({ delay: null });
const members = [{ member_id: "ines", member_type: "user" as const, role: "", name: "Ines", slug: "ines" }];
/**
 * Isn't emptied between tests, which works as long as a single test shares something.
 */
const shared: string[] = [];
/**
 * A different number of `changes` tells the tab that something has happened in the channel; tests
 * pass it by rendering again.
 */
const tabAfter = (changes: number) => (
  <ChannelCanvasesTab
    channelSlug="lab"
    members={members}
    skin="new"
    onShareToChannel={(text) => shared.push(text)}
    changes={changes}
  />
);
const openTab = () => render(tabAfter(0));
const press = async (name: string | RegExp) => user.click(await screen.findByRole("button", { name }));
/**
 * The name of a row goes on after the title with age and editor, so titles are given as patterns
 * such as /^Plan/.
 */
const edit = async (title: RegExp) => {
  await press(title);
  await user.click(await screen.findByRole("radio", { name: "Edit" }));
  return screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Markdown" });
};
/** The answer to the question on screen. */
const answer = async (name: string) =>
  user.click(within(await screen.findByRole("dialog")).getByRole("button", { name }));
const contentOf = (id: string) => stored.find((one) => one.id === id)?.content;
const draftOf = (id: string) => localStorage.getItem(`canvas-draft:${id}`);

it("keeps what is typed while a save runs, and counts it as unsaved", async () => {
  openTab();
  const field = await edit(/^Plan/);
  await user.type(field, " four");
  const save = held();
  // Holds back the answer to the save until `release`, which leaves time to type " five" while it
  // runs.
  next = (method) => (method === "PUT" ? { after: save.until } : undefined);
  await press("Save");
  await user.type(field, " five");
  save.release();
  // The save carries the text as it was when the button was pressed, without " five".
  await waitFor(() => expect(contentOf("a")).toBe("one\ntwo\nthree four"));
  await screen.findByRole("button", { name: "Save" });
  expect(field.value).toBe("one\ntwo\nthree four five");
  expect(screen.getByText("· unsaved draft")).toBeTruthy();
  expect(draftOf("a")).toContain("four five");
  // Works only if the first answer has become the new base. With the old `updated_at` the engine
  // would refuse it.
  await press("Save");
  await screen.findByText(/three four five/);
  expect(screen.queryByText("· unsaved draft")).toBeNull();
  expect(draftOf("a")).toBeNull();
});

// Never switches to "Edit": the button has to appear because of the title alone, and to go away
// once it is stored.
it("offers to save a title that was changed while reading", async () => {
  openTab();
  await press(/^Plan/);
  await user.type(await screen.findByRole("textbox", { name: "Title" }), " B");
  await press("Save");
  await waitFor(() => expect(stored.find(({ id }) => id === "a")?.title).toBe("Plan B"));
  await waitFor(() => expect(screen.queryByRole("button", { name: "Save" })).toBeNull());
});

it('has the keys in the text once "Edit" was clicked', async () => {
  openTab();
  const field = await edit(/^Plan/);
  // Types wherever the focus is, while `user.type` would click the field first and hide a missing
  // focus.
  await user.keyboard("zero ");
  expect(field.value).toContain("zero ");
});

it("stays with the canvas that was opened while another one was saved", async () => {
  openTab();
  await user.type(await edit(/^Plan/), "!");
  const save = held();
  next = (method) => (method === "PUT" ? { after: save.until } : undefined);
  await press("Save");
  await press("← Canvas");
  await press(/^Notes/);
  await screen.findByText("b text");
  save.release();
  // The draft disappears once the answer to the save has been dealt with. Only after that does it
  // mean something that "Notes" is still on screen.
  await waitFor(() => expect(draftOf("a")).toBeNull());
  expect(screen.getByText("b text")).toBeTruthy();
});

it("opens the canvas that was pressed last, however late another one comes", async () => {
  openTab();
  const late = held();
  // Only the request for "Plan" waits, so "Notes" overtakes it although it was pressed later.
  next = (_, path) => (path.endsWith("/a") ? { after: late.until } : undefined);
  await press(/^Plan/);
  await press(/^Notes/);
  await screen.findByText("b text");
  late.release();
  // Nothing on screen is meant to change, so there is nothing to wait for but time in which the
  // late answer could do harm.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(screen.getByText("b text")).toBeTruthy();
});

it("shows a draft over the newer text, until it is discarded", async () => {
  // Bare text and not JSON: `parseDraft` takes the whole string as content and the title from the
  // canvas.
  localStorage.setItem("canvas-draft:a", "Monday's text");
  openTab();
  await press(/^Plan/);
  await screen.findByText("Monday's text");
  await press("Discard draft");
  await answer("Discard draft");
  await screen.findByText(/one\s+two\s+three/);
  expect([screen.queryByText("· unsaved draft"), draftOf("a")]).toEqual([null, null]);
});

it("puts the changes of two people together, and asks where both changed one line", async () => {
  openTab();
  const field = await edit(/^Plan/);
  await user.type(field, " of mine");
  // Line one is theirs and line three is mine. The save is refused, the texts are merged without a
  // clash, and the result is stored without another press.
  others("a", "ONE\ntwo\nthree");
  await press("Save");
  await waitFor(() => expect(contentOf("a")).toBe("ONE\ntwo\nthree of mine"));

  // Saving has led back to "View", so the text field is a new element and has to be looked up
  // again.
  await user.click(await screen.findByRole("radio", { name: "Edit" }));
  const again = screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Markdown" });
  await user.type(again, "!");
  others("a", "ONE\ntwo\nthree of theirs");
  await press("Save");
  expect((await screen.findByRole("alert")).textContent).toMatch(/^Ines changed the same lines/);
  // Both versions of line three stand below each other, theirs first, and the engine still has
  // only theirs until the user saves again.
  expect(again.value).toBe("ONE\ntwo\nthree of theirs\nthree of mine!");
  expect(contentOf("a")).toBe("ONE\ntwo\nthree of theirs");
  await press("Save");
  await waitFor(() => expect(contentOf("a")).toBe("ONE\ntwo\nthree of theirs\nthree of mine!"));
});

it("keeps the text of a canvas that somebody else deletes, also after leaving it", async () => {
  const tab = openTab();
  await user.type(await edit(/^Plan/), " four");
  stored = stored.filter(({ id }) => id !== "a");
  await press("Save");
  await screen.findByRole("button", { name: "Save as new canvas" });
  expect(screen.getByRole("alert").textContent).toMatch(/^This canvas was deleted meanwhile/);
  // Mounting anew loses all state in memory, so the text can only come back from the draft.
  tab.unmount();
  openTab();
  await press(/^Plan.*deleted · unsaved draft/);
  // A refused creation must leave the draft in place, or the second attempt would have nothing to
  // save.
  next = (method) => (method === "POST" ? { status: 403 } : undefined);
  await press("Save as new canvas");
  await screen.findByText("Could not create canvas (403).");
  next = null;
  await press("Save as new canvas");
  await waitFor(() => expect(stored[0]).toMatchObject({ title: "Plan", content: "one\ntwo\nthree four" }));
  // Neither the draft of the deleted canvas nor one for its successor may be left.
  await waitFor(() => expect(Object.keys(localStorage)).toEqual([]));
});

it("shows what others make, write and delete, and leaves what is half written", async () => {
  const { rerender } = openTab();
  await screen.findByText("Plan");
  stored = [...stored, canvas("c", "Made by Ben", "")];
  rerender(tabAfter(1));
  await screen.findByText("Made by Ben");
  await press(/^Notes/);
  await screen.findByText("b text");
  others("b", "newer text");
  // Nothing has been typed yet, so the open canvas simply takes over the newer text.
  rerender(tabAfter(2));
  await screen.findByText("newer text");
  await user.click(screen.getByRole("radio", { name: "Edit" }));
  const field = screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Markdown" });
  await user.type(field, " and mine");
  // Now there is a draft, so the deletion must leave the field alone and change only what saving
  // offers.
  stored = stored.filter(({ id }) => id !== "b");
  rerender(tabAfter(3));
  await screen.findByRole("button", { name: "Save as new canvas" });
  expect(field.value).toBe("newer text and mine");
});

it("goes on from a save that arrived though its answer was lost", async () => {
  openTab();
  const field = await edit(/^Plan/);
  await user.type(field, "{Enter}four");
  next = (method) => {
    if (method !== "PUT") return undefined;
    // The engine has taken in "four" and somebody has changed line one since, but the tab never
    // hears of it.
    others("a", "ONE\ntwo\nthree\nfour");
    return "drop";
  };
  await press("Save");
  await screen.findByRole("alert");
  next = null;
  await user.type(field, " and five");
  await press("Save");
  // The text sent before must be recognised as the user's own. Compared with the old base alone,
  // "four" and "four and five" would be two different additions at the same place and clash.
  await waitFor(() => expect(contentOf("a")).toBe("ONE\ntwo\nthree\nfour and five"));
});

it("keeps what is typed while a deleted canvas is saved as a new one", async () => {
  openTab();
  const field = await edit(/^Plan/);
  await user.type(field, " four");
  stored = stored.filter(({ id }) => id !== "a");
  await press("Save");
  const save = held();
  next = (method) => (method === "POST" ? { after: save.until } : undefined);
  await press("Save as new canvas");
  await user.type(field, " five");
  save.release();
  await screen.findByText(/three four five/);
  await screen.findByText("· unsaved draft");
  // What was typed during the saving now belongs to the new canvas. Its id is "new1" here, as one
  // canvas was left when it was made.
  expect(Object.keys(localStorage)).toEqual([`canvas-draft:${stored[0]?.id}`]);
});

it.each([
  [{ status: 500 }, "Save failed — your changes are kept locally."],
  ["drop" as const, "Network error — your changes are kept locally."],
])("stays in the text after a failed save (%#)", async (answer, words) => {
  openTab();
  const field = await edit(/^Plan/);
  await user.type(field, " four");
  next = (method) => (method === "PUT" ? answer : undefined);
  await press("Save");
  expect((await screen.findByRole("alert")).textContent).toBe(words);
  expect([field.value, draftOf("a") !== null]).toEqual(["one\ntwo\nthree four", true]);
  // Five strokes take away " four". The text equals the stored one again, so no draft may remain.
  await user.type(field, "{Backspace>5/}");
  expect(draftOf("a")).toBeNull();
});

it("creates one canvas with a title, shares it, and deletes it after a question", async () => {
  openTab();
  await press("New canvas");
  // Blanks alone create nothing. They stay in the field before the real title and are trimmed off
  // when it is sent.
  await user.keyboard("  {Enter}");
  next = (method) => (method === "POST" ? { status: 403 } : undefined);
  await user.keyboard("Who wakes whom{Enter}");
  await screen.findByText("Could not create canvas (403).");
  // The tab is taken down after the refusal, so the title that Enter sends later must have been
  // kept outside the component.
  cleanup();
  openTab();
  await press("New canvas");
  next = null;
  // The second Enter comes while the first request may still run and must not make a second
  // canvas.
  await user.keyboard("{Enter}{Enter}");
  await screen.findByText("This canvas is empty. Switch to Edit to start writing.");
  expect(stored.filter(({ title }) => title === "Who wakes whom")).toHaveLength(1);
  await press("Share to channel");
  expect(shared).toEqual(["📄 Canvas: **Who wakes whom**"]);
  // The failure is shown inside the question, which stays open and can be answered once more.
  next = (method) => (method === "DELETE" ? { status: 500, json: { error: "Not now." } } : undefined);
  await press("Delete");
  await answer("Delete");
  await screen.findByText("Not now.");
  next = null;
  await answer("Delete");
  await screen.findByRole("button", { name: /^Notes/ });
  expect(screen.queryByRole("button", { name: /^Who wakes/ })).toBeNull();
});
