/*
 * Drives the rendered tabs against a fake engine and a fake host, and checks both what a person
 * would see and which requests went out. Tests put functions into the shared `answers` table,
 * which `reply` consults for each request, then render through `open` and act through `press` and
 * the screen queries. `beforeEach` rebuilds that table, the tasks and the signed-in user, so a
 * test states only where it departs from two boards and one task. Replacing an entry halfway
 * through a test plays the part of somebody else changing the stored data.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineRequest, startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost, tokenOf } from "../../core/session/testing/fake-host";

// This observer takes the calls and never reports back, so components can create one here but are
// not told of a size.
vi.stubGlobal(
  "ResizeObserver",
  class {
    observe() {}
    disconnect() {}
  },
);
/**
 * The engine's address and the host have to be in place before the modules under test load. Static
 * imports are hoisted above these statements and would run first, hence the awaited `import()`
 * calls below.
 */
const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const host = installFakeHost();
const { CrewlineTabs } = await import(".");
const { openPlace } = await import("@core");
const { resetCrewlineContext } = await import("../../crewline");
const user = await import("../../core/session/user-auth");
afterAll(engine.stop);

/**
 * `reply` reads a missing status as 200 and missing data as an empty list. With another status
 * `data` becomes the error, while `headers` and `after` go to the engine as they are.
 */
type Answer =
  | { status?: number; data?: unknown; meta?: object; headers?: Record<string, string>; after?: Promise<unknown> }
  | "hang";

/**
 * Keyed by method and path, as in "GET /boards/b1", and called anew for each request, so a
 * replaced entry counts from the next request on.
 */
let answers: Record<string, (body: Record<string, unknown>) => Answer>;
let tasks: Record<string, unknown>[];
/**
 * Only Next is tied to a status. Ideas has none, and the test that makes a task there expects a
 * request naming the column itself.
 */
const columns = [
  { id: "next", name: "Next", mapsToStatus: "todo" },
  { id: "ideas", name: "Ideas" },
];
const refused = (message: string): Answer => ({ status: 409, data: message });

/**
 * The prefix and the query are cut off before the lookup: "GET
 * /api/crewline/boards/b1/tasks?closed=2000" finds "GET /boards/b1/tasks". A request without an
 * entry gets 200 and an empty list, so a test need not name every read that a tab makes.
 */
function reply({ method, path, body }: EngineRequest) {
  const answer = answers[`${method} ${path.replace("/api/crewline", "").replace(/\?.*/, "")}`]?.(
    JSON.parse(body || "{}"),
  );
  if (answer === "hang") return answer;
  const { status = 200, data = [], meta, ...rest } = answer ?? {};
  return { status, ...rest, json: status === 200 ? { data, meta } : { error: data } };
}

// The modules are imported once for all the tests, so storage, the user and the Crewline context
// would carry over from one test to the next unless they were cleared here.
beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  user.clearUserAuth();
  // The expiry counts in seconds since 1970, and 4e9 falls in the year 2096, so the token stays
  // valid throughout, also where a test moves the clock forward.
  user.setUserToken(tokenOf({ exp: 4e9 }));
  resetCrewlineContext();
  tasks = [{ id: "mast", taskKey: "TASK-1", title: "Mend the mast", columnId: "next", status: "todo" }];
  answers = {
    "GET /boards": () => ({
      data: [
        { id: "b1", name: "Hull" },
        { id: "b2", name: "Sails" },
      ],
    }),
    "GET /boards/b1": () => ({ data: { columns } }),
    "GET /boards/b1/tasks": () => ({ data: tasks }),
  };
  engine.answer(reply);
});

/**
 * Returns without waiting for any data, so a test awaits its first text itself. Without a name the
 * tab that is selected at the start stays open.
 */
const open = (tab?: string) => {
  render(<CrewlineTabs skin="new" />);
  if (tab) fireEvent.click(screen.getByRole("tab", { name: tab }));
};
/**
 * Looks the button up at once and throws unless exactly one matches, so whatever brings the button
 * must have been awaited before.
 */
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));
const lane = (name: string) => within(screen.getByRole("region", { name }));
/**
 * Pushes the event that tells of a change made elsewhere. It carries no new data: a test changes
 * `answers` first, and the page has to read again to see it. `act` lets React finish the updates
 * that the event causes.
 */
