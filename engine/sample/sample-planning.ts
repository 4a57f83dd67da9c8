/*
 * Adds the planning side of the sample boards: decisions on a firmware task, coding runs with
 * their evidence, sprints, triage items and forms. fillPlanning calls one function for each, and
 * they share no results, so one that finds nothing to attach to does not stop the next. The
 * records refer to board tasks by number and to people by key, which means that both have to be
 * filled first. Times are worked out from the one "now" that is handed down, so they keep their
 * distance from each other.
 */
import type { Checkpoint, Plan, TaskQuestion } from "../boards/decisions";
import { type Form, formsOf, type Submission, submissionsOf } from "../boards/form-routes";
import { checkoutsOf } from "../boards/members";
import { sprintsOf } from "../boards/sprint-routes";
import type { Task } from "../boards/task";
import { runEvidenceOf } from "../boards/task-view";
import { type TriageItem, triageOf } from "../boards/triage-routes";
import type { Engine } from "../engine";
import { dateIn, idOf, momentOf } from "./moments";
import { addRun, sampleRun } from "./sample-runs";

/** Sprints, requests and forms, and what agents ask for on the firmware's task. */
export function fillPlanning(engine: Engine, now: number): void {
  // Only the decisions hang on this task. The other parts are filled even if it is missing.
  const firmware = engine.boards.task("TASK-214");
  if (firmware) askForDecisions(engine, firmware, now);
  fillCodingRuns(engine, now);
  fillSprints(engine, now);
  fillTriage(engine, now);
  fillForms(engine, now);
}

function askForDecisions(engine: Engine, task: Task, now: number): void {
  const { decisions, boards } = engine;
  // Shared by both plans, which come from the same agent for the same task.
  const by = { taskId: task.id, submittedBy: "Solder", agentId: "agt_solder" };
  // Together they tell a story in order: the first plan was handed in 70 minutes ago and rejected
  // four minutes later, and the second followed two minutes after that and is still open.
  const plans: Plan[] = [
    {
      ...{ ...by, id: "plan_at_once", title: "All eleven at once", submittedAt: momentOf("70m", now) },
      content: "Takes ten minutes. No station measures while it restarts.",
      ...{ status: "rejected", reviewedBy: "Tomasz Wrona", reviewedAt: momentOf("66m", now) },
      reviewComment: "Not in a night with frost.",
    },
    {
      ...{ ...by, id: "plan_three_at_a_time", title: "Three stations at a time", submittedAt: momentOf("64m", now) },
      content: `1. Station 14, and compare it with its row
2. The upper terrace: 17, 22 and 23
3. The other seven, three at a time
4. Roll back whatever misses two readings`,
      status: "pending",
    },
  ];
  // A custom answer is allowed on both questions. The answered one uses it: it offers no options,
  // yet holds a selected one and a free text.
  const asked = { taskId: task.id, askedBy: "Solder", agentId: "agt_solder", allowCustomAnswer: true };
  const questions: TaskQuestion[] = [
    {
      ...{ ...asked, id: "quest_station_22", askedAt: momentOf("40m", now), status: "pending", selectedOptions: [] },
      question: "Station 22 cannot be reached over the air. Who drives out?",
      context: "Its battery read 3.1 V on Sunday.",
      options: ["Wim, this afternoon", "Leila, tomorrow"],
    },
    {
      ...{ ...asked, id: "quest_station_14", askedAt: momentOf("60m", now), status: "answered", options: [] },
      question: "Who stands next to station 14?",
      ...{ selectedOptions: ["Ines"], answer: "until half past nine", answeredBy: "Jonas Ekdahl" },
    },
  ];
  // "as const" keeps each status a literal type, which a plain array would widen to string.
  const todos = [
    ["Back up the old tables", "completed"],
    ["Tell the growers on the upper terrace", "pending"],
    ["Put eleven spare cells into the van", "pending"],
    ["Print the new serial numbers", "skipped"],
  ] as const;
  // Two approvers are required and one has voted, so the checkpoint is still pending.
  const checkpoint: Checkpoint = {
    ...{ id: "check_station_14", taskId: task.id, title: "Before the other seven", status: "pending" },
    description: "Two people have seen that station 14 reads right.",
    requiredApprovers: [idOf("ines"), idOf("jonas")],
    approvals: [
      {
        ...{ id: "vote_ines", approverId: idOf("ines"), approverName: "Ines Haverkamp", status: "approved" },
        ...{ comment: "3.4 here and there", timestamp: momentOf("38m", now) },
      },
    ],
  };
  for (const plan of plans) decisions.plans.put(task.id, plan, plan.submittedAt);
  for (const question of questions) decisions.questions.put(task.id, question, question.askedAt);
  for (const [at, [title, status]] of todos.entries())
    decisions.todos.put(task.id, { id: `todo_firmware_${at}`, taskId: task.id, title, status }, String(at));
  decisions.checkpoints.put(task.id, checkpoint);
  // The review belongs to another task. It comes last, so the return below skips nothing but the
  // review.
  const night = boards.task("TASK-207");
  const ines = engine.people.byId(idOf("ines")) ?? null;
  if (!night || !ines) return;
  // The field reviewerAgentId holds a person's id here, since the review is asked of a person.
  const request = { reviewerAgentId: idOf("jonas"), requestedBy: ines.name, note: "Only the German text, please." };
  boards.requestReview(night.id, { ...request, requestedAt: momentOf("30m", now) }, ines);
}

