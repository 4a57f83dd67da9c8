/*
 * Reads the raw record of a task into one flat object, with small readers for the active run, the
 * linked pull requests and the assignees. Some fields are accepted under two names, and some are
 * worked out from several others, such as the assignee and whether a run is active. Fields without
 * which a task can't be listed get a default; most others stay undefined when they are missing. A
 * separate reader takes the counts of older tasks from an answer's `meta`.
 */
import { stripControlChars } from "@core";
import { Fields } from "./fields";

/**
 * Gives back the known word itself, so the result has the narrow type; whatever else comes in
 * gives undefined.
 */
const oneOf = <T extends string>(value: unknown, ...known: readonly T[]): T | undefined =>
  known.find((word) => word === value);

/**
 * A run without an id is dropped whole, and then its status can't mark the task as active either.
 */
function parseActiveRun(value: unknown) {
  const run = new Fields(value);
  const id = run.text("id");
  if (!id) return undefined;
  return {
    id,
    agentId: run.text("agentId"),
    agentName: run.text("agentName"),
    status: run.text("status"),
    progress: run.number("progress"),
    startedAt: run.text("startedAt"),
  };
}

/**
 * No field is required here: an entry with nothing in it still gives an object, so the list keeps
 * its length.
 */
function parseLinkedPr(value: unknown) {
  const link = new Fields(value);
  return {
    repo: link.text("repo"),
    prNumber: link.number("prNumber"),
    url: link.text("url"),
    state: link.text("state"),
    linkedVia: link.text("linkedVia"),
    branch: link.text("branch"),
  };
}

function readAssignees(task: Fields) {
  const assigned = task.object("assignedAgent");
  const assignedAgentId = task.text("assignedAgentId");
  const listed = task.ids("assignedAgentIds") ?? [];
  // The single agent and the list may disagree, so the single one is put in front when the list
  // lacks it: "a1" with ["b2"] gives ["a1", "b2"]. With ["b2", "a1"] the list stays as it is, in
  // its order.
  const isMissing = assignedAgentId !== undefined && !listed.includes(assignedAgentId);
  const isHuman = task.text("assignedHumanId") !== undefined;
  // An agent goes before a human when both are set. Agents that are named only in
  // `assignedAgentIds` don't give a type.
  const kind = assigned || assignedAgentId ? "agent" : isHuman ? "human" : undefined;
  return {
    assigneeName: new Fields(assigned).text("name") ?? task.text("assignedAgentName", "assignedHumanName"),
    assigneeType: kind as "agent" | "human" | undefined,
    assignedAgentId,
    assignedAgentIds: isMissing ? [assignedAgentId, ...listed] : listed,
  };
}

export type CrewlineTask = ReturnType<typeof parseCrewlineTask>;

export function parseCrewlineTask(value: unknown) {
  const task = new Fields(value);
  // Read ahead of the result because two fields need it: `activeRun` itself, and `hasActiveRun`,
  // which is also true without the flag when this run's status is "running".
  const activeRun = parseActiveRun(task.object("activeRun"));
  const owner = new Fields(task.object("owner"));
  const ownerRecordId = owner.text("id");
  // The review request further down is read out of this same object, whichever of the two names it
  // came under.
  const provenance = task.object("provenance", "metadata");
  // Null and missing must stay apart here, so when this is undefined, isNull looks at the raw
  // record. An explicit null gives null, a missing field undefined, "route" gives "route", and a
  // word that isn't known gives undefined.
  const mode = task.value("coordinatorMode");
  return {
    id: task.text("id") ?? "",
    key: task.text("taskKey"),
    title: stripControlChars(task.text("title")) || "Untitled",
    description: task.text("description") ?? "",
    /** From a list, which carries only the beginning of a long one. Saved, it would replace the whole. */
    isDescriptionCut: task.flag("isDescriptionCut"),
    /** One of the six that all boards have, or the service's own. */
    status: task.text("status") ?? "todo",
    priority: task.text("priority"),
    ...readAssignees(task),
    /** The person who answers for the task. */
    ownerId: task.text("ownerId"),
    owner: ownerRecordId ? { id: ownerRecordId, name: owner.text("name") } : undefined,
    workspaceId: task.text("workspaceId"),
    boardId: task.text("boardId"),
    columnId: task.text("columnId"),
    /** Why it is among the user's own work. */
    relation: task.text("relation"),
    assignMode: task.text("assignMode"),
    taskType: task.text("taskType"),
    executionMode: task.text("executionMode"),
    labels: task.labels("labels", "name") ?? [],
    storyPoints: task.number("storyPoints"),
    dueDate: task.text("dueDate"),
    createdAt: task.text("createdAt"),
    updatedAt: task.text("updatedAt"),
    slaDueAt: task.text("slaDueAt"),
    slaState: task.text("slaState"),
    hasActiveRun: task.flag("hasActiveRun") || activeRun?.status === "running",
    activeRun,
    /** "skip": assigned agents don't begin by themselves. */
    coordinatorMode: mode === undefined && isNull(value, "coordinatorMode") ? null : oneOf(mode, "skip", "route"),
    progress: task.number("progress"),
    epicId: task.text("epicId"),
    sprintId: task.text("sprintId"),
    parentTaskId: task.text("parentId", "parentTaskId"),
    prLinks: task.list("prLinks")?.map(parseLinkedPr),
    cycleTimeMs: task.number("cycleTimeMs"),
    leadTimeMs: task.number("leadTimeMs"),
    plans: task.list("plans"),
    questions: task.list("questions"),
    blockingQuestions: task.list("blockingQuestions"),
    todos: task.list("todos"),
    reviewRequest: new Fields(provenance).value("reviewRequest"),
    awaitingInput: task.flag("awaitingInput", "hasAwaitingRun"),
    openPrs: task.number("openPrs") ?? 0,
    provenance,
  };
}

export type OlderTasks = ReturnType<typeof parseOlderTasks>[number];

/** How many closed tasks an answer leaves out, by their column and status. */
export const parseOlderTasks = (answer: unknown) =>
  (new Fields(new Fields(answer).object("meta")).list("older") ?? []).map((entry) => {
    // An entry without a count stays in the list with 0, and one without a status gets an empty
    // text.
    const older = new Fields(entry);
    return { columnId: older.text("columnId"), status: older.text("status") ?? "", count: older.number("count") ?? 0 };
  });

/**
 * Reflect.get throws on what isn't an object, so the type is tested first. A missing field reads
 * as undefined and therefore isn't null.
 */
const isNull = (value: unknown, name: string) =>
  typeof value === "object" && value !== null && Reflect.get(value, name) === null;
