/*
 * Checks the parsers and helpers of the boards through their common entry point. The inputs are
 * answers as a service may send them: snake_case names, numbers for ids, absent members and values
 * out of range. Most cases compare only the members that matter, so a record may gain others
 * without breaking them. No case needs the network or another case.
 */
import { expect, it } from "vitest";
import {
  boardColumnsForTasks,
  crewlineTaskIdFromToolResult,
  crewlineTaskIdFromUrl,
  formatRunDuration,
  mergeAgentAssignees,
  nonAssignableLabel,
  parseBoardColumns,
  parseCrewlineAgent,
  parseCrewlineComment,
  parseCrewlineForm,
  parseCrewlineNotification,
  parseCrewlineRun,
  parseCrewlineTask,
  parseMyCrewlineWork,
  parsePrLink,
  parseRunStep,
  parseRunVerification,
} from "..";

// The single assignee goes before the listed ones, so 12 and [5] give ["12", "5"]. An active run
// with an id outweighs hasActiveRun false, while one without an id is dropped. A null
// coordinatorMode is kept apart from an unknown one, which becomes undefined.
it.each([
  [
    { id: 7, task_key: "TASK-7", title: "" },
    { id: "7", key: "TASK-7", title: "Untitled", status: "todo" },
  ],
  [
    { assigned_agent_id: 12, assignedAgentIds: [5] },
    { assignedAgentId: "12", assignedAgentIds: ["12", "5"], assigneeType: "agent" },
  ],
  [{ assignedHumanId: "h" }, { assigneeType: "human", assignedAgentIds: [] }],
  [{ hasActiveRun: false, activeRun: { id: 1, status: "running" } }, { hasActiveRun: true }],
  [{ activeRun: { status: "running" } }, { hasActiveRun: false, activeRun: undefined }],
  [{ coordinatorMode: null }, { coordinatorMode: null }],
  [{ coordinatorMode: "other" }, { coordinatorMode: undefined }],
  [
    { labels: [{ name: "hull" }, "mast", ""], column_id: 3 },
    { labels: ["hull", "mast"], columnId: "3" },
  ],
])("reads the task %j", (answer, expected) => {
  expect(parseCrewlineTask(answer)).toMatchObject(expected);
});

it("reads what else the boards hold", () => {
  expect(parseCrewlineAgent({ agentType: "human", status: "offline" }).assignable).toBe(true);
  // No status is given, so dispatchable alone makes the reason "no_runtime".
  const parked = parseCrewlineAgent({ id: "a", dispatchable: false, external_source: "elsewhere" });
  expect(parked).toMatchObject({ assignable: false, nonAssignableReason: "no_runtime", origin: "elsewhere" });
  expect(nonAssignableLabel(parked)).toBe("no runtime");
  // The blank id drops the second column, but the third still takes its position from its place in
  // the sent list, 2, and so comes before 5. A limit of 0 means none.
  const columns = [{ id: "b", position: 5 }, { id: " " }, { id: "a", wip_limit: 0 }];
  expect(parseBoardColumns({ columns })).toMatchObject([
    { id: "a", position: 2, wipLimit: undefined },
    { id: "b", position: 5 },
  ]);
  expect(parseCrewlineNotification({ isRead: false, read_at: "now" }).isRead).toBe(true);
  expect(parseCrewlineComment({ parent_id: 7 }).parentId).toBe("7");
  expect(parseMyCrewlineWork({ data: {} })).toMatchObject({ openTotal: 0, buckets: { done_today: { items: [] } } });
  const form = parseCrewlineForm({ fields: [{ order: 3 }, { order: 1, options: [{ value: 4 }] }, { order: 2 }] });
  expect(form.fields.map(({ order }) => order)).toEqual([1, 2, 3]);
  // This is the field with order 1, which was sent second.
  expect(form.fields[0]?.options).toEqual([{ id: "4", label: "4", value: "4" }]);
});

it("shows assignees as the members' list names them", () => {
  const agents = [
    parseCrewlineAgent({ id: "a", name: "Solder" }),
    parseCrewlineAgent({ id: "i", name: "Ines", agentType: "human" }),
  ];
  // The id "gone" belongs to no member and adds nothing to the names. One person among the
  // assignees is enough for the type "human".
  const [task] = mergeAgentAssignees([parseCrewlineTask({ assignedAgentIds: ["a", "i", "gone"] })], agents);
  expect(task).toMatchObject({ assigneeName: "Solder, Ines", assigneeType: "human" });
  // The first six columns are skipped below. Of these three statuses only two add a column after
  // them, and not in the order given here.
  const own = ["review", "waiting_on_vendor", "qa_hold"].map((status) => ({ status }));
  expect(
    boardColumnsForTasks(own)
      .slice(6)
      .map(({ label }) => label),
  ).toEqual(["Qa Hold", "Waiting On Vendor"]);
});

