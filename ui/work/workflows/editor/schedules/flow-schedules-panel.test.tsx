/*
 * Checks the schedules panel against a fake engine, from the rows on the page to the requests that
 * go out. Before each test the user is an admin again and the engine has three schedules; a test
 * that needs a refusal puts its own entry into the answers. What the user sees is read from the
 * page, what was sent from the engine's record of requests.
 */
import type { UserData } from "@shared/bridge";
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
/**
 * Imported only now because static imports are evaluated before the code above, and so before the
 * engine's address is stubbed.
 */
const { clearUserAuth, setUserData } = await import("@core");
const { describeSchedule, formatScheduleTime } = await import("./flow-schedules");
const { FlowSchedulesPanel } = await import("./flow-schedules-panel");

const admin: UserData = { id: "u", name: "Ada", email: "a@b.example", role: "admin" };
/**
 * The extra fields come last and win, so a row can be switched off or lose its next run.
 */
const schedule = (id: string, kind: string, value: string, fields: object = {}) => ({
  ...{ id, schedule_kind: kind, schedule_value: value, enabled: true, next_run_at: "soon" },
  ...fields,
});
let answers: Record<string, EngineAnswer> = {};
beforeEach(() => {
  clearUserAuth();
  setUserData(admin);
  // The second has an unknown kind and the third no next run, so the first test covers both
  // fallbacks.
  const schedules = [
    schedule("a", "interval", "30"),
    schedule("b", "odd", "09:30", { enabled: false }),
    schedule("c", "once", "tomorrow", { next_run_at: null }),
  ];
  answers = { "GET /api/admin/flows/f/schedules": { json: { schedules } } };
  // The answers are looked up at each request, so an entry set or deleted within a test counts
  // from then on. Without an entry the engine gives a single schedule, which suits a POST or PUT.
  engine.answer(
    ({ method, path }) => answers[`${method} ${path}`] ?? { json: { schedule: schedule("d", "daily", "") } },
  );
});
/**
 * Reads are left out, as the panel loads its list by itself.
 */
const sent = () =>
  engine.requests.filter(({ method }) => method !== "GET").map(({ method, path, body }) => `${method} ${path} ${body}`);

it("tells when a flow runs next, and how many of its schedules are on", async () => {
  const onChange = vi.fn();
  render(<FlowSchedulesPanel flowId="f" flowActive onChange={onChange} />);
  expect((await screen.findAllByRole("listitem")).map((row) => row.textContent)).toEqual([
    "Every 30 minnext: soonEnabled",
    "Daily at 09:30 UTCnext: pausedPaused",
    "Once at tomorrownext: —Enabled",
  ]);
  // Two of the three are enabled, and one load tells it once.
  expect(onChange.mock.calls).toEqual([[2]]);
  expect(formatScheduleTime("2026-04-09T16:30:00Z")).toContain("2026");
  expect(describeSchedule({ schedule_kind: "daily", schedule_value: "9" } as never)).toBe("Daily at 9 UTC");
});

it("adds one, with the engine's reason when it refuses, and keeps what was typed then", async () => {
  const refusal = { error: "At least 15 minutes lie between two runs." };
  answers["POST /api/admin/flows/f/schedules"] = { status: 400, json: refusal };
  render(<FlowSchedulesPanel flowId="f" flowActive={false} />);
  await screen.findAllByRole("listitem");
  const when = screen.getByLabelText("When");
  // Spaces alone are refused before a request is made, and they stay in the field: the next text
  // typed there makes "  5".
  await userEvent.type(when, "  {Enter}");
  expect((await screen.findByRole("alert")).textContent).toBe("Enter a schedule value.");
  expect(sent()).toEqual([]);

  await userEvent.selectOptions(screen.getByLabelText("Kind"), "interval");
  expect(when).toHaveProperty("placeholder", "minutes between runs (min 15)");
  await userEvent.type(when, "5{Enter}");
  expect(await screen.findByText(refusal.error)).toBeTruthy();
  expect(when).toHaveProperty("value", "  5");
  // Without the refusal the general answer applies. The 0 makes "  50" of the kept text, which is
  // sent trimmed as "50".
  delete answers["POST /api/admin/flows/f/schedules"];
  await userEvent.type(when, "0{Enter}");
  await vi.waitFor(() => expect(when).toHaveProperty("value", ""));
  expect(sent().at(-1)).toBe('POST /api/admin/flows/f/schedules {"schedule_kind":"interval","schedule_value":"50"}');
  // Adding clears the texts but not the kind.
  expect(screen.getByLabelText("Kind")).toHaveProperty("value", "interval");
});

it("pauses with a double click, too, and only once", async () => {
  render(<FlowSchedulesPanel flowId="f" flowActive />);
  await userEvent.dblClick((await screen.findAllByRole("button", { name: "Enabled" }))[0] as HTMLElement);
  expect(sent()).toEqual(['PUT /api/admin/flows/f/schedules/a {"enabled":false}']);
});
