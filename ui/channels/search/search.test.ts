/*
 * Tests the search module through its index: request URLs, parsed answers, marked and cut text,
 * scores, recent searches, opened hits and searches handed to a channel's pane. The fake engine's
 * address is put on globalThis before the modules are imported dynamically, so code that reads it
 * while loading finds it. Engine and modules are shared by all tests in here, so each test that
 * sends a request first sets the answer it needs.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { renderHook } from "@testing-library/react";
import { afterAll, describe, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const search = await import("./index");
const { takePlace } = await import("@core");
afterAll(engine.stop);

/**
 * A complete hit that parses; the tests below override single fields to see what each one does.
 */
const HIT = {
  messageId: "cmsg_1",
  channelSlug: "frost-alerts",
  createdAt: "2026-04-16T08:12:00.000Z",
  snippet: "no «frost» «alert» last night",
};

// A blank query gives no request. In the second row two control characters and a space come out as
// two spaces, sent as "++". Limits of 0 and NaN fall back to 20, 51 is lowered to 50 and 7.9 is
// cut to 7. A channel that is no slug and an unknown author type are left out instead of failing
// the request.
it.each([
  [{ q: " \n\t " }, null],
  [{ q: "frost\0\n fans" }, "q=frost++fans&limit=20"],
  [{ q: "a", limit: 0 }, "q=a&limit=20"],
  [{ q: "a", limit: Number.NaN }, "q=a&limit=20"],
  [{ q: "a", limit: 51 }, "q=a&limit=50"],
  [{ q: "a", limit: 7.9, channel: "#lab" }, "q=a&channel=lab&limit=7"],
  [{ q: "a", channel: "no slug", authorType: "robot", cursor: "c/1" }, "q=a&limit=20&cursor=c%2F1"],
  [{ q: "a", authorType: "agent" }, "q=a&author_type=agent&limit=20"],
])("the request for %j", (request, expected) => {
  // `expected &&` lets null through, so the blank query is compared with null and not with a URL.
  expect(search.buildMessageSearchUrl(request)).toBe(expected && `/api/me/search/messages?${expected}`);
});

describe("an answer of the engine", () => {
  // A null thread root is valid, but an empty or malformed one rejects the whole hit. Missing
  // names only fall back, to the channel's slug and to "Unknown".
  it.each([
    ["a thread root of null", { threadRootId: null }, { threadRootId: null }],
    ["an empty thread root", { threadRootId: "" }, null],
    ["a thread root that is no id", { threadRootId: "a/b" }, null],
    ["something that is no message", { sourceType: "file" }, null],
    ["no time", { createdAt: undefined }, null],
    ["no names", { channelName: "", authorName: 7 }, { channelName: "frost-alerts", authorName: "Unknown" }],
  ])("with %s", (_, fields, expected) => {
    const hit = search.parseSearchHit({ ...HIT, ...fields });
    if (expected) expect(hit).toMatchObject(expected);
    else expect(hit).toBeNull();
  });

  it("has each message once, and a cursor that can be sent back", () => {
    // "cmsg_1" comes twice and its first snippet wins; the null entry is skipped without spoiling
    // the page.
    const results = [HIT, null, { ...HIT, snippet: "again" }, { ...HIT, messageId: "cmsg_2" }];
    const page = search.parseSearchPage({ results, nextCursor: "x".repeat(2001) });
    expect(page?.hits.map(({ messageId, snippet }) => [messageId, snippet])).toEqual([
      ["cmsg_1", HIT.snippet],
      ["cmsg_2", HIT.snippet],
    ]);
    // The cursor of 2001 characters is too long to be sent back, so the page counts as the last
    // one.
    expect(page?.nextCursor).toBeNull();
    expect(search.parseSearchPage({ results: {} })).toBeNull();
  });

  // A 200 without a list of results is an error just like a 503, while 400 and 404 have kinds of
  // their own.
  it.each([
    [200, { results: [HIT] }, "ok"],
    [200, {}, "error"],
    [400, {}, "rejected"],
    [404, {}, "unavailable"],
    [503, {}, "error"],
  ])("of status %i is %s", async (status, json, kind) => {
    engine.answer([{ status, json }]);
    expect((await search.searchMessagesAcrossChannels({ q: "frost" })).kind).toBe(kind);
  });

  it("is nobody's business once the search was called off", async () => {
    // The engine never answers, so only the abort can settle the request. It has to reject, not
    // resolve with an outcome.
    engine.answer(() => "hang");
    const leave = new AbortController();
    const searching = search.searchMessagesAcrossChannels({ q: "frost" }, leave.signal);
    leave.abort();
    await expect(searching).rejects.toThrow();
  });
});

