/*
 * Renders the activity feed against a fake engine and checks both what the reader sees and which
 * requests reached the engine. The modules under test are loaded only after the engine has started
 * and its address stands in a global. Each test names its answers by the end of a path, renders,
 * and then waits for text on the screen or for a count of requests. The user and the remembered
 * place are set afresh before each test, while a stored actor filter lasts until the test that
 * stored it puts it back.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// Set before the imports below, so that these modules already find the address when they are
// loaded. Static imports would be evaluated before this line.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { setUserData } = await import("../../core/session");
const { ActivityFeed } = await import("./activity-feed");
const { storeActorFilter } = await import("./actor-filter");
const { leaveActivityPlace } = await import("./activity-place");
afterAll(engine.stop);

/**
 * A row with the engine's own field names, so it passes through the real parsing. Fields in `more`
 * win over the defaults, and the subject follows the id: row "b" is about message "m-b".
 */
const row = (id: string, more: object = {}) => ({
  id,
  activity_type: "message_sent",
  actor_name: `Actor ${id}`,
  subject_type: "message",
  subject_id: `m-${id}`,
  channel_slug: "lab",
  channel_name: "lab",
  created_at: "2026-01-05T10:00:00Z",
  ...more,
});

/**
 * The last visit lies a day before the rows' `created_at`, so a mention among them counts as new.
 * The 150 mentions are more than a counter shows, which makes it read "99+".
 */
const SUMMARY = { unread: 2, lastReadAt: "2026-01-04T00:00:00Z", byCategory: { mentions: 150 } };

/** Answers by the end of the path, without its query. */
function answerWith(answers: Record<string, EngineAnswer>) {
  engine.answer(({ method, path }) => {
    // The first key wins with which method and path end. "me/activity" therefore answers the list
    // but not "me/activity/unread", and a key without a method answers to every method.
    const name = Object.keys(answers).find((key) => `${method} ${path.split("?")[0]}`.endsWith(key));
    return (name && answers[name]) || { json: {} };
  });
}
/**
 * Counts requests by whatever method. New answers start the count again: a later test sees one
 * "mark-read", calls `answerWith` and then expects none.
 */
const asked = (end: string) => engine.requests.filter(({ path }) => path.split("?")[0]?.endsWith(end)).length;

beforeEach(() => {
  setUserData({ id: "u1", name: "Jonas Ekdahl", email: "j@x.example", role: "user" });
  // The place outlives an unmounted feed, so without this the entry chosen in one test would still
  // be chosen in the next.
  leaveActivityPlace();
});

it("leads from a mention since the last visit to its message, by keyboard", async () => {
  answerWith({
    "me/activity": { json: { activities: [row("a"), row("b", { mentioned_user_ids: ["u1"], parent_id: "m-0" })] } },
    "GET /api/channels/me/activity/unread": { json: SUMMARY },
  });
  const onNavigate = vi.fn();
  const user = userEvent.setup();
  render(<ActivityFeed channelSlug="__personal__" isPersonal skin="new" onNavigate={onNavigate} />);
  const group = await screen.findByRole("group", { name: "Needs you" });
  expect(within(group).getByText("Actor b")).toBeTruthy();
  expect(screen.getByText("99+")).toBeTruthy();
  // Showing the feed is enough to mark it as read; nothing has been pressed up to here.
  await waitFor(() => expect(asked("mark-read")).toBe(1));

  screen.getByRole("listbox").focus();
  // The first ArrowDown lands on "b" although the engine sent "a" before it, because the keys
  // follow the groups on the screen and "Needs you" comes first.
  await user.keyboard("{ArrowDown}{Enter}");
  await user.click(await screen.findByRole("button", { name: "Jump to message" }));
  expect(onNavigate).toHaveBeenCalledWith("lab", "m-b", { threadRootId: "m-0" });
  screen.getByRole("region", { name: "Activity detail" }).focus();
  await user.keyboard("{Escape}");
  // The focus returns to the list a little after Escape, so it has to be waited for.
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("listbox")));
  // The user has the plain role "user", for whom the feed must not ask for anything under the
  // admin paths.
  expect(engine.requests.some(({ path }) => path.startsWith("/api/admin/"))).toBe(false);
});