/**
 * Used for the checkout, the pull requests and the link of a triage item, so these agree on one
 * repository.
 */
const repo = "halmwetter/firmware";
const pullRequest = (number: number) => `https://github.com/${repo}/pull/${number}`;

/**
 * Tells of two tries at one task: the first run fails in its tests, and the second, twelve minutes
 * later, passes and opens a pull request. The agent and the task must both exist.
 */
function fillCodingRuns(engine: Engine, now: number): void {
  const { agents, boards } = engine;
  const solder = agents.find("solder");
  const task = boards.task("TASK-211");
  if (!solder || !task) return;
  checkoutsOf(engine).put("", { id: solder.id, runtime: "claude-code-repo", repo, host: "kelder-2" });
  // The spreads go from general to particular: the base run, then the task it worked on, then the
  // status, which replaces the one from sampleRun.
  const coding = (id: string, at: string, status: "completed" | "failed") => ({
    ...sampleRun(solder, id, momentOf(at, now)),
    ...({ execution_type: "task", started_by: idOf("tomasz"), task_id: task.id, input_text: task.title } as const),
    status,
  });
  addRun(engine, { ...coding("run_5c11a9e0", "1d 13:50", "failed"), error: "The tests of the sensor did not build." }, [
    ["read_file", 1, { tool_args: { path: "src/sensor/offset.c" } }],
    ["run_tests", 32, { phase: "testing", status: "failed", output_text: "offset_test.c:41: no member 'warm'" }],
  ]);
  // The output of the last step is the address of pull request 418. The evidence and the board's
  // list below build it with the same function, so the three match exactly.
  addRun(engine, coding("run_5c12b7d4", "1d 14:02", "completed"), [
    ["read_file", 1, { tool_args: { path: "src/sensor/offset.c" } }],
    ["edit_file", 12, { phase: "editing", tool_args: { path: "src/sensor/offset.c" } }],
    ["edit_file", 9, { phase: "editing", tool_args: { path: "test/offset_test.c" } }],
    ["run_tests", 38, { phase: "testing", output_text: '{"passed":211,"failed":0}' }],
    ["open_pull_request", 3, { phase: "editing", output_text: pullRequest(418) }],
  ]);
  // Evidence is stored apart from the runs and finds them by id, so these ids must equal those
  // passed to coding above. The failed run has only a branch, the second also a verdict and its
  // commands.
  const evidence = runEvidenceOf(engine);
  const branch = "warm-up";
  evidence.put("", { id: "run_5c11a9e0", metadata: { branch } });
  evidence.put("", {
    id: "run_5c12b7d4",
    metadata: { branch, canonicalPr: { url: pullRequest(418), branch }, deliverable: "code" },
    verification: {
      ...{ verdict: "pass", source: "ci", personKey: "tomasz" },
      commands: [
        { index: 0, command: "ctest --test-dir build/host -R sensor", exitCode: 0, durationMs: 38_000 },
        { index: 1, command: "tools/compare --station 14 --against row", exitCode: 0, durationMs: 1500 },
      ],
      evidence: "Station 14 stays within 0.1 °C of its row for ten minutes.",
    },
    capabilitiesUsed: ["firmware.build@3", "stations.read@7"],
    contextSnapshotSha: "9b41e0c2",
  });
  // Number 418 is the pull request of the run above. Number 411 is an earlier, merged one that no
  // run here refers to.
  boards.keepPullRequests(task.id, [
    { url: pullRequest(418), state: "open", branch, repo, prNumber: 418 },
    { url: pullRequest(411), state: "merged", branch: "offset-table", repo, prNumber: 411 },
  ]);
}

