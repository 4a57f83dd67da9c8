/*
 * Checks the rules behind the work screens without drawing anything: lanes and drops, patches and
 * their order of sending, due dates, triage texts, workload and velocity. Most inputs pass through
 * the parsers first, so the tests also rely on the defaults those fill in. Time is mostly passed
 * in as a fixed value, and answers of the service are promises that the test settles by hand,
 * which keeps the order of events certain.
 */
import { expect, it } from "vitest";
import { taskFieldsOf, taskFormOf } from "../../channels";
import { parseBoardColumns, parseCrewlineAgent, parseCrewlineTask, parseTriageSuggestions } from "../../crewline";
import { applyTaskPatch, changedFields, withReopen } from "./board/apply-task-patch";
import { buildKanbanColumns, columnCue, moveInto, wipCountLabel } from "./board/kanban-columns";
import { taskChanges } from "./board/task-changes";
import { changeGate } from "./frame/change-gate";
import { myWorkDueLabel } from "./my-tasks/my-work-due-label";
import { buildTeamVelocity, computeVelocityTrend } from "./sprints/team-velocity";
import { assigneeHint, snoozeLeftLabel, withLabel, withSureness } from "./triage/triage-rules";
import { averageLoad, dayTitle, loadBand, rangeStart, taskSpan, timelineBarGeometry } from "./workload/workload-rules";

const task = (id: string, fields: object = {}) => parseCrewlineTask({ id, ...fields });
/**
 * "ideas" maps to no status, so only a columnId can bring a task there.
 */
const COLUMNS = parseBoardColumns([
  { id: "next", name: "Next", mapsToStatus: "todo", wipLimit: 1, color: "yellow" },
  { id: "work", name: "In work", mapsToStatus: "in_progress" },
  { id: "ideas", name: "Ideas" },
]);
/**
 * Writes each lane as its key followed by the ids it holds, so "next a d" is the lane "next" with
 * two tasks.
 */
const places = (tasks: ReturnType<typeof task>[], columns = COLUMNS) =>
  buildKanbanColumns(tasks, columns).map(({ key, tasks: held }) => [key, ...held.map(({ id }) => id)].join(" "));

it("puts each task into its column, that of its status, or one of its own", () => {
  const tasks = [
    task("a", { status: "done", columnId: "next" }),
    task("b", { status: "in_progress", columnId: "gone" }),
    task("c", { status: "cancelled" }),
    task("d"),
  ];
  // The column of "a" wins over its status. "b" names an unknown column and falls back to its
  // status, and "c" finds neither, so a lane is added at the end.
  expect(places(tasks)).toEqual(["next a d", "work b", "ideas", "status:cancelled c"]);
  // Without columns the known statuses stand even when empty, and an unknown one follows them.
  expect(places([task("e", { status: "qa_hold" })], [])).toEqual([
    ...["todo", "in_progress", "blocked", "review", "done", "cancelled", "qa_hold e"],
  ]);
  const [next, , , cancelled] = buildKanbanColumns(tasks, COLUMNS);
  if (!next || !cancelled) throw new Error("There is no such lane");
  // Two tasks, "a" and "d", stand against a limit of 1. Yellow becomes the amber tone, which gives
  // the cue "review".
  expect([wipCountLabel(next), columnCue(next), cancelled.label]).toEqual([
    "Over WIP limit: 2 of 1",
    "review",
    "Cancelled",
  ]);
});

it("moves a card dropped on a status out of its old column, and not one that lies there already", () => {
  const dropped = task("a", { status: "in_progress", columnId: "work" });
  const lanes = buildKanbanColumns([dropped, task("c", { status: "cancelled" })], COLUMNS);
  const changes = lanes.map((lane) => moveInto(lane, dropped));
  // In the order of the lanes: "work" gives null because the card lies there, and the lane without
  // a board column changes the status instead.
  expect(changes).toEqual([{ columnId: "next" }, null, { columnId: "ideas" }, { status: "cancelled" }]);
  // The patch names only a status, yet the old columnId has to go as well: a known column is
  // looked up first and would keep the card in "work".
  expect(places([applyTaskPatch(dropped, { status: "cancelled" }, [])])).toContain("status:cancelled a");
  // Only a patch that sets a status gets the reopen flag; a change of column alone stays as it is.
  expect(withReopen(task("d", { status: "done" }), { status: "todo" })).toEqual({ status: "todo", reopen: true });
  expect(withReopen(task("d", { status: "done" }), { columnId: "next" })).toEqual({ columnId: "next" });
});