const tellOfChange = () =>
  act(() =>
    host.push("onChannelEvent", { slug: "x", type: "work_object.invalidate", entity_type: "task", id: "mast" }),
  );
const sent = (method: string) => engine.requests.filter((request) => request.method === method);

it("reads the boards before anything else, and says nothing of none until it has", async () => {
  const boards = answers["GET /boards"];
  answers["GET /boards"] = () => refused("The boards are being moved");
  open();
  expect(await screen.findByText(/The boards are being moved/)).toBeTruthy();
  expect(screen.queryByText(/No boards on this/)).toBeNull();
  // The refused list leaves no board to ask for, so a request for tasks at this point would mean
  // that one was guessed.
  expect(engine.requests.some(({ path }) => path.includes("tasks"))).toBe(false);
  if (boards) answers["GET /boards"] = boards;
  press("Refresh");
  expect(await screen.findByText("Mend the mast")).toBeTruthy();
  expect(screen.getByRole("button", { name: "Board" }).textContent).toBe("Hull");
});

it("shows what others change while the board is being read", async () => {
  open();
  await screen.findByText("Mend the mast");
  // The first re-read swaps in the new title for later reads, reports another change, and then
  // holds its own answer, with the old title, for 700 ms. "Mend the sail" can therefore only
  // appear if the change that came during the read leads to one more read.
  answers["GET /boards/b1/tasks"] = () => {
    answers["GET /boards/b1/tasks"] = () => ({ data: [{ ...tasks[0], title: "Mend the sail" }] });
    tellOfChange();
    return { data: tasks, after: new Promise((read) => setTimeout(read, 700)) };
  };
  tellOfChange();
  expect(await screen.findByText("Mend the sail")).toBeTruthy();
});

it("counts the tasks that were closed long ago, and lists more of them for whoever asks", async () => {
  // The closed tasks come as a count beside the list, not as entries: 1 listed and 43000 older
  // ones make the 43001 that the lane shows.
  const older = [{ columnId: "next", status: "done", count: 43_000 }];
  answers["GET /boards/b1/tasks"] = () => ({ data: tasks, meta: { older } });
  open();
  await screen.findByText("Mend the mast");
  expect(lane("Next").getByRole("img", { name: "43001 tasks" })).toBeTruthy();
  answers["GET /boards/b1/tasks"] = () => ({ data: [...tasks, { ...tasks[0], id: "old", title: "Fell the oak" }] });
  press("+43000 more");
  // Checked without waiting: the cards already there must stay while the longer list is on its
  // way.
  expect(screen.getByText("Mend the mast")).toBeTruthy();
  expect(await lane("Next").findByText("Fell the oak")).toBeTruthy();
  expect(sent("GET").filter(({ path }) => path.endsWith("/boards/b1/tasks?closed=2000"))).toHaveLength(1);
});

it("warns whoever edits a task that somebody has changed the same text, and leaves them the rest", async () => {
  // Both texts differ from what the editor was opened with, but only the description is edited
  // here too. So the description must clash and the title must not.
  const theirs = { ...tasks[0], description: "Use pine", title: "Mend the foremast" };
  answers["GET /tasks/mast"] = () => ({ data: tasks[0] });
  answers["PUT /tasks/mast"] = (body) => ({ data: { ...theirs, ...body } });
  open();
  fireEvent.click(await screen.findByText("Mend the mast"));
  fireEvent.click(await screen.findByRole("button", { name: "Edit" }));
  const dialog = within(await screen.findByRole("dialog", { name: "Edit Task" }));
  fireEvent.change(dialog.getByRole("textbox", { name: "Description" }), { target: { value: "Use oak" } });
  expect(dialog.queryByText(/^Somebody has changed/)).toBeNull();
  // The stored task is changed only after two reads of it have reached the engine, so neither of
  // them can carry the other person's text and the edit starts from the old one.
  await waitFor(() => expect(sent("GET").filter(({ path }) => path.endsWith("/tasks/mast"))).toHaveLength(2));
  answers["GET /tasks/mast"] = () => ({ data: theirs });
  tellOfChange();
  expect((await dialog.findByText(/^Somebody has changed/)).textContent).toContain("the description meanwhile");
  press("Save changes");
  // The save sends only the edited description, so their title survives. `before` holds the values
  // from the latest read, not those from when the dialog opened.
  const before = { title: theirs.title, description: theirs.description };
  await waitFor(() =>
    expect(sent("PUT").map(({ body }) => JSON.parse(body))).toEqual([{ description: "Use oak", before }]),
  );
});

