/*
 * Tests the search side pane and the digests panel with a fake engine. The search in one channel
 * gets its answers as props through a rerender, while the search over all channels and the digests
 * are answered by the engine, whose replies a test sets before it renders.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, afterEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import type { SearchPaneContext } from "./search-side-pane";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * These are imported dynamically because a static import would be hoisted and load the modules
 * before the engine's address stands in the global.
 */
const { SearchSidePane } = await import(".");
const { ChannelDigestsPanel } = await import("./channel-digests-panel");
const { parseDigests } = await import("./channel-digest");
afterAll(engine.stop);
// Later tests wait with findBy queries, which need real time to pass.
afterEach(() => void vi.useRealTimers());

/**
 * The id is also the day of the month in created_at, so it has to be one digit from 1 to 9.
 */
const result = (id: string, fields: object = {}) => ({
  id,
  author_name: `Author ${id}`,
  author_type: "user",
  content: "Frost tonight",
  created_at: `2026-01-0${id}T08:00:00Z`,
  parent_id: null,
  ...fields,
});

function openPane(options: Partial<SearchPaneContext> = {}, all = false) {
  const acts = { onSearch: vi.fn(), close: vi.fn(), jump: vi.fn() };
  const ctx: SearchPaneContext = {
    top: { kind: "search", query: "frost", all },
    mode: "split",
    slug: "lab",
    isDm: false,
    place: "lab",
    results: [],
    resultQuery: "",
    ...acts,
    ...options,
  };
  const { rerender } = render(<SearchSidePane ctx={ctx} />);
  // Stands in for the channel's view, which hands a new answer down as props.
  const answer = (results: unknown[], resultQuery: string) =>
    rerender(<SearchSidePane ctx={{ ...ctx, results, resultQuery }} />);
  return { ...acts, answer };
}
const authors = () => screen.queryAllByText(/^Author/).map((name) => name.textContent);

it("waits for the answer to its own search", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // This array is there before the search goes out, so it must be ignored although its query
  // matches.
  const { onSearch, answer } = openPane({ results: [result("9")], resultQuery: "frost" });
  expect(onSearch.mock.calls).toEqual([["frost", 30, undefined]]);
  // A new array, but for another query: the pane has to go on waiting.
  answer([result("1")], "ice");
  expect(authors()).toEqual([]);
  act(() => void vi.advanceTimersByTime(8_000));
  expect(screen.getByText(/taking longer than expected/)).toBeTruthy();
  // The spaces around the query must not keep the answer from being accepted.
  answer([result("1"), result("2")], " frost ");
  expect(authors()).toEqual(["Author 1", "Author 2"]);
  expect(screen.getByText("2 results")).toBeTruthy();
});

const hit = (id: string) => ({
  messageId: id,
  channelSlug: "lab",
  createdAt: "2026-01-01T08:00:00Z",
  snippet: "«frost»",
  authorName: `Author ${id}`,
});

it("adds further pages, and drops one that another filter has overtaken", async () => {
  engine.answer(({ path }) => {
    if (path.includes("author_type")) return { json: { results: [hit("3")], nextCursor: null } };
    if (!path.includes("cursor")) return { json: { results: [hit("1")], nextCursor: "2" } };
    // The second request is the first press of "Load more" and fails; the next press asks for that
    // page again. It repeats hit 1, so "2 results so far" shows that a message counts once.
    return engine.requests.length === 2
      ? { status: 500 }
      : { json: { results: [hit("1"), hit("2")], nextCursor: "3" } };
  });
  openPane({}, true);
  const more = await screen.findByRole("button", { name: "Load more" });
  expect(screen.getByText("1 result so far")).toBeTruthy();
  await userEvent.click(more);
  expect(await screen.findByText("Could not load more results.")).toBeTruthy();
  await userEvent.click(more);
  expect(await screen.findByText("2 results so far")).toBeTruthy();

  // Not awaited, so that the filter changes while this page may still be on its way. Its hits must
  // not join those of the new filter.
  void userEvent.click(more);
  await userEvent.click(screen.getByRole("radio", { name: "People" }));
  expect(await screen.findByText("1 result")).toBeTruthy();
  expect(authors()).toEqual(["Author 3"]);
});

it("marks a message that is gone, and leaves the pane open", async () => {
  // The search finds a hit, but any other path answers 404, which the check before opening reads
  // as gone.
  engine.answer(({ path }) => (path.includes("/search/") ? { json: { results: [hit("1")] } } : { status: 404 }));
  const { close } = openPane({ mode: "replace" }, true);
  await userEvent.click(await screen.findByRole("button", { name: /Author 1/ }));
  expect(await screen.findByText("This message is no longer available.")).toBeTruthy();
  expect(close).not.toHaveBeenCalled();
});

it("reads the lists of a digest from their texts", () => {
  // The lists come as JSON texts. The broken one for decisions must give an empty list, and a
  // topic that is a bare word gets an empty count. The second digest, whose id is a number, is
  // left out.
  const digest = { id: "d1", highlights: '["a"]', decisions: "{", topics: '["ice",{"word":"frost","count":2}]' };
  expect(parseDigests({ digests: [digest, { id: 1 }] })).toMatchObject([
    {
      message_count: 0,
      highlights: ["a"],
      decisions: [],
      topics: [
        { word: "ice", count: "" },
        { word: "frost", count: 2 },
      ],
    },
  ]);
});

it("lets a digest be asked for again when the request could not go out", async () => {
  engine.answer([{ json: { digests: [] } }]);
  const onGenerateDigest = vi.fn(async () => false);
  render(<ChannelDigestsPanel channelSlug="lab" onGenerateDigest={onGenerateDigest} latestDigest={null} />);
  const user = userEvent.setup();
  // A disabled button would not pass the click on, so the second call shows that the button was
  // released after the first false.
  for (let press = 1; press <= 2; press++) {
    await user.click(screen.getByRole("button", { name: "Generate Digest" }));
    expect(onGenerateDigest).toHaveBeenCalledTimes(press);
  }
});
