/*
 * Tests the inbox as a user meets it, against a fake engine that answers its requests, and the
 * wording of times by direct calls. The engine's answers come from variables that are reset before
 * each test and read again at every request, so a test can change them midway. Holding back the
 * list shows whether a change appears from local state alone. What was sent is read from the
 * requests that the engine has recorded.
 */
import { act, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// Has to be set before the imports below. Those are dynamic because static ones would run first,
// and a module that reads the address while loading would not find it.
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { ChannelConversationsInbox } = await import("./channel-conversations-inbox");
const { formatConversationAge, formatConversationSpan } = await import("./conversation-rules");

/**
 * Whatever is given in more is spread last and wins over the defaults. There is no lastReplyAt
 * unless a test adds one, so age and order go by createdAt.
 */
const topic = (id: string, createdAt: string, more: object = {}) => ({
  ...{ id, title: `About ${id}`, status: "active", source: "web", tags: [] as string[], pinned: false },
  ...{ authorName: "Ines", authorType: "user", content: `Words on ${id}`, createdAt, replyCount: 0 },
  ...{ participants: ["Ines", "Leila", "Wim"] },
  ...more,
});
let topics: ReturnType<typeof topic>[];
let replies: object[];
let title: EngineAnswer;
/** The list as it was stays until somebody lets the new one through. */
let isListHeld: boolean;
beforeEach(() => {
  isListHeld = false;
  replies = [];
  title = { json: { title: " New title " } };
  // Chosen so that each rule of the order shows: "bill" is old but pinned, and "odd" was begun
  // before "oven" but has a later reply.
  topics = [
    topic("oven", "2026-03-03T10:00:00Z", { tags: ["bug", "urgent"] }),
    topic("lamp", "2026-03-05T10:00:00Z", { status: "waiting" }),
    topic("bill", "2026-03-01T10:00:00Z", { pinned: true, status: "resolved", source: "slack", tags: ["billing"] }),
    topic("odd", "2026-03-01T09:00:00Z", { status: "odd", lastReplyAt: "2026-03-04T10:00:00Z" }),
  ];
  engine.answer(({ method, path }) => {
    // Has to come before the check of the method, since titling is a POST and would get the empty
    // answer meant for changes.
    if (path.endsWith("auto-title")) return title;
    if (path.includes("/messages")) return { json: { messages: replies } };
    if (method !== "GET") return {};
    return isListHeld ? "hang" : { json: { conversations: topics } };
  });
});
const user = userEvent.setup();
/**
 * Reduces each change to the last part of its path, which is the id, and its parsed body.
 */
const sent = () =>
  engine.requests
    .filter(({ method }) => method === "PATCH")
    .map(({ path, body }) => [path.split("/").at(-1), JSON.parse(body)]);
/**
 * In a row's text the age follows the title without a space, as in "About ovenMar 3". The lazy
 * match ends before the first capital or digit and so gives "oven"; names of topics in these tests
 * must therefore be lower-case letters.
 */
const rows = () =>
  screen.queryAllByRole("listitem").map(({ textContent }) => /About (\w+?)(?=[A-Z\d])/.exec(textContent ?? "")?.[1]);
/**
 * The pane is labelled with the title of its conversation, so finding that region proves that the
 * right one has opened. Later queries are confined to it, because the rows have buttons of the
 * same names.
 */
const open = async (name: string) => {
  await user.click(await screen.findByRole("button", { name: new RegExp(`About ${name}`) }));
  return within(await screen.findByRole("region", { name: `About ${name}` }));
};

it("shows pinned topics first and then the latest, and finds them by their words and tags", async () => {
  render(<ChannelConversationsInbox channelSlug="lab" />);
  await screen.findByText("About bill");
  // The pinned one leads, then March 5, the reply of March 4, and March 3.
  expect(rows()).toEqual(["bill", "lamp", "odd", "oven"]);
  // Just the tag "billing" contains this; the title and words of "bill" stop one letter short. The
  // capitals show that case does not matter.
  await user.type(screen.getByRole("searchbox"), "BILLI");
  expect(rows()).toEqual(["bill"]);
  expect(screen.getByRole("radio", { name: /^Waiting/ })).toBeTruthy();
  // Status and search have to fit together: "lamp" is waiting but does not contain the words, so
  // nothing is left until the search is cleared.
  await user.click(screen.getByRole("radio", { name: /^Waiting/ }));
  expect(screen.getByText("No matches")).toBeTruthy();
  await user.clear(screen.getByRole("searchbox"));
  expect(rows()).toEqual(["lamp"]);
  // Unlike the other two filters the source is left to the engine, so the request is what counts
  // here.
  await user.selectOptions(screen.getByRole("combobox", { name: "Source" }), "slack");
  await waitFor(() =>
    expect(engine.requests.map(({ path }) => path)).toContain("/api/channels/lab/conversations?limit=50&source=slack"),
  );
});

it("sends the tags that are left, also before the list has come again", async () => {
  render(<ChannelConversationsInbox channelSlug="lab" />);
  const pane = await open("oven");
  await pane.findByText("No replies yet");
  expect(pane.getByText(/^1 msgs/)).toBeTruthy();
  // From here on a reload gets no answer, so the tag can only vanish through the local update.
  isListHeld = true;
  await user.click(pane.getByRole("button", { name: "Remove tag bug" }));
  await waitFor(() => expect(pane.queryByRole("button", { name: "Remove tag bug" })).toBeNull());
  await user.click(pane.getByRole("button", { name: "Remove tag urgent" }));
  // The second change starts from the tags that the first one left. Were it built on the old list,
  // it would send "bug" again.
  await waitFor(() =>
    expect(sent()).toEqual([
      ["oven", { tags: ["urgent"], base_tags: ["bug", "urgent"] }],
      ["oven", { tags: [], base_tags: ["urgent"] }],
    ]),
  );
  await user.click(pane.getByRole("button", { name: "Close" }));
  await pane.findByRole("button", { name: "Reopen" });
  // The engine is sent "closed", although the pane turns to "Reopen" because the local status
  // became "resolved".
  expect(sent().at(-1)).toEqual(["oven", { status: "closed" }]);
});

it("draws of a topic with long replies only so much at once", async () => {
  // One message of 90,000 characters without a space, one of 4,000, and 200 that hold 45 list
  // items each, 9,000 items in all.
  const contents = ["אa".repeat(45_000), "אa".repeat(2000), ...Array<string>(200).fill("- short\n".repeat(45))];
  replies = contents.map((content, at) => {
    // The two unbroken texts come from a person and the lists from an agent, so both ways of
    // drawing a message are covered.
    const author = { author_id: "a", author_name: "A", author_type: at < 2 ? "user" : "agent" };
    return { id: `r${at}`, content, created_at: "2026-03-03T10:00:00Z", ...author };
  });
  render(<ChannelConversationsInbox channelSlug="lab" />);
  const pane = await open("oven");
  await user.click(await pane.findByRole("button", { name: "Show more" }));
  // Well under the 9,000 items that were sent, even after more has been asked for.
  expect(pane.getAllByRole("listitem").length).toBeLessThan(5000);
  // Laid out at once, one of these would hold up the window.
  for (const text of pane.getAllByText(/^[אa]+$/)) expect(text.className).toBe("written-part");
});

it("adds a tag once, in lower case", async () => {
  render(<ChannelConversationsInbox channelSlug="lab" />);
  const pane = await open("bill");
  await user.click(pane.getByRole("button", { name: "Add tag" }));
  // Trimmed and lower-cased this is a tag that "bill" has already, so no request may go out.
  await user.keyboard(" Billing {Enter}");
  expect(sent()).toEqual([]);
  await user.clear(screen.getByRole("textbox", { name: "Tag" }));
  await user.keyboard(" Feature {Enter}");
  // The bar closes once the tag has been accepted; the sent list then holds the old tag and the
  // new one.
  await waitFor(() => expect(screen.queryByRole("textbox", { name: "Tag" })).toBeNull());
  expect(sent()).toEqual([["bill", { tags: ["billing", "feature"], base_tags: ["billing"] }]]);
});

// An engine without titling, one that fails, and one whose title is only spaces.
it.each([
  [{ status: 503 }, "AI titling not available"],
  [{ status: 500 }, "Could not auto-title"],
  [{ json: { title: "  " } }, "Could not auto-title"],
])("tells why there is no new title (%#)", async (answer, words) => {
  title = answer;
  render(<ChannelConversationsInbox channelSlug="lab" />);
  const pane = await open("lamp");
  await user.click(pane.getByRole("button", { name: "Auto-title" }));
  expect((await pane.findByRole("alert")).textContent).toBe(words);
  // A failure must leave the old title in place.
  expect(pane.getByRole("heading").textContent).toBe("About lamp");
  title = { json: { title: " New title " } };
  // With the list held back, the new heading has to come from the answer to the titling request.
  // It is also trimmed, as the answer has spaces around it.
  isListHeld = true;
  await user.click(pane.getByRole("button", { name: "Auto-title" }));
  await act(async () => void (await screen.findByRole("heading", { name: "New title" })));
});

it("writes times as short as they get", () => {
  // A fixed present makes the results independent of when the test runs.
  const now = Date.parse("2026-03-12T12:00:00Z");
  const age = (time: string) => formatConversationAge(time, now);
  // These are 59 seconds, 61 minutes, 144 hours and 168 hours ago; the last is the first moment at
  // which the date replaces the days.
  expect(
    ["2026-03-12T11:59:01Z", "2026-03-12T10:59:00Z", "2026-03-06T12:00:00Z", "2026-03-05T12:00:00Z"].map(age),
  ).toEqual(["now", "1h", "6d", "Mar 5"]);
  const span = (last: string | null) => formatConversationSpan("2026-03-12T10:30:00Z", last, now);
  // No last reply counts up to now, 90 minutes; the others are 15 minutes and 25 hours.
  expect([span(null), span("2026-03-12T10:45:00Z"), span("2026-03-13T11:30:00Z")]).toEqual(["1h 30m", "15m", "1d"]);
});