it("leaves no card of one board under the name of another", async () => {
  // With the second board refused no new cards arrive to replace the old ones, so the first
  // board's card can only vanish by being cleared.
  answers["GET /boards/b2/tasks"] = () => refused("No sails");
  open();
  await screen.findByText("Mend the mast");
  press("Board");
  fireEvent.click(screen.getByRole("menuitemradio", { name: "Sails" }));
  expect(await screen.findByText(/No sails/)).toBeTruthy();
  expect(screen.queryByText("Mend the mast")).toBeNull();
});

it("changes a task in the table, and takes back what is refused with the reason in view", async () => {
  answers["PUT /tasks/mast"] = () => refused("Solder has the task open");
  open();
  await screen.findByText("Mend the mast");
  fireEvent.click(screen.getByRole("radio", { name: "Table" }));
  press("To Do");
  fireEvent.change(screen.getByRole("combobox", { name: "Status" }), { target: { value: "review" } });
  // Checked without waiting: the new status shows before the service has answered, and the refusal
  // then puts "To Do" back.
  expect(screen.getByRole("button", { name: "Review" })).toBeTruthy();
  expect(await screen.findByText(/Solder has the task open/)).toBeTruthy();
  expect(screen.getByRole("button", { name: "To Do" })).toBeTruthy();
  // Makes the page read the tasks a third time. The reason for the refusal must outlast that
  // reload.
  fireEvent(document, new Event("visibilitychange"));
  await waitFor(() => expect(sent("GET").filter(({ path }) => path.endsWith("/tasks"))).toHaveLength(3));
  expect(screen.getByText(/Solder has the task open/)).toBeTruthy();
});

it("makes a new task in the lane whose button was pressed", async () => {
  // The answer puts the task in Next whatever was asked, so it lands in Ideas only through the
  // second request, which sends nothing but the column.
  answers["POST /tasks"] = (body) => ({ data: { ...body, id: "new", columnId: "next" } });
  answers["PUT /tasks/new"] = (body) => ({ data: { id: "new", title: "Paint it", ...body } });
  open();
  await screen.findByText("Mend the mast");
  press("New task in Ideas");
  fireEvent.change(screen.getByRole("textbox", { name: "Title" }), { target: { value: "Paint it" } });
  press("Create task");
  expect(await lane("Ideas").findByText("Paint it")).toBeTruthy();
  await waitFor(() => expect(sent("PUT").map(({ body }) => JSON.parse(body))).toEqual([{ columnId: "ideas" }]));
});

it("shows a task that is opened from elsewhere, whichever tab is open", async () => {
  answers["GET /tasks/far_away"] = () => ({ data: { id: "far_away", title: "Buy rope" } });
  open("Workload");
  // `void` keeps the callback from handing a promise to `act`, which would otherwise have to be
  // awaited.
  act(() => void openPlace({ kind: "task", id: "far_away" }));
  expect(await screen.findByRole("dialog", { name: "Task Buy rope" })).toBeTruthy();
  expect(screen.getByRole("tab", { name: "Board" }).getAttribute("aria-selected")).toBe("true");
});