it("sends only what the user has changed in the dialog, since others may have changed the rest", () => {
  const edited = task("a", { title: "Old", description: "Words", priority: "low", assignedAgentId: "solder" });
  const form = taskFormOf(edited, {});
  // The round trip through JSON leaves what would really be sent: undefined fields vanish, null
  // ones stay.
  const sent = (change: Partial<typeof form>) =>
    JSON.parse(JSON.stringify(changedFields(edited, taskFieldsOf({ ...form, ...change }, edited))));
  expect(sent({ priority: "high" })).toEqual({ priority: "high" });
  // An empty choice has to arrive as null, since a field left out would mean no change.
  expect(sent({ assignedAgentId: "" })).toEqual({ assignedAgentId: null });
});

it("shows who gets a task before the service has answered", () => {
  const ines = parseCrewlineAgent({ id: "i", name: "Ines", agentType: "human" });
  const given = applyTaskPatch(task("a", { storyPoints: 3 }), { assignedAgentId: "i", dueDate: null }, [ines]);
  // The name and type come from the list of agents, and fields outside the patch, such as the
  // story points, are kept.
  expect(given).toMatchObject({ assigneeName: "Ines", assigneeType: "human", assignedAgentIds: ["i"], storyPoints: 3 });
  const taken = applyTaskPatch(given, { assignedAgentId: null }, [ines]);
  expect(taken).toMatchObject({ assigneeName: undefined, assignedAgentIds: [] });
});

it("takes back the refused change alone, and lets no answer undo the next change", async () => {
  const shown: string[] = [];
  const answers: ((isTaken: boolean) => void)[] = [];
  const change = taskChanges({
    apply: (one, patch) => applyTaskPatch(one, patch, []),
    show: ({ title, status }) => void shown.push(`${title} ${status}`),
    send: (id, patch) =>
      new Promise((resolve, reject) => {
        // An accepted answer holds the old title and its own patch only, so it knows nothing of a
        // change still waiting.
        answers.push((isTaken) =>
          isTaken ? resolve(task(id, { title: "Mast", ...patch })) : reject(new Error("Refused")),
        );
      }),
  });
  const mast = task("a", { title: "Mast" });
  const moved = change(mast, { status: "review" });
  const renamed = change(mast, { title: "Mainmast" });
  // Sending starts in a promise callback, so one turn is needed before the first request exists.
  await Promise.resolve();
  // Both changes show already, but the second is not sent until the first is settled.
  expect([answers.length, shown.at(-1)]).toEqual([1, "Mainmast review"]);
  answers[0]?.(false);
  await expect(moved).rejects.toThrow("Refused");
  expect(shown.at(-1)).toBe("Mainmast todo");
  answers[1]?.(true);
  await renamed;
  expect(shown.at(-1)).toBe("Mainmast todo");
});

it("asks again for a list that was asked for before a change", async () => {
  const gate = changeGate();
  const lists = ["old", "new"];
  let release = () => {};
  const list = gate.settled(async () => {
    const answer = lists.shift();
    // Holds back the first answer until release is called, so that a change can run in between.
    if (answer === "old") await new Promise<void>((resolve) => (release = resolve));
    return answer;
  });
  await Promise.resolve();
  await gate.run(async () => {});
  release();
  // The list function ran twice: "old" was thrown away because a change came after it was asked
  // for.
  expect(await list).toBe("new");
});

it("takes a due date for a day of the user's own calendar", () => {
  const zone = process.env["TZ"];
  process.env["TZ"] = "America/New_York";
  // At 23:30 in New York it is already March 11 in UTC, so counting by UTC days would shift these
  // labels.
  const now = new Date(2026, 2, 10, 23, 30);
  const labels = ["2026-03-10", "2026-03-09T00:00:00Z", "2026-03-07", "2026-03-11", "2026-03-16", "2026-03-17", "soon"];
  // The time part is ignored: midnight UTC on March 9 is still March 8 in New York, but counts as
  // the 9th. Six days ahead is still counted, seven gives the date, and an unreadable text gives
  // no label.
  expect(labels.map((due) => myWorkDueLabel(due, now)?.text)).toEqual([
    ...["Today", "1d overdue", "3d overdue", "Tomorrow", "in 6d", "Mar 17", undefined],
  ]);
  process.env["TZ"] = zone;
});