function fillSprints(engine: Engine, now: number): void {
  const sprints = sprintsOf(engine);
  // Name, planned points, and the points done on each of the 14 days. A list of another length
  // would no longer fit the dates worked out below.
  const past = [
    ["Pruning", 20, [0, 2, 3, 0, 2, 0, 0, 4, 2, 0, 3, 2, 0, 0]],
    ["Tying", 24, [2, 0, 3, 3, 2, 0, 0, 2, 3, 3, 2, 2, 0, 0]],
    ["Budding", 26, [0, 3, 2, 3, 3, 0, 0, 3, 2, 0, 3, 2, 0, 0]],
  ] as const;
  const boardId = "board_field_season";
  for (const [at, [name, planned, doneByDay]] of past.entries()) {
    // Places the past sprints back to back before the current one, which starts at day -6. For the
    // first, (0 - 3) * 14 - 6 = -48, and it ends 13 days later at -35; the next starts at -34, and
    // the last ends at -7. The ids run up to sprint_3, so a fourth entry would clash with the id
    // sprint_4 below.
    const start = (at - past.length) * 14 - 6;
    // Velocity is the sum of the daily points: "Pruning" planned 20 and reached 18.
    sprints.put(
      "",
      {
        ...{ id: `sprint_${at + 1}`, name, boardId, status: "completed", taskIds: [], planned },
        ...{ startDate: dateIn(start, now), endDate: dateIn(start + 13, now), capacity: planned },
        ...{ doneByDay: [...doneByDay], velocity: doneByDay.reduce<number>((sum, points) => sum + points, 0) },
      },
      String(at),
    );
  }
  // Numbers without a task on the boards are dropped when the ids are looked up, so the sprint may
  // hold fewer tasks than this list.
  const keys = [214, 216, 209, 218, 217, 198, 211, 207, 213, 205, 199, 196, 190];
  sprints.put(
    "",
    {
      ...{ id: "sprint_4", name: "First frost nights", boardId, status: "active", capacity: 34 },
      goal: "Every station reads right before the buds open",
      ...{ startDate: dateIn(-6, now), endDate: dateIn(7, now) },
      taskIds: keys.flatMap((key) => engine.boards.task(`TASK-${key}`)?.id ?? []),
    },
    "9",
  );
}