it("empties the page when the service answers for another workspace, and comes back by connecting anew", async () => {
  const work = (): Answer => ({
    data: { openTotal: 1, buckets: { overdue: { total: 12, truncated: true, items: tasks } } },
  });
  answers["GET /me/work"] = work;
  open("My Tasks");
  expect(await screen.findByText("showing 1")).toBeTruthy();
  // The header names another workspace than the one in use. The tasks on screen must go then, even
  // though the request itself succeeded with status 200.
  answers["GET /me/work"] = () => ({ headers: { "X-Crewline-Workspace-Id": "another" } });
  press("Refresh");
  expect((await screen.findAllByText(/workspace changed during this session/)).length).toBeGreaterThan(0);
  expect(screen.queryByText("Mend the mast")).toBeNull();
  answers["GET /me/work"] = work;
  press("Reconfigure connection");
  press("Connect");
  expect(await screen.findByText("Mend the mast")).toBeTruthy();
});

it("gives back a page whose connection was only looked at, and the keyboard with it", async () => {
  answers["GET /triage"] = () => ({ data: [{ id: "i1", title: "Leak", status: "pending" }] });
  open("Triage");
  await screen.findByText("Leak");
  press("Reconfigure connection");
  press("Cancel");
  expect(await screen.findByText("Leak")).toBeTruthy();
  // Cancelling must put the focus back on the button that opened the connection page, or a
  // keyboard user would lose their place.
  expect(document.activeElement).toBe(screen.getByRole("button", { name: "Reconfigure connection" }));
});

it("moves an accepted request on, and names the task that it has become", async () => {
  const item = { id: "i1", title: "Leak", status: "pending" };
  answers["GET /triage"] = () => ({ data: [item] });
  open("Triage");
  await screen.findByText("Leak");
  answers["POST /triage/i1/process"] = (body) => {
    // Changes the very object that the list answer holds, so a later read of the list finds the
    // request accepted as well.
    Object.assign(item, { status: "accepted", convertedTaskId: "t9" });
    expect(body).toEqual({ triageId: "i1", action: "accept", processedBy: "unknown" });
    return { data: item };
  };
  press("Accept");
  // The search is confined to the dialog because the button behind it bears the same name.
  fireEvent.click(within(screen.getByRole("dialog")).getByRole("button", { name: "Accept" }));
  expect(await screen.findByText("Nothing in “pending”.")).toBeTruthy();
  fireEvent.click(screen.getByRole("tab", { name: /Processed/ }));
  expect(await screen.findByText("→ task t9")).toBeTruthy();
});

it("sends a form once its answers do, and says which task came of it", async () => {
  // The second field is asked only once the first is filled. That is why it is absent after the
  // failed submit, appears after "Anna", and, being optional, does not hold up the second submit.
  const fields = [
    { id: "a", label: "Which boat?", required: true, order: 1 },
    { id: "b", label: "Since when?", order: 2, conditional: { dependsOnFieldId: "a", showWhen: "is_filled" } },
  ];
  answers["GET /forms"] = () => ({ data: [{ id: "f1", name: "Report a leak", fields, createsTask: true }] });
  answers["POST /forms/f1/submissions"] = (body) => ({ data: { id: "s1", taskId: "t7", ...body } });
  open("Forms");
  await screen.findByText("Report a leak");
  press("Preview");
  press("Submit");
  expect(await screen.findByText("Which boat? is required")).toBeTruthy();
  expect(screen.queryByLabelText("Since when?")).toBeNull();
  fireEvent.change(screen.getByLabelText("Which boat? *"), { target: { value: "Anna" } });
  expect(screen.getByLabelText("Since when?")).toBeTruthy();
  press("Submit");
  expect(await screen.findByText(/A task was created from this submission \(task t7\)/)).toBeTruthy();
  expect(JSON.parse(sent("POST")[0]?.body ?? "")).toEqual({ data: { a: "Anna" } });
});