/** Matched pieces in brackets. */
const marked = (segments: { text: string; hit: boolean }[]) =>
  segments.map(({ text, hit }) => (hit ? `[${text}]` : text)).join("|");

// Marks that touch stay two pieces. A closing mark without an opening one is dropped, as is the
// newline, and an opening mark that is never closed runs to the end.
it.each([
  ["«frost»«alert» now", "[frost]|[alert]| now"],
  ["a » stray\n closing", "a  stray closing"],
  ["before «the rest", "before |[the rest]"],
])("reads the engine's marks in %j", (snippet, expected) => {
  expect(marked(search.splitSnippetHits(snippet))).toBe(expected);
});

// Case is ignored and a word also matches inside a longer one, as in "frosty". The brackets and
// plus of "(a+b)" are taken literally, not as a pattern.
it.each([
  ["Frost and frosty (a+b)", "frost (a+b)", "[Frost]| and |[frost]|y |[(a+b)]"],
  ["plain", " ", "plain"],
  ["", "frost", ""],
])("marks in %j the words of %j", (text, query, expected) => {
  expect(marked(search.highlightQueryTerms(text, query))).toBe(expected);
});

// The window is 220 characters long and starts 40 before the match, so 200 gives 160 and 10 gives
// 0. Of 300 characters, a start at 160 would leave only 140 to show, so it moves back to 300 - 220
// = 80 and nothing is cut behind.
it.each([
  [1000, 200, 160, true],
  [1000, 10, 0, true],
  [300, 200, 80, false],
])("cuts %i characters with a match at %i from %i on", (length, match, start, isCutBehind) => {
  // The filler runs through 23 letters, "a" to "w", so the capital X is the only match for "x".
  const text = Array.from({ length }, (_, at) => (at === match ? "X" : String.fromCharCode(97 + (at % 23)))).join("");
  const expected = `${start ? "..." : ""}${text.slice(start, start + 220)}${isCutBehind ? "..." : ""}`;
  expect(search.snippetAround(text, "x")).toBe(expected);
});

// A match in one piece scores 1000 less its position: "st a" begins at 3, hence 997. It never
// falls below 101, even at position 1200, and so beats letters that are merely in order, which
// score 100. No match is -1 and a blank query 0.
it.each([
  ["Fro", "frost alerts", 1000],
  ["st a", "frost alerts", 997],
  ["fss", "frost alerts", 100],
  ["fz", "frost alerts", -1],
  ["cafe d", "Café Đà Lạt", 1000],
  ["end", `${"x".repeat(1200)}end`, 101],
  [" ", "anything", 0],
])("scores %j in %j", (query, text, score) => {
  expect(search.fuzzyMatchScore(query, text)).toBe(score);
});

it("ranks by score and keeps the order of equals", () => {
  // "ice" and "ICE cream" both score 1000 and keep their order, "late ice" gets 995 and "i c e"
  // 100. "x" does not match and is left out, though an empty query keeps it.
  const items = ["late ice", "ice", "x", "ICE cream", "i c e"];
  expect(search.rankByMatch(items, "ice", (item) => item)).toEqual(["ice", "ICE cream", "late ice", "i c e"]);
  expect(search.rankByMatch(items, "", (item) => item)).toEqual(items);
});

