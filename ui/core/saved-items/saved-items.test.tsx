/*
 * Runs the saved items client and its button against a fake engine over real requests. Each test
 * sets the engine's answers first, then checks what was sent, what was read or what the button
 * shows. The order at the top matters: start the engine, publish its address, and only then load
 * the code under test.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, describe, expect, it } from "vitest";
import { holdRequests } from "../../personal/frame/testing/hold-requests";
import { subscribeAnnouncements } from "../look/announce";
import { type EngineAnswer, startFakeEngine } from "../session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * A static import would be evaluated before the lines above, when the engine's address is not yet
 * set.
 */
const { createSavedItem, deleteSavedItem, listSavedItems, parseSavedItem, SaveForLaterButton, updateSavedItem } =
  await import(".");
afterAll(engine.stop);

/**
 * The id holds a slash so that the path test can see it escaped; `more` overrides single fields to
 * make faulty entries.
 */
const item = (messageId: string, more: object = {}) => ({
  id: `saved/${messageId}`,
  kind: "message",
  ref: { channelSlug: "lab", messageId },
  savedAt: "2026-01-05T10:00:00Z",
  status: "in_progress",
  ...more,
});

describe("an entry from the engine", () => {
  it.each([[{ savedAt: "" }], [{ kind: "file" }], [{ status: "pending" }], [{ id: 7 }]])(
    "with %j cannot be shown",
    (fault) => expect(parseSavedItem(item("m1", fault))).toBeNull(),
  );
  it("has a name wherever it came from, and a note only with words in it", () => {
    // The blank note becomes null, the empty `traceId` and the unknown `extra` fall out of the
    // reference, and the missing source gets the general label.
    const read = parseSavedItem(item("m1", { note: "  ", ref: { messageId: "m1", traceId: "", extra: 1 } }));
    expect(read).toMatchObject({ note: null, source: { label: "Saved item" }, preview: "", ref: { messageId: "m1" } });
    expect(Object.keys(read?.ref ?? {})).toEqual(["messageId"]);
  });
});

it.each([
  [0, "limit=1"],
  [500, "limit=100"],
  [undefined, "limit=50"],
])("a page of %s is asked for as %s", async (limit, query) => {
  // The empty object has no id, so it counts as the one dropped entry; an empty cursor means that
  // no page follows.
  engine.answer([{ json: { items: [item("m1"), {}], nextCursor: "" } }]);
  expect(await listSavedItems({ limit })).toMatchObject({ nextCursor: null, dropped: 1, items: [{ kind: "message" }] });
  expect(engine.requests[0]?.path).toBe(`/api/me/saved-items?${query}`);
});

// The first two answers are successes with unusable bodies, so their 502 comes from the client.
// The last two keep the engine's status, with its own reason where it gives one.
it.each<[string, EngineAnswer, () => Promise<unknown>, object]>([
  [
    "no list",
    { json: { items: null } },
    () => listSavedItems(),
    { status: 502, message: "Unreadable saved items response" },
  ],
  [
    "no entry",
    { json: {} },
    () => createSavedItem("run", {}),
    { status: 502, message: "Unreadable saved item response" },
  ],
  [
    "a reason",
    { status: 403, json: { error: "Not yours." } },
    () => deleteSavedItem("x"),
    { status: 403, message: "Not yours." },
  ],
  ["nothing", { status: 500 }, () => deleteSavedItem("x"), { status: 500, message: "Request failed (500)" }],
])("an answer with %s fails as what it is", async (_, answer, ask, failure) => {
  engine.answer([answer]);
  await expect(ask()).rejects.toMatchObject(failure);
});

// 1500 characters are cut to the 1000 of `SAVED_ITEM_NOTE_MAX`, and blanks alone clear the note.
it.each([
  [" call back ", "call back"],
  ["   ", null],
  ["x".repeat(1500), "x".repeat(1000)],
])("sends the note %#", async (note, sent) => {
  engine.answer([{ json: { item: item("m1") } }]);
  await updateSavedItem("saved/m1", { note });
  expect(engine.requests[0]?.path).toBe("/api/me/saved-items/saved%2Fm1");
  // The whole body is compared, which also proves that a `status` nobody gave is not sent.
  expect(JSON.parse(engine.requests[0]?.body ?? "")).toEqual({ note: sent });
});

it("an answer for one message changes nothing about the next", async () => {
  // Lookups find nothing, so both messages start as not saved; anything else gets the new entry
  // for `m1`.
  engine.answer(({ method }) =>
    method === "GET" ? { json: { items: [] } } : { status: 201, json: { item: item("m1") } },
  );
  // Keeps the answer to the POST back until `finishSaving` is called, so the button can change to
  // `m2` in between.
  const finishSaving = holdRequests("POST");
  const { rerender } = render(<SaveForLaterButton kind="message" saveRef={{ messageId: "m1" }} />);
  await userEvent.click(screen.getByRole("button", { name: "Save for later" }));
  rerender(<SaveForLaterButton kind="message" saveRef={{ messageId: "m2" }} />);
  const said: string[] = [];
  subscribeAnnouncements(({ message }) => said.push(message));
  finishSaving();
  // The announcement shows that the late answer has arrived; without waiting for it, the last
  // check could pass too early.
  await waitFor(() => expect(said).toEqual(["Saved to Later"]));
  // The answer for `m1` was outdated when the lookup for `m2` began, so `m2` stays unpressed.
  expect(screen.getByRole("button", { name: "Save for later" }).ariaPressed).toBe("false");
});
