/*
 * Drives the whole scheduled page against a fake engine, from the requests to what is on screen
 * and what the alerts store has recorded as read. The engine's address is set before the page is
 * imported, and each test starts with a fresh sign-in, two tasks and no runs. Tests steer the
 * engine by reassigning the shared lists, or by adding an answer for one method and path. The page
 * is then used as a person would, through roles, labels and visible text.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { tokenOf } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Imported dynamically because static imports are hoisted and would load these modules before the
 * engine's address is in place.
 */
const { ScheduledTasksPage } = await import("./scheduled-tasks-page");
const { readAlertsStore } = await import("./alerts-store");
const user = await import("../../core/session/user-auth");
afterAll(engine.stop);

/**
 * The given fields are spread last, so they override the defaults: task("a", { enabled: false })
 * is paused but otherwise ordinary.
 */
const task = (id: string, fields: object = {}) => ({
  ...{ id, prompt: `Task ${id}`, schedule_kind: "daily", schedule_value: "07:00", timezone: "Europe/Berlin" },
  ...{ scope: "personal", enabled: true, created_at: id, ...fields },
});
const run = (id: string, task_id: string, outcome: string) => ({
  ...{ id, task_id, outcome, scheduled_for: "2099-01-01T06:00:00Z", trace_id: `trc_${id}` },
});

let tasks: object[];
let runs: ReturnType<typeof run>[];
let width: number;
/**
 * Keyed by method and path, as in "POST /api/user/scheduled-tasks". Each entry is called anew per
 * request, so its answer can change in the course of a test.
 */
const answers: Record<string, () => object> = {};

beforeEach(() => {
  localStorage.clear();
  user.clearUserAuth();
  // The expiry is in seconds and lies in the year 2096, so the token does not run out during a
  // test.
  user.setUserToken(tokenOf({ exp: 4e9 }));
  user.setUserData({ id: "usr_1", name: "Ines", email: "ines@weather.example", role: "user" });
  tasks = [task("b"), task("a")];
  runs = [];
  width = 1200;
  // The getter reads the variable at each call, so a test narrows the window just by setting width
  // before it opens the page.
  vi.spyOn(HTMLElement.prototype, "clientWidth", "get").mockImplementation(() => width);
  engine.answer(({ method, path }) => {
    // A test's own answer wins over the general ones below, whose last resort is the task list.
    const special = answers[`${method} ${path}`];
    if (special) return special();
    // Gives "a" for a path with /scheduled-tasks/a/runs and undefined for /scheduled-tasks/runs,
    // which then returns the runs of all tasks.
    const id = /scheduled-tasks\/(\w+)\/runs/.exec(path)?.[1];
    if (path.startsWith("/api/user/agents")) return { json: { agents: [{ id: "agt_1", name: "Almanac" }] } };
    return { json: path.includes("/runs") ? { runs: runs.filter((one) => !id || one.task_id === id) } : { tasks } };
  });
});

const open = (address = "/scheduled") =>
  render(
    <MemoryRouter initialEntries={[address]}>
      <ScheduledTasksPage />
    </MemoryRouter>,
  );
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));

it("shows a run that a poll has brought in the open history, and how its task stands now", async () => {
  open("/scheduled?task=a");
  expect(await screen.findByText("No runs yet. The first run will appear here.")).toBeTruthy();
  // The engine's state changes only after the empty history has been shown, so the new run can
  // come from nothing but a later request.
  runs = [run("r1", "a", "failed"), run("r2", "b", "succeeded")];
  tasks = [task("b"), task("a", { enabled: false, disabled_reason: "failure_streak" })];
  // Focus triggers a poll at once; the timer would take a minute.
  fireEvent.focus(window);
  expect(await screen.findByText("Failed")).toBeTruthy();
  expect(await screen.findAllByText("Paused after failures")).toHaveLength(2);
  // The run that succeeded belongs to task b and must not show up in the history of a.
  expect(screen.queryByText("Succeeded")).toBeNull();
  // Waits, since the run need not be marked as read the moment it appears.
  await waitFor(() => expect(readAlertsStore().read).toEqual(["r1"]));
});

