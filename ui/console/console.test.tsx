/*
 * Checks the console's navigation, home page and charts against a fake engine that stands in for
 * the server. Each test sets the engine's answers first, renders, and then waits for the text or
 * role that those answers should bring. An administrator is set as the user before each test. The
 * cases lean on partial failures: refused, dropped, hanging and malformed answers must not disturb
 * what has already arrived.
 */
import type { AppRailEntry } from "@core";
import type { UserData } from "@shared/bridge";
import { act, render, screen, waitFor } from "@testing-library/react";
import { Puzzle } from "lucide-react";
import { MemoryRouter } from "react-router";
import { afterAll, beforeEach, describe, expect, it, vi } from "vitest";
import { startFakeEngine } from "../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// The address is stubbed before the dynamic imports below, so that modules reading it while they
// load find the fake engine. Static imports would run before this line.
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { setUserData } = await import("@core");
const { BarChart, CONSOLE_NAV_GROUPS, ConsoleHome, ConsoleSidebar, formatCompactNumber, LineChart, mergeAppNavItems } =
  await import("./index");

const admin: UserData = { id: "u", name: "Ada", email: "a@b.example", role: "admin" };
beforeEach(() => setUserData(admin));

const showSidebar = (address: string) =>
  render(
    <MemoryRouter initialEntries={[address]}>
      <ConsoleSidebar collapsed={false} onToggle={() => {}} />
    </MemoryRouter>,
  );
const activeItems = () => screen.getAllByRole("button", { current: "page" }).map((item) => item.textContent);

describe("navigation", () => {
  it.each([
    ["/console", "Dashboard"],
    ["/console/agents", "All Agents"],
    ["/console/agents/new", "New Agent"],
    ["/console/agents/a1/cockpit", "All Agents"],
    ["/console/crewline", "Board"],
    ["/console/crewline/triage", "Triage"],
    ["/console/runs/r1", "Runs"],
  ])("marks on %s only %s", (address, label) => {
    showSidebar(address);
    expect(activeItems()).toEqual([label]);
  });

  it("puts an app where it wants to stand, else in a group of its own at the end", () => {
    const app = (title: string, section?: string): AppRailEntry => ({
      id: `${title}:main`,
      appId: title.toLowerCase(),
      title,
      Icon: Puzzle,
      ...(section && { section }),
    });
    // "Monitoring" is an existing group, so Cellar becomes its last item. No group is called
    // "Trees", so Orchard falls into "Apps", which is added at the end.
    const merged = mergeAppNavItems(CONSOLE_NAV_GROUPS, [app("Cellar", "Monitoring"), app("Orchard", "Trees")]);
    const itemsOf = (wanted: string) => merged.find(({ title }) => title === wanted)?.items.map(({ path }) => path);
    expect(itemsOf("Monitoring")?.at(-1)).toBe("/apps/cellar");
    expect([merged.at(-1)?.title, itemsOf("Apps")]).toEqual(["Apps", ["/apps/orchard"]]);
    // `toBe` compares identity: without apps the very same array has to come back, not an equal
    // copy.
    expect(mergeAppNavItems(CONSOLE_NAV_GROUPS, [])).toBe(CONSOLE_NAV_GROUPS);
  });

  it("counts proposed teammates; a refusal means none, no answer changes nothing", async () => {
    const look = () => document.dispatchEvent(new Event("visibilitychange"));
    const asked = (times: number) => waitFor(() => expect(engine.requests).toHaveLength(times));
    // The count of 1.9 has to show as 1, so the fraction is cut off and not rounded.
    engine.answer([{ json: { counts: { bot_draft: 1.9 } } }]);
    showSidebar("/console");
    const badge = await screen.findByLabelText("1 proposed bot awaiting review");
    engine.answer(() => "drop");
    look();
    await asked(1);
    // A dropped answer leaves nothing on the screen to wait for, so a short pause gives a wrong
    // removal time to happen.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(badge.isConnected).toBe(true);
    engine.answer([{ status: 403 }]);
    look();
    await waitFor(() => expect(badge.isConnected).toBe(false));
  });
});

describe("home", () => {
  it("shows what has arrived, whatever the rest does", async () => {
    engine.answer(({ path }) => {
      if (path.endsWith("/overview")) return { status: 500 };
      // Only this object passes as an agent; the string beside it has to be skipped without losing
      // the row. The daily figures hang, so the list must not wait for them.
      const row = { id: "a", name: "Almanac", messages: 1234, totalTokens: 999 };
      return path.endsWith("/agents") ? { json: [row, "no row"] } : "hang";
    });
    render(
      <MemoryRouter>
        <ConsoleHome />
      </MemoryRouter>,
    );
    // Read before an answer can arrive: an empty list shows this sentence while loading too.
    expect(screen.getByText("No agent activity yet.")).toBeTruthy();
    expect((await screen.findByRole("listitem")).textContent).toContain("Almanac · 1.2K messages999 tok");
    expect(screen.getByTitle("Open Tokens").textContent).toBe("—Tokens");
  });

  it.each([
    [1_250_000, "1.3M"],
    [1000, "1.0K"],
    [999, "999"],
    [undefined, "0"],
  ])("writes %s as %s", (number, text) => expect(formatCompactNumber(number)).toBe(text));

  it("draws days without activity as a line on the ground, below the least scale", async () => {
    const { container } = render(<LineChart values={[0, 0, 0]} labels={["1/1", "1/2", "1/3"]} />);
    await screen.findByRole("img");
    const line = container.querySelector(".recharts-area-curve")?.getAttribute("d") ?? "";
    // Collects the second number of each pair in the path. One distinct height means that the line
    // is flat.
    expect(new Set(Array.from(line.matchAll(/[\d.]+,([\d.]+)/g), ([, y]) => y)).size).toBe(1);
    const scale = [...container.querySelectorAll(".recharts-yAxis-tick-labels text")].map((tick) => tick.textContent);
    // Three zeros give a top of 1 and ticks at 0, 0.5 and 1; rounding lifts 0.5 to 1, hence the
    // repeated label.
    expect(scale).toEqual(["0", "1", "1"]);
  });

  it("names a bar's day and value, also where there is only one", async () => {
    render(<BarChart values={[7]} labels={["1/1"]} />);
    const bars = await screen.findByRole("img");
    act(() => bars.focus());
    expect((await screen.findByRole("status")).textContent).toBe("1/1: 7");
  });
});