it("keeps what others have made of a form's fields since its editor was opened", async () => {
  // Each field's order is its place in the arguments, so a call describes the whole stored form
  // anew.
  const stored = (...fields: [id: string, label: string][]) => {
    const data = [{ id: "f1", name: "Hail", fields: fields.map(([id, label], order) => ({ id, label, order })) }];
    answers["GET /forms"] = () => ({ data });
  };
  stored(["a", "Where?"], ["b", "When?"], ["c", "Who?"], ["d", "Why?"]);
  answers["PUT /forms/f1"] = (body) => ({ data: { id: "f1", name: "Hail", ...body } });
  open("Forms");
  await screen.findByText("Hail");
  press("Edit");
  press("Delete Where?");
  press(/^Short text.*Why/);
  fireEvent.change(screen.getByLabelText("Label"), { target: { value: "Why exactly?" } });
  // Here `a` was deleted and `d` renamed. Meanwhile `c` was removed elsewhere, `b` renamed, and
  // `x` and `y` added. The saved list must hold both sets of changes, which leaves x, b, d, y,
  // numbered afresh from 0 to 3.
  stored(["a", "Where?"], ["x", "How many?"], ["b", "When, about?"], ["d", "Why?"], ["y", "Photos?"]);
  press("Save changes");
  await waitFor(() => expect(sent("PUT")).toHaveLength(1));
  const { fields } = JSON.parse(sent("PUT")[0]?.body ?? "") as { fields: { label: string; order: number }[] };
  expect(fields.map(({ label, order }) => `${order} ${label}`)).toEqual([
    ...["0 How many?", "1 When, about?", "2 Why exactly?", "3 Photos?"],
  ]);
});

it("says which words of a form somebody else has changed too, before they are replaced", async () => {
  const store = (label: string, name = "Hail") => {
    const fields = [
      { id: "a", label: "Where?" },
      { id: "b", label, order: 1 },
    ];
    answers["GET /forms"] = () => ({ data: [{ id: "f1", name, fields }] });
  };
  store("When?");
  answers["PUT /forms/f1"] = (body) => ({ data: { id: "f1", name: "Hail", ...body } });
  open("Forms");
  await screen.findByText("Hail");
  press("Edit");
  press(/^Short text.*When/);
  fireEvent.change(screen.getByLabelText("Label"), { target: { value: "At what hour?" } });
  store("On which day?");
  press("Save changes");
  // The first press only warns and sends nothing, since the label was changed on both sides. The
  // later press, with the warnings in view, does save.
  expect(await screen.findByText(/^Somebody has changed the field/)).toBeTruthy();
  expect(sent("PUT")).toEqual([]);
  store("On which day?", "Hailstones");
  fireEvent.change(screen.getByLabelText("Form name"), { target: { value: "Storm" } });
  tellOfChange();
  expect(await screen.findByText(/^Somebody has changed the name/)).toBeTruthy();
  press("Save changes");
  await waitFor(() => expect(sent("PUT")).toHaveLength(1));
  // The empty object accepts any first field, but the list must still have exactly two entries.
  expect(JSON.parse(sent("PUT")[0]?.body ?? "")).toMatchObject({
    name: "Storm",
    fields: [{}, { label: "At what hour?" }],
  });
});

it("brings back only the form whose deletion was refused", async () => {
  answers["GET /forms"] = () => ({
    data: [
      { id: "f1", name: "Leaks" },
      { id: "f2", name: "Sails" },
    ],
  });
  answers["DELETE /forms/f1"] = () => refused("It is in use");
  open("Forms");
  await screen.findByText("Leaks");
  press("More for Leaks");
  // The menu entry only asks; the button found next confirms, and only then does the request go
  // out that is refused.
  fireEvent.click(screen.getByRole("menuitem", { name: "Delete" }));
  fireEvent.click(await screen.findByRole("button", { name: "Delete" }));
  expect(await screen.findByText(/It is in use/)).toBeTruthy();
  expect(screen.getByText("Leaks")).toBeTruthy();
});

it("tells at last of a service that never answers", async () => {
  // The fake clock also moves on with real time, so the polling of `findByRole` and the engine's
  // traffic do not stall while the test jumps ahead.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  answers["GET /sprints"] = () => "hang";
  open("Sprints");
  await act(() => vi.advanceTimersByTimeAsync(20_500));
  expect(await screen.findByRole("button", { name: "Retry" })).toBeTruthy();
  // On other connections too, as the first may be dead.
  expect(engine.requests.filter(({ path }) => path.endsWith("/sprints"))).toHaveLength(3);
  vi.useRealTimers();
});