function fillTriage(engine: Engine, now: number): void {
  // Title, source and time are required, and the rest may be left to the defaults in the loop.
  // Since momentOf counts backwards, the snoozed item gets its future time as zero minutes before
  // a moment three days ahead.
  const items: (Pick<TriageItem, "title" | "source"> & Partial<TriageItem> & { at: string })[] = [
    {
      ...{ at: "6d 10:12", title: "A grower asks for a paper manual", source: "email", status: "declined" },
      ...{ declineReason: "The field guide can be printed.", processedAt: momentOf("6d 11:00", now) },
    },
    {
      ...{ at: "1d 07:50", title: "Station 22 is silent again", source: "slack", priority: "high" },
      description: "No reading since Sunday, 04:12. The grower called twice.",
      ...{ labels: ["hardware"], submittedBy: "Ines Haverkamp" },
    },
    {
      ...{ at: "1d 16:20", title: "Show wind speed in knots for the lake growers", source: "email" },
      ...{ description: "Three of them sail.", submittedBy: "Leila Farouk" },
    },
    {
      ...{ at: "3h", title: "offset_test fails on the new compiler", source: "github", labels: ["firmware"] },
      ...{ description: "`-Wconversion` is an error now.", sourceUrl: `https://github.com/${repo}/issues/420` },
    },
    {
      ...{ at: "2h", title: "Van needs a second charger", source: "manual", status: "snoozed" },
      ...{ snoozedUntil: momentOf("0m", now + 3 * 86_400_000), snoozeReason: "After the frost nights" },
    },
  ];
  // Takes "at" out of the item, so the short form is not stored; only the full createdAt is.
  for (const [index, { at, ...item }] of items.entries()) {
    const createdAt = momentOf(at, now);
    // Defaults come first and the item's own fields replace them. An item without a status is
    // therefore pending, which holds for three of the five, while the declined and the snoozed one
    // keep theirs.
    triageOf(engine).put(
      "",
      {
        ...{ id: `triage_${index + 1}`, status: "pending", description: "", labels: [], suggestionsGenerated: false },
        ...{ createdAt, ...item },
      },
      createdAt,
    );
  }
}

function fillForms(engine: Engine, now: number): void {
  const at = momentOf("20d 09:00", now);
  // Value and label are the same text. The condition on the "photo" field and the answer in the
  // submission below compare with that text, so a new wording has to be changed in all three
  // places.
  const options = ["Reads too warm", "Silent", "Damaged"].map((label, index) => ({
    id: `o${index}`,
    label,
    value: label,
  }));
  // The last field depends on the second: it is meant for the answer "Damaged" only. The "order"
  // values follow the order of the array.
  const form: Form = {
    ...{ id: "form_station_trouble", name: "Trouble with a station", isPublished: true, createdAt: at, updatedAt: at },
    description: "For growers and whoever picks up the phone.",
    ...{ createsTask: true, defaultPriority: "high", defaultLabels: ["hardware"] },
    fields: [
      {
        id: "station",
        type: "text",
        label: "Which station?",
        placeholder: "Number or street",
        required: true,
        order: 0,
      },
      { id: "what", type: "select", label: "What is wrong?", required: true, options, order: 1 },
      { id: "since", type: "date", label: "Since when?", required: false, order: 2 },
      {
        ...{ id: "photo", type: "paragraph", label: "What do you see?", required: false, order: 3 },
        conditional: { dependsOnFieldId: "what", showWhen: "equals", value: "Damaged" },
      },
    ],
  };
  // Not published and creates no task, so the sample has a draft beside the live form.
  const draft: Form = {
    ...{ id: "form_season_end", name: "How was the season?", isPublished: false, createdAt: at, updatedAt: at },
    ...{ description: "", createsTask: false, defaultLabels: [] },
    fields: [{ id: "again", type: "checkbox", label: "I want alerts next year, too", required: false, order: 0 }],
  };
  formsOf(engine).put("", form, "0");
  formsOf(engine).put("", draft, "1");
  // The keys in "data" are the ids of the form's fields. "photo" is absent because the answer is
  // "Silent". If the task is not on the boards, taskId is undefined and the submission is stored
  // all the same.
  const submission: Submission = {
    ...{ id: "sub_station_22", formId: form.id, submittedBy: "ines@halmwetter.example" },
    data: { station: "22, Sonnenuhr", what: "Silent", since: dateIn(-4, now) },
    submittedAt: momentOf("4d 08:10", now),
    taskId: engine.boards.task("TASK-217")?.id,
  };
  // Filed under the form's id, unlike the forms themselves, which share one empty key.
  submissionsOf(engine).put(form.id, submission);
}