it("keeps the six latest searches, each once whatever its case and accents", () => {
  const searches = ["café", "b1", "b2", "b3", "b4", "b5"];
  // The trimmed "CAFE" replaces "café" and its spelling is the one kept. Below, a seventh search
  // pushes out "b5", and the single letter "x" is not recorded at all.
  expect(search.addRecentSearch(searches, "  CAFE ")).toEqual(["CAFE", "b1", "b2", "b3", "b4", "b5"]);
  expect(search.addRecentSearch(searches, "new")).toEqual(["new", "café", "b1", "b2", "b3", "b4"]);
  expect(search.addRecentSearch(searches, "x")).toEqual(searches);
  // Stored entries that are no text, empty or 81 characters long are dropped one by one; broken
  // JSON gives an empty list.
  expect(search.parseRecentSearches(JSON.stringify(["ok", 1, "", "y".repeat(81)]))).toEqual(["ok"]);
  expect(search.parseRecentSearches("{")).toEqual([]);
});

describe("opening a hit", () => {
  // Only 403 and 404 mean that the message is gone. A 500 does not settle that, so the channel is
  // opened anyway.
  it.each([
    [200, "opened"],
    [500, "opened"],
    [403, "gone"],
    [404, "gone"],
  ])("whose message answers %i: %s", async (status, outcome) => {
    engine.answer([{ status }]);
    const hit = { channelSlug: "lab", messageId: "cmsg_1", threadRootId: null };
    expect(await search.openSearchHit(hit)).toBe(outcome);
    expect(takePlace("channel")?.messageId).toBe(outcome === "opened" ? "cmsg_1" : undefined);
  });

  it("counts only for the last one that was pressed, as long as its list is there", async () => {
    engine.answer(() => ({}));
    const list = renderHook(() => search.useSearchHitOpener());
    const press = (messageId: string) => list.result.current({ channelSlug: "lab", messageId, threadRootId: null });
    // Both presses are under way at once, and the second makes the first one "dropped" although
    // its message was found too.
    expect(await Promise.all([press("cmsg_1"), press("cmsg_2")])).toEqual(["dropped", "opened"]);
    // The list goes before the answer comes, so this press must not replace the place left by
    // "cmsg_2".
    const late = press("cmsg_3");
    list.unmount();
    expect(await late).toBe("dropped");
    expect(takePlace("channel")?.messageId).toBe("cmsg_2");
  });
});

describe("a search that is to show beside a channel", () => {
  it("is taken by the view of that channel, while it is fresh", () => {
    // Asked for at 1000. The view of another channel gets nothing, and at 32,000 the request is 31
    // seconds old and stale. The last call is fresh by its time but still gets null, because the
    // request has been thrown away by then.
    search.openSearchPane("lab", "frost", 1000);
    expect(search.takePendingSearchPane("office", 1000)).toBeNull();
    expect(search.takePendingSearchPane("lab", 32_000)).toBeNull();
    expect(search.takePendingSearchPane("lab", 1000)).toBeNull();
  });

  it("reaches a view that opens later and one that is open already", () => {
    const onRequest = vi.fn();
    // No view is there yet, so this request waits for the hook to mount. The later one reaches the
    // mounted view directly, and its fourth argument arrives as the callback's second.
    search.openSearchPane("lab", "frost");
    const view = renderHook(() => search.useSearchPaneRequest("lab", true, onRequest));
    expect(search.getActiveSearchChannel()).toBe("lab");
    search.openSearchPane("lab", "ice", Date.now(), true);
    expect(onRequest.mock.calls).toEqual([
      ["frost", false],
      ["ice", true],
    ]);
    view.unmount();
    expect(search.getActiveSearchChannel()).toBeNull();
  });
});