// The id may stand in a link, in nested data, in running text with a full stop after it, or under
// a key in unusual case. The last row shows that the tool's name counts too: the same id from a
// search is ignored.
it.each([
  ["task_get", { link: "https://boards.example/?task=task_12345678" }, "task_12345678"],
  ["task_get", { data: { task: { id: "task_12345678" } } }, "task_12345678"],
  ["task_get", "See https://boards.example/?board=1&task=task_12345678.", "task_12345678"],
  ["task_claim", { note: { Task_Id: "task_12345678" } }, "task_12345678"],
  ["web_search", { taskId: "task_12345678" }, null],
])("finds the task of a %s call in %j", (tool, result, id) => {
  expect(crewlineTaskIdFromToolResult(tool, result)).toBe(id);
});

it("takes no short id from a link", () => {
  expect(crewlineTaskIdFromUrl("https://boards.example/?task=1234567")).toBeNull();
});

// The refused rows differ from the first in one point each: a leading zero, a longer path, a
// repository named "..", another host and plain http.
it.each([
  ["https://github.com/tide/hull/pull/12", 12],
  ["https://github.com/tide/hull/pull/012", undefined],
  ["https://github.com/tide/hull/pull/12/files", undefined],
  ["https://github.com/tide/../pull/12", undefined],
  ["https://github.com.example/tide/hull/pull/12", undefined],
  ["http://github.com/tide/hull/pull/12", undefined],
])("%s is pull request %s", (url, number) => {
  expect(parsePrLink(url)?.number).toBe(number);
});

it("shows of a run only what is clean", () => {
  const metadata = {
    runtime: "Claude-repo",
    canonicalPr: { url: "https://github.com/tide/hull/pull/3", branch: "fix" },
  };
  // The title holds a right-to-left override, which can make text read differently from what it
  // is, so the whole title is dropped.
  const run = parseCrewlineRun({ id: 4, taskTitle: "a\u202eb", metadata, errorMessage: "x".repeat(3000) });
  expect(run).toMatchObject({
    id: "4",
    taskTitle: undefined,
    runtime: undefined,
    repo: "tide/hull",
    isCodingRun: true,
  });
  // 2000 characters and the mark for the cut.
  expect(run.evidence.error).toHaveLength(2001);
  const verification = parseRunVerification({
    verdict: "PASSED ",
    commands: Array(25).fill({ command: "a\nb", exitCode: 300 }),
  });
  // The verdict is trimmed and lowercased before the lookup. Of 25 commands 20 remain, the line
  // break becomes a space, and 300 lies beyond the highest exit code of 255.
  expect(verification).toMatchObject({
    verdict: "pass",
    commands: { length: 20, 0: { command: "a b", exitCode: undefined } },
  });
  expect(parseRunVerification({ verdict: "perhaps" })).toBeNull();
});

// A seq of 0 makes the step unreadable. "toString" is a name that plain objects inherit, so a
// careless lookup would find something for it. The title uses the row's index, which keeps the
// text of 10,000 characters out of it.
it.each([
  [{ seq: "0" }, null],
  [
    { seq: "17", stepType: "toString" },
    { seq: 17, stepType: "unknown", title: "Unknown" },
  ],
  [
    { seq: 1, stepType: "tool_call", input: { a: 1 } },
    { title: "Tool call", text: '{"a":1}', truncated: false },
  ],
  [
    { seq: 1, textContent: "x".repeat(10_000) },
    { text: `${"x".repeat(4000)}…`, truncated: true },
  ],
])("reads the step %#", (step, expected) => {
  if (expected) expect(parseRunStep(step)).toMatchObject(expected);
  else expect(parseRunStep(step)).toBeNull();
});

it("says how long a run took", () => {
  const start = "2026-03-10T09:00:00Z";
  expect(formatRunDuration(start, "2026-03-10T10:02:05Z")).toBe("1h 2m");
  // Without an end the third argument serves as the present time. Parts of a second are cut off,
  // not rounded up to a minute.
  expect(formatRunDuration(start, null, Date.parse(start) + 59_999)).toBe("59s");
  expect(formatRunDuration(start, "2026-03-10T08:00:00Z")).toBe("Unknown");
});