it("says how long an item still sleeps", () => {
  const now = new Date("2026-03-10T12:00:00Z");
  const times = ["2026-03-11T12:00:00Z", "2026-03-10T15:00:00Z", "2026-03-10T12:00:10Z", "2026-03-10T11:00:00Z", ""];
  // Ten seconds still read as one minute; a time gone by is "elapsed", and an empty one gives
  // null.
  expect(times.map((time) => snoozeLeftLabel(time, now))).toEqual([
    ...["1d left", "3h left", "1m left", "snooze elapsed", null],
  ]);
  const { suggestedAssignee } = parseTriageSuggestions({ suggestedAssignee: { agentId: "a", confidence: 0.876 } });
  // 0.876 is rounded to 88%, a missing confidence adds nothing, and a label already in the list is
  // not added twice.
  expect([assigneeHint(suggestedAssignee), withSureness("Mast", undefined), withLabel("hull, mast", "mast")]).toEqual([
    ...["AI suggests a (88%)", "Mast", "hull, mast"],
  ]);
});

it("places tasks in the three weeks, and bands the load", () => {
  const start = rangeStart(new Date(2026, 2, 15, 9));
  // March 15, 2026 is a Sunday, so the range begins on the Monday before it, at midnight.
  expect(start).toEqual(new Date(2026, 2, 9));
  const bar = (createdAt: string, dueDate?: string) =>
    timelineBarGeometry(taskSpan(task("a", { createdAt, dueDate }), start), start);
  // Day 0 is March 9 and day 20 the last. A task due before it has no bar, and March 28 is day 19,
  // which leaves 2 days however late the end. A due date before the creation gives one day, an
  // unreadable one four.
  expect([
    bar("2026-03-01T12:00:00", "2026-03-08"),
    bar("2026-03-01T12:00:00", "2026-03-09"),
    bar("2026-03-28T12:00:00", "2026-05-01"),
    bar("2026-03-10T12:00:00", "2026-03-02"),
    bar("2026-03-10T12:00:00", "some day"),
  ]).toEqual([null, { from: 0, days: 1 }, { from: 19, days: 2 }, { from: 1, days: 1 }, { from: 1, days: 4 }]);
  // Both limits belong to the higher band.
  expect([59.9, 60, 85].map(loadBand)).toEqual(["free", "some", "over"]);
  const agent = (currentTasks: string[], status?: string) => parseCrewlineAgent({ currentTasks, status, capacity: 2 });
  // One of two is 50% and none is 0%, which makes 25; the offline agent is left out, or the
  // average would be 50.
  expect(averageLoad(0, [agent(["a"]), agent([]), agent(["a", "b"], "offline")])).toBe(25);
  expect(
    dayTitle("Solder", "Mar 9", [..."abcdef"])
      .split("\n")
      .slice(-2),
  ).toEqual(["• e", "…+1"]);
});

// The forecast matches the mean of the last three sprints, or of both where there are only two: 4
// and 30 give 17. A fall from 10 to 9 still counts as stable.
it.each([
  [[10, 10, 10, 12, 12, 12], "increasing", 12],
  [[10, 10, 10, 9, 9, 9], "stable", 9],
  [[10, 8, 8, 8], "decreasing", 8],
  [[4, 30], "stable", 17],
])("reads the trend of %j as %s", (velocities, trend, predictedVelocity) => {
  const sprints = velocities.map((velocity, place) => ({
    ...{ id: `${place}`, name: "Sprint", goal: undefined, status: "completed", boardId: null, velocity, capacity: 20 },
    ...{ startDate: `2026-01-0${place + 1}`, endDate: undefined, taskIds: [], teamMembers: [] },
    ...{ createdAt: undefined, updatedAt: undefined },
  }));
  // The sprints go in newest first, and "increasing" must still mean growth over time.
  expect(computeVelocityTrend(sprints.toReversed())).toMatchObject({ trend, predictedVelocity });
  const samples = velocities.map((velocity, place) => ({ sprintId: `${place}`, sprintName: "Sprint", velocity }));
  const report = { window: 6, sampleCount: 6, averageVelocity: 7.6, samples, suggestedCapacity: null };
  // The samples carry no capacity, so the 20 has to come from the sprint with the same id.
  expect(buildTeamVelocity(report, sprints).points[0]).toMatchObject({ capacity: 20 });
  // Without samples there are no points, and the report's own average serves as the forecast.
  expect(buildTeamVelocity({ ...report, samples: [] }, sprints)).toMatchObject({ points: [], predictedVelocity: 7.6 });
});