it("leaves unread in a narrow window what nobody has opened", async () => {
  width = 600;
  readAlertsStore();
  runs = [run("r1", "b", "failed")];
  open();
  await screen.findByRole("img", { name: "1 unread" });
  press(/^Task b/);
  await screen.findByText("Failed");
  press("Back to Scheduled");
  // Gives a delayed marking time to happen. Without the pause the next check would pass even if
  // the run were marked a moment after the user had gone back.
  await act(() => new Promise((resolve) => setTimeout(resolve, 1700)));
  expect(readAlertsStore().read).toEqual([]);
});

it("makes a task of what was confirmed, and reviews again what has expired", async () => {
  let previews = 0;
  // Counts the previews. The first is p1, and creating from it answers 410 with "preview_expired";
  // after the second review the count is 2 and creating succeeds.
  const preview = () => ({ json: { previewId: `p${++previews}`, instructions: "Look", scheduleHuman: "Every day" } });
  answers["POST /api/user/scheduled-tasks/preview"] = preview;
  answers["POST /api/user/scheduled-tasks"] = () =>
    previews === 1 ? { status: 410, json: { code: "preview_expired" } } : { json: { task: task("new") } };
  open("/scheduled?new=1");
  // The agent is filled in only once the list of agents has arrived, so the test waits for it
  // before going on.
  await waitFor(() => expect(screen.getByRole<HTMLSelectElement>("combobox", { name: "Agent" }).value).toBe("agt_1"));
  fireEvent.change(screen.getByRole("textbox", { name: "What should the agent do?" }), { target: { value: "Look" } });
  // Instructions alone are not enough; the review stays closed until "When" is filled in too.
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Review" }).disabled).toBe(true);
  fireEvent.change(screen.getByRole("textbox", { name: "When" }), { target: { value: "every day" } });
  press("Review");
  fireEvent.click(await screen.findByRole("button", { name: "Schedule it" }));
  fireEvent.click(await screen.findByRole("button", { name: "Review again" }));
  fireEvent.click(await screen.findByRole("button", { name: "Schedule it" }));
  expect(await screen.findByRole("heading", { name: "Task new" })).toBeTruthy();
  expect(screen.getByRole("button", { name: /^Task new/ }).getAttribute("aria-current")).toBe("true");
});

it("has a half-written task again where it was begun, until that is cancelled", () => {
  // Unmounts the page before opening it again, so what reappears cannot come from component state,
  // and only one such text box is on screen.
  const written = (address: string) => {
    cleanup();
    open(address);
    return screen.getByRole<HTMLTextAreaElement>("textbox", { name: "What should the agent do?" });
  };
  const [firmware, own] = ["/scheduled?new=1&channel=firmware", "/scheduled?new=1"];
  fireEvent.change(written(firmware), { target: { value: "Look" } });
  // The draft belongs to the address with its channel, so the one without a channel is blank. The
  // firmware form is opened last on purpose: it is the one that Cancel acts on below.
  expect([written(own).value, written(firmware).value]).toEqual(["", "Look"]);
  press("Cancel");
  expect(written(firmware).value).toBe("");
});

it("pauses a task, and says why it could not be deleted", async () => {
  answers["PUT /api/user/scheduled-tasks/b"] = () => ({ json: { task: task("b", { enabled: false }) } });
  // The body has neither code nor reason, so the message has to come from the status 403 alone.
  answers["DELETE /api/user/scheduled-tasks/b"] = () => ({ status: 403, json: {} });
  open();
  fireEvent.click(await screen.findByRole("button", { name: "Pause" }));
  expect(await screen.findByText("Task paused. It will not run until you resume it.")).toBeTruthy();
  expect(screen.getByRole("button", { name: "Resume" })).toBeTruthy();
  press("Delete");
  // The first press only asks for confirmation; this one sends the request.
  press("Delete task");
  expect(await screen.findByText("Not allowed: you must be the task owner or an admin.")).toBeTruthy();
  // After the refused deletion the task must still be open.
  expect(screen.getByRole("heading", { name: "Task b" })).toBeTruthy();
});
