/*
 * Runs the tasks tab in both looks against a fake engine and checks what it shows and what it
 * sends. Before each test the task list is set up anew and refusal is cleared; a test may replace
 * either one to steer the engine's next answers. Most checks go through group, which finds a
 * status region by its name, and sent, which boils the writing requests down to method, path and
 * body. The last test calls the time and tone rules directly.
 */
import { createEvent, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
/**
 * Imported only now because static imports run before the code of a module, and the tab would then
 * load before qorEngineUrl is set.
 */
const { ChannelTasksTab } = await import("./channel-tasks-tab");
const { taskPriorityTone, taskTimeText } = await import("./task-rules");

/**
 * The id is the title, so a request for "/Print" tells at once which task it means. Properties in
 * more replace the defaults.
 */
const task = (title: string, status: string, more: object = {}) => ({
  ...{ id: title, title, status, priority: "low", created_at: new Date().toISOString() },
  ...more,
});
let tasks: ReturnType<typeof task>[];
let refusal: EngineAnswer | null;
beforeEach(() => {
  tasks = [
    task("Print", "pending", { assigned_to: "ines", assigned_name: "Ines" }),
    task("Compare", "review", { assigned_to: "almanac", assigned_type: "agent", assigned_name: "almanac" }),
    task("Sweep", "completed"),
    task("Order", "failed"),
    task("Wait", "blocked"),
    task("Forget", "cancelled"),
  ];
  refusal = null;
  // Reads tasks and refusal at each request, so a test can change them after rendering. Writes
  // leave tasks as it is, so a move seen on screen comes from the tab's own state and not from a
  // fresh list.
  engine.answer(({ method }) => (method === "GET" ? { json: { tasks } } : (refusal ?? {})));
});
const members = [
  { member_id: "ines", member_type: "user" as const, role: "", name: "Ines", slug: "ines" },
  { member_id: "almanac", member_type: "agent" as const, role: "", name: "almanac", slug: "almanac" },
];
const tab = (skin: "new" | "classic" = "new", changes = 0) => (
  <ChannelTasksTab channelSlug="lab" members={members} skin={skin} changes={changes} />
);
const user = userEvent.setup();
/**
 * Keeps what follows "/tasks" in the path, which is empty for a new task. A request without a
 * body, such as DELETE, gives two entries instead of three.
 */
const sent = () =>
  engine.requests
    .filter(({ method }) => method !== "GET")
    .map(({ method, path, body }) => [method, path.split("/tasks")[1], ...(body ? [JSON.parse(body)] : [])]);
const group = async (name: string) => within(await screen.findByRole("region", { name }));
/**
 * Gives the titles in document order, so the checks cover the order of groups as well as what is
 * shown.
 */
const titles = () =>
  screen.getAllByText((text) => tasks.some(({ title }) => title === text)).map(({ textContent }) => textContent);

it("shows tasks by status, without what is cancelled, and for one person", async () => {
  render(tab());
  await group("Pending");
  // Order comes before Wait in the list but after it on screen, as blocked tasks go before failed
  // ones. Forget is cancelled and missing.
  expect(titles()).toEqual(["Print", "Compare", "Sweep", "Wait", "Order"]);
  await user.click(screen.getByRole("checkbox", { name: "Show completed" }));
  // The box starts out checked, so this click hides the completed Sweep and the failed Order,
  // while the blocked Wait stays.
  expect(titles()).toEqual(["Print", "Compare", "Wait"]);
  await user.selectOptions(screen.getByRole("combobox", { name: "Assignee" }), "ines");
  expect(titles()).toEqual(["Print"]);
});

it.each(["new", "classic"] as const)(
  "gives the browser no more of a long description than shows (%s)",
  async (skin) => {
    // Makes 17 times 500, or 8500 characters, so the item may hold fewer than 4250 at first.
    const description = "The fans ice up. ".repeat(500);
    tasks = [task("Print", "pending", { description })];
    render(tab(skin));
    const shown = async () => (await group("Pending")).getByRole("listitem").textContent?.length;
    expect(await shown()).toBeLessThan(description.length / 2);
    // The classic card cuts with Clamp rather than LongText, and the part about "Show more" is for
    // the new look's row.
    if (skin === "classic") return;
    await user.click(screen.getByRole("button", { name: "Show more" }));
    expect(await shown()).toBeGreaterThan(description.length);
  },
);

it("changes a task only once the engine has agreed", async () => {
  render(tab());
  refusal = { status: 500, json: { error: "Not now." } };
  await user.click((await group("Review")).getByRole("button", { name: "Accept" }));
  await screen.findByText("Not now.");
  // The refused change must leave the task in its old group, with the error shown.
  expect((await group("Review")).getByText("Compare")).toBeTruthy();
  refusal = null;
  await user.click((await group("Review")).getByRole("button", { name: "Send back" }));
  await waitFor(async () => expect((await group("In Progress")).getByText("Compare")).toBeTruthy());
  await user.click((await group("In Progress")).getByRole("button", { name: "Move to" }));
  // Typing the first letters picks Review in the open menu, and Enter chooses it.
  await user.keyboard("Rev{Enter}");
  await waitFor(async () => expect((await group("Review")).getByText("Compare")).toBeTruthy());
  await user.click((await group("Pending")).getByRole("button", { name: "Cancel" }));
  await waitFor(() => expect(screen.queryByText("Print")).toBeNull());
  // Drops the refused Accept, which was sent as well. Cancel is a DELETE and not a PUT with
  // another status.
  expect(sent().slice(1)).toEqual([
    ["PUT", "/Compare", { status: "in_progress" }],
    ["PUT", "/Compare", { status: "review" }],
    ["DELETE", "/Print"],
  ]);
});

it("moves a dragged task to another group, and leaves one on its own or from elsewhere", async () => {
  render(tab("classic"));
  // Returns whether the region prevented the default of dragover, which is how an element tells
  // the browser that it takes a drop.
  const drop = async (name: string, text = "") => {
    const place = await screen.findByRole("region", { name });
    // Gives back only the text passed in and stores nothing, so the id of a lifted task has to
    // come from the hook's own memory.
    const dataTransfer = { getData: () => text, setData: () => undefined, dropEffect: "", effectAllowed: "" };
    const over = createEvent.dragOver(place, { dataTransfer });
    fireEvent(place, over);
    fireEvent.drop(place, { dataTransfer });
    return over.defaultPrevented;
  };
  const lift = async (title: string) => {
    const card = (await screen.findByText(title)).closest("li") as HTMLElement;
    fireEvent.dragStart(card, { dataTransfer: { setData: () => undefined } });
  };
  // Print is dropped on the group it is already in, which must send nothing. That drop also ends
  // the drag, so the next one has only its foreign text, which names no task.
  await lift("Print");
  await drop("Pending");
  await drop("Review", "somebody else's");
  await lift("Sweep");
  expect(await drop("Review")).toBe(true);
  // The region of stuck tasks takes no drops, even with the id of a real task.
  expect(await drop("Blocked / Failed", "Print")).toBe(false);
  await waitFor(() => expect(sent()).toEqual([["PUT", "/Sweep", { status: "review" }]]));
});

it("creates a task once, with its assignee, and keeps a half-written one while others work", async () => {
  const { rerender } = render(tab());
  await user.click(await screen.findByRole("button", { name: "New task" }));
  // Typed without a click on the field, so this also needs the title to have the focus once the
  // form opens.
  await user.keyboard("Call the growers");
  // The filter above the list has the same name, and the form's select is the last of them.
  await user.selectOptions(screen.getAllByRole("combobox", { name: "Assignee" }).at(-1) as HTMLElement, "almanac");
  tasks = [...tasks, task("News", "pending")];
  // A higher changes makes the tab fetch again. News must appear while the open form keeps its
  // words and assignee.
  rerender(tab("new", 1));
  await screen.findByText("News");
  const create = screen.getByRole("button", { name: "Create task" });
  // Two quick clicks must lead to one POST, which the count of two requests after the second task
  // confirms.
  await user.dblClick(create);
  await waitFor(() => expect(screen.queryByRole("form")).toBeNull());
  await user.click(screen.getByRole("button", { name: "New task" }));
  await user.keyboard("Second{Enter}");
  await waitFor(() => expect(sent()).toHaveLength(2));
  expect(sent()).toEqual([
    [
      ...["POST", ""],
      {
        ...{ title: "Call the growers", priority: "medium" },
        ...{ assignedTo: "almanac", assignedType: "agent", assignedName: "almanac" },
      },
    ],
    ["POST", "", { title: "Second", priority: "medium" }],
  ]);
});

it("has a half-written task again after a look at another tab, until it is cancelled", async () => {
  const title = () => screen.queryByRole<HTMLInputElement>("textbox", { name: "Title" })?.value;
  const { unmount } = render(tab());
  await user.click(await screen.findByRole("button", { name: "New task" }));
  await user.keyboard("Call the");
  // The draft has to outlive the component, as the next render is a new mount.
  unmount();
  const back = render(tab());
  expect(title()).toBe("Call the");
  await user.click(screen.getByRole("button", { name: "Cancel" }));
  back.unmount();
  render(tab());
  // Waits until the tab is there, or the missing title field would prove nothing.
  await screen.findByRole("button", { name: "New task" });
  expect(title()).toBeUndefined();
});

it("has its tones, and tells the time that is left or gone", () => {
  // The priority "odd" is in no table and so shows the fallback of each look.
  const toneOf = (priority: string) => [taskPriorityTone(priority, "new"), taskPriorityTone(priority, "classic")];
  expect([toneOf("urgent"), toneOf("odd")]).toEqual([
    ["tone-danger", "tone-danger"],
    ["faint", "tone-attention"],
  ]);
  const at = (minutes: number) => new Date(minutes * 60_000).toISOString();
  const time = (due: number | null) =>
    taskTimeText({ created_at: at(0), due_at: due && at(due) } as Parameters<typeof taskTimeText>[0], 90 * 60_000);
  // Now is minute 90. Without a due date the age counts from minute 0, and minute 30 is an hour
  // past; 150 leaves 60 minutes, and 3090 leaves 50 hours, rounded to two days.
  expect([time(null), time(30), time(150), time(90 + 3000)]).toEqual(["1h ago", "1h ago", "due in 1h", "due in 2d"]);
});
