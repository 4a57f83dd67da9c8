/*
 * Renders the dashboard against a fake engine and checks its figures, its failures and the way to
 * an agent. The sample answers are keyed by the last part of the request path, so one lookup
 * serves all three requests and a test can refuse just one of them. Two table-driven checks at the
 * end cover the trend and the day marks without rendering.
 */
import { render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter, useLocation } from "react-router";
import { afterAll, describe, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// Has to come before the page is imported, so that a module reading the address as it loads gets
// the fake one.
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
// A page without layout would count as a narrow one.
vi.spyOn(HTMLElement.prototype, "clientWidth", "get").mockReturnValue(1000);
const { ConsolePage } = await import("./console-page");
const { messageTrend } = await import("./activity-rules");
const { dayMarks } = await import("./day-labels");

const answers = {
  overview: {
    agents: 2,
    conversations: 1284,
    messages: 18_402,
    feedback: 96,
    totalTokens: 42_600_000,
    inputTokens: 38_400_000,
    outputTokens: 4_200_000,
    avgLatencyMs: 1480,
  },
  "daily?days=14": {
    data: [
      { date: "2025-04-15", messages: 40, totalTokens: 1499 },
      { date: "2025-04-16", messages: 30, totalTokens: 1500 },
    ],
  },
  agents: {
    agents: [
      { id: "a/1", name: "Almanac", model: "m", conversations: 3, messages: 200, totalTokens: 999, avgLatencyMs: 7 },
      { id: "b", name: "Idle", model: "m", conversations: 0, messages: 0, totalTokens: 0, avgLatencyMs: 0 },
    ],
  },
};
type Source = keyof typeof answers;
/**
 * The query stays in the key: a request for the daily figures gives "daily?days=14", which matches
 * the entry above.
 */
const sourceOf = (path: string) => path.replace("/api/admin/analytics/", "") as Source;

/**
 * Prints the current path, so that a test can see where a row has led.
 */
const Address = () => <output>{useLocation().pathname}</output>;
const show = () =>
  render(
    <MemoryRouter>
      <ConsolePage />
      <Address />
    </MemoryRouter>,
  );
/**
 * Gives the text of the whole tile with nothing between its parts, which is why value, label and
 * detail run together in the expectations.
 */
const figure = (label: string) => screen.getByText(label).closest(".stat-tile")?.textContent;

describe("the dashboard", () => {
  it("shows what the workspace did, and leads to its agents", async () => {
    engine.answer(({ path }) => ({ json: answers[sourceOf(path)] }));
    show();
    // From 40 messages to 30 is (30 - 40) / 40, so -25%.
    expect(await screen.findByText("-25%")).toBeTruthy();
    expect(["Conversations", "Total Tokens", "Avg Latency"].map(figure)).toEqual([
      "1,284Conversations",
      "42.6MTotal Tokens38.4M in / 4.2M out",
      "1480msAvg Latency",
    ]);
    const tokens = within(screen.getByRole("table", { name: "Tokens (K) per Day" }));
    // 1499 and 1500 tokens lie on either side of the rounding edge and become 1 and 2 thousand.
    expect(tokens.getAllByRole("row").map((row) => row.textContent)).toEqual([
      "Tokens (K) per Day",
      "15 Apr1",
      "16 Apr2",
    ]);
    const [busy, idle] = ["Almanac", "Idle"].map((name) => screen.getByRole("row", { name: new RegExp(name) }));
    const bar = (row?: HTMLElement) => row?.querySelector<HTMLElement>("td > span[style*=share]")?.style;
    // Almanac is the busiest with 200 messages and fills its bar; Idle has none and keeps the
    // least share of 4.
    expect([bar(busy), bar(idle)].map((style) => style?.getPropertyValue("--share"))).toEqual(["100%", "4%"]);
    busy?.focus();
    await userEvent.keyboard("{Enter}");
    // The slash in the id "a/1" must arrive escaped, or it would split the path into one more
    // segment.
    expect(screen.getByRole("status", { name: "" }).textContent).toBe("/console/agents/a%2F1");
  });

  it.each<[Source, string, string[]]>([
    ["overview", "Overview: no", ["Messages (14 days)", "Almanac"]],
    ["daily?days=14", "Activity per day: no", ["Feedback", "Almanac"]],
    ["agents", "Agent Activity: no", ["Feedback", "Messages (14 days)"]],
  ])("says in its place that %s was refused, and loads it again", async (refused, text, others) => {
    engine.answer(({ path }) =>
      sourceOf(path) === refused ? { status: 500, json: { error: "no" } } : { json: answers[sourceOf(path)] },
    );
    show();
    expect((await screen.findByRole("alert")).textContent).toContain(text);
    for (const other of others) expect(screen.getAllByText(other).length).toBeGreaterThan(0);
    engine.answer(({ path }) => ({ json: answers[sourceOf(path)] }));
    await userEvent.click(screen.getByRole("button", { name: "Retry" }));
    await vi.waitFor(() => expect(screen.queryByRole("alert")).toBeNull());
    // Only the refused source may be asked again. The list holds no requests from the first load,
    // since setting new answers starts it afresh.
    expect(engine.requests.map(({ path }) => sourceOf(path))).toEqual([refused]);
  });

  it("says once that nothing may be seen, and shows no zeros", async () => {
    engine.answer(() => ({ status: 403, json: { error: "Administrators only" } }));
    show();
    // `findByRole` fails on more than one match, so this also proves that three refusals give a
    // single alert.
    expect((await screen.findByRole("alert")).textContent).toContain("Administrators only");
    expect(screen.queryByText("Agents")).toBeNull();
  });
});

// Only the last two days count: 9, 40, 50 gives (50 - 40) / 40, so 25. A single day has nothing to
// compare with, and a day before with 0 messages allows no percentage.
it.each<[number[], number | null]>([
  [[40, 30], -25],
  [[9, 40, 50], 25],
  [[30], null],
  [[0, 30], null],
])("%j messages a day are a trend of %s", (days, trend) => {
  expect(messageTrend(days.map((messages) => ({ date: "", messages, totalTokens: 0 })))).toBe(trend);
});

it("marks every second day up to the latest, and names a month once", () => {
  const dates = ["2025-03-29", "2025-03-30", "2025-03-31", "2025-04-01", "2025-04-02", "2025-04-03", "2025-04-04"];
  // Marks are counted back from the latest day, here places 6, 4, 2 and 0. "31" drops the month
  // that "29 Mar" has named, and "2 Apr" names the new one.
  expect(dayMarks(dates)).toEqual(["29 Mar", "", "31", "", "2 Apr", "", "4"]);
});