it("goes on at the entry from which somebody left, until the activity is opened anew", async () => {
  answerWith({
    "me/activity": { json: { activities: ["a", "b", "c"].map((id) => row(id)) } },
    // Else what it marks as read could come in the middle of the next test.
    "activity/unread": { status: 500 },
  });
  const feed = <ActivityFeed channelSlug="__personal__" isPersonal skin="new" />;
  // Gives empty text when nothing is chosen, so the last check also holds with no selection at
  // all.
  const chosen = () => screen.queryByRole("option", { selected: true })?.textContent ?? "";
  const first = render(feed);
  await screen.findByText("Actor c");
  screen.getByRole("listbox").focus();
  await userEvent.keyboard("{ArrowDown}{ArrowDown}");
  expect(chosen()).toContain("Actor b");
  first.unmount();
  // A new mount has no state of its own from the first one; the choice of "b" comes back from the
  // remembered place.
  const second = render(feed);
  await waitFor(() => expect(chosen()).toContain("Actor b"));
  second.unmount();
  leaveActivityPlace();
  render(feed);
  await screen.findByText("Actor c");
  expect(chosen()).not.toContain("Actor b");
});

it("counts as read what arrives while its reader looks, and not what arrives behind their back", async () => {
  // The answer holds this very array, so a row put into it later is delivered with the next
  // request.
  const rows = [row("a")];
  answerWith({
    "me/activity": { json: { activities: rows } },
    "GET /api/channels/me/activity/unread": { json: SUMMARY },
  });
  // The page is said to be out of focus from the start. The first load is marked as read all the
  // same; only what arrives later depends on the reader looking.
  const focus = vi.spyOn(document, "hasFocus").mockReturnValue(false);
  render(<ActivityFeed channelSlug="__personal__" isPersonal skin="new" />);
  await waitFor(() => expect(asked("mark-read")).toBe(1));
  rows.unshift(row("b"));
  // The event makes the feed load again, while `hasFocus` still denies that anybody looks.
  window.dispatchEvent(new Event("focus"));
  await screen.findByText("Actor b");
  // With the next look it would have been told.
  const looks = asked("me/activity");
  window.dispatchEvent(new Event("focus"));
  await waitFor(() => expect(asked("me/activity")).toBeGreaterThan(looks));
  expect(asked("mark-read")).toBe(1);

  // Now the same event finds a reader who looks, and "b" is told as read with the second request.
  focus.mockReturnValue(true);
  window.dispatchEvent(new Event("focus"));
  await waitFor(() => expect(asked("mark-read")).toBe(2));
  focus.mockRestore();
});

it("doesn't count a mention as read that its filter hides", async () => {
  // The one unread mention comes from a person, which the filter "app" hides.
  const byActor = { person: { unread: 1, byCategory: { mentions: 1 } } };
  answerWith({
    "me/activity": { json: { activities: [row("a", { mentioned_user_ids: ["u1"] })] } },
    "GET /api/channels/me/activity/unread": { json: { ...SUMMARY, actorFilter: "all", byActor } },
  });
  storeActorFilter("u1", "app");
  render(<ActivityFeed channelSlug="__personal__" isPersonal skin="new" />);
  // This button belongs to the actor filter, which is drawn only once the feed knows that the
  // filter is supported.
  const everybody = await screen.findByRole("button", { name: /^All/ });
  window.dispatchEvent(new Event("focus"));
  // One request comes from opening the feed and one from the focus event, so both occasions for
  // marking have passed when the count is checked.
  await waitFor(() => expect(asked("activity/unread")).toBe(2));
  expect(asked("mark-read")).toBe(0);
  await userEvent.click(everybody);
  await waitFor(() => expect(asked("mark-read")).toBe(1));
  // The filter is stored for the user and would otherwise still hide entries in later tests.
  storeActorFilter("u1", "all");
});

it("counts a mention as read that came behind a filter, once its reader sees all", async () => {
  const withMentions = (mentions: number) => ({
    json: { ...SUMMARY, actorFilter: "all", byActor: { person: { byCategory: { mentions } } } },
  });
  // At first no mention is hidden, so even under the filter "app" the opening is marked as read.
  answerWith({
    "me/activity": { json: { activities: [row("a", { mentioned_user_ids: ["u1"] })] } },
    "GET /api/channels/me/activity/unread": withMentions(0),
  });
  storeActorFilter("u1", "app");
  render(<ActivityFeed channelSlug="__personal__" isPersonal skin="new" />);
  const everybody = await screen.findByRole("button", { name: /^All/ });
  await waitFor(() => expect(asked("mark-read")).toBe(1));
  // The mention has now come in behind the filter. The counts begin again here, so the numbers
  // below speak only of what follows its arrival.
  answerWith({
    "me/activity": { json: { activities: [row("b"), row("a", { mentioned_user_ids: ["u1"] })] } },
    "GET /api/channels/me/activity/unread": withMentions(1),
  });
  window.dispatchEvent(new Event("focus"));
  await waitFor(() => expect(asked("activity/unread")).toBe(1));
  expect(asked("mark-read")).toBe(0);
  await userEvent.click(everybody);
  window.dispatchEvent(new Event("focus"));
  await waitFor(() => expect(asked("mark-read")).toBe(1));
  storeActorFilter("u1", "all");
});

it("marks nothing as read while it does not know what was new", async () => {
  answerWith({ "me/activity": { json: { activities: [row("a")] } }, "activity/unread": { status: 500 } });
  render(<ActivityFeed channelSlug="__personal__" isPersonal skin="new" />);
  await screen.findByText("Actor a");
  await waitFor(() => expect(asked("activity/unread")).toBe(1));
  // A request that must not come cannot be waited for, so it is given 50 ms in which it would have
  // shown up.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(asked("mark-read")).toBe(0);
});

it("a refusal is told, and is neither an empty list nor a list that was read", async () => {
  // The list and the marking fail while the summary succeeds. Its 2 unread entries are what brings
  // the "Mark all read" button onto the screen.
  answerWith({
    "me/activity": { status: 500, json: { error: "The list rests." } },
    "GET /api/channels/me/activity/unread": { json: SUMMARY },
    "mark-read": { status: 500 },
  });
  const user = userEvent.setup();
  render(<ActivityFeed channelSlug="__personal__" isPersonal skin="new" />);
  expect((await screen.findByRole("alert")).textContent).toContain("The list rests.");
  expect(screen.queryByText("No activity yet")).toBeNull();
  await user.click(await screen.findByRole("button", { name: "Mark all read" }));
  expect(await screen.findByText("Could not mark all as read.")).toBeTruthy();
  // The button stays because the refused request left the entries unread, so the reader can try
  // again.
  expect(screen.getByRole("button", { name: "Mark all read" })).toBeTruthy();
});

it("keeps the keyboard in its head when the pressed button goes", async () => {
  answerWith({
    "me/activity": { json: { activities: [row("a")] } },
    "GET /api/channels/me/activity/unread": { json: SUMMARY },
  });
  render(<ActivityFeed channelSlug="__personal__" isPersonal skin="new" />);
  const button = await screen.findByRole("button", { name: "Mark all read" });
  button.focus();
  await userEvent.keyboard("{Enter}");
  // With nothing left unread the focused button is taken away. The focus must then go to something
  // in the head instead of falling back to the body.
  await waitFor(() => expect(button.isConnected).toBe(false));
  expect(screen.getByRole("banner").contains(document.activeElement)).toBe(true);
});

it("in a channel, narrows to kinds of activity in either skin", async () => {
  answerWith({ "lab/activity": { json: { activities: [row("a")], total: 7 } } });
  const user = userEvent.setup();
  const { unmount } = render(<ActivityFeed channelSlug="lab" isPersonal={false} skin="new" />);
  await user.click(await screen.findByRole("button", { name: "Members" }));
  // A pill stands for several types at once, which go to the engine in one parameter, joined by a
  // comma.
  await waitFor(() =>
    expect(engine.requests.map(({ path }) => path)).toContainEqual(
      expect.stringContaining("&types=member_joined,member_left"),
    ),
  );
  unmount();
  // Without `skin` the classic look is drawn. It shows the total of 7 in its title and keeps its
  // filters behind a button.
  render(<ActivityFeed channelSlug="lab" isPersonal={false} />);
  expect(await screen.findByText("(7)")).toBeTruthy();
  await user.click(screen.getByRole("button", { name: "Filter" }));
  await user.click(screen.getByRole("button", { name: "Pins" }));
  expect(await screen.findByRole("button", { name: "1 filters" })).toBeTruthy();
});
