/*
 * Builds small cards for tasks, runs and files that share one shape, whatever they show. The route
 * picks a builder by type; each builder returns null when it has nothing to show this person, and
 * the route turns that into its 404. Builders may leave field values null, since the route drops
 * empty fields before it answers.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { hasEnded, type Run } from "../runs/run";

interface WorkObject {
  title: string;
  display_id?: string;
  status?: { label: string; tone: "neutral" | "success" | "warning" | "danger" | "info" };
  /**
   * Milliseconds of the time that the card's source carries, so a later change gives a higher
   * number.
   */
  version: number;
  fields: { label: string; value: string | null }[];
  is_refreshable: boolean;
}

const taskStatuses: Record<string, [string, NonNullable<WorkObject["status"]>["tone"]]> = {
  todo: ["To Do", "neutral"],
  in_progress: ["In Progress", "info"],
  blocked: ["Blocked", "danger"],
  review: ["Review", "warning"],
  done: ["Done", "success"],
  cancelled: ["Cancelled", "neutral"],
};

/**
 * Typed by the run's own statuses, so a status added there without an entry here fails the type
 * check.
 */
const runStatuses: Record<Run["status"], NonNullable<WorkObject["status"]>> = {
  running: { label: "Running", tone: "info" },
  waiting: { label: "Waiting for approval", tone: "warning" },
  awaiting_input: { label: "Waiting for input", tone: "warning" },
  completed: { label: "Completed", tone: "success" },
  failed: { label: "Failed", tone: "danger" },
  timeout: { label: "Timed out", tone: "danger" },
  canceled: { label: "Canceled", tone: "neutral" },
  handoff: { label: "Handed off", tone: "neutral" },
};

/**
 * 1023 gives "1023 B" and 1536 gives "1.5 KB". There is no larger unit: 5 MB reads "5120.0 KB".
 */
const sizeText = (bytes: number) => (bytes < 1024 ? `${bytes} B` : `${(bytes / 1024).toFixed(1)} KB`);

function taskObject({ boards }: Engine, _person: Person, id: string): WorkObject | null {
  const task = boards.task(id);
  if (!task) return null;
  // A status without an entry in the table is shown under its raw name in a neutral tone.
  const [label, tone] = taskStatuses[task.status] ?? [task.status, "neutral" as const];
  return {
    title: task.title,
    display_id: task.taskKey,
    status: { label, tone },
    version: Date.parse(task.updatedAt),
    fields: [
      { label: "Assignee", value: boards.memberName(task.assignedAgentId) },
      { label: "Priority", value: task.priority },
      { label: "Due", value: task.dueDate },
    ],
    is_refreshable: true,
  };
}

function runObject({ runs, artifacts }: Engine, person: Person, id: string): WorkObject | null {
  const run = runs.get(id);
  // An unknown run and one that this person may not read look the same from outside.
  if (!run || !runs.mayRead(person, run)) return null;
  // Two done steps out of five read "2/5 steps"; an empty plan gives null, so the card has no
  // progress field.
  const done = run.plan.filter(({ status }) => status === "done").length;
  const made = artifacts.ofRun(id).length;
  // Only a missing goal falls back to the start of the input, and an empty input then falls back
  // to the agent's name.
  return {
    title: run.goal ?? (run.input_text.slice(0, 160) || `Run of ${run.agent_name}`),
    status: runStatuses[run.status],
    version: Date.parse(run.last_activity_at),
    fields: [
      { label: "Agent", value: run.agent_name },
      { label: "Progress", value: run.plan.length ? `${done}/${run.plan.length} steps` : null },
      { label: "Artifacts", value: made ? String(made) : null },
    ],
    is_refreshable: !hasEnded(run),
  };
}

function fileObject({ artifacts }: Engine, person: Person, id: string): WorkObject | null {
  const artifact = artifacts.get(id);
  if (!artifact || !artifacts.mayRead(person, artifact)) return null;
  // Where nothing supersedes the file, the spread below adds nothing and the card has no status at
  // all.
  return {
    title: artifact.title,
    ...(artifact.superseded_by && { status: { label: "Superseded", tone: "neutral" } }),
    version: Date.parse(artifact.created_at),
    fields: [
      { label: "Kind", value: artifact.kind },
      { label: "Size", value: sizeText(artifact.size_bytes) },
      { label: "Run", value: artifact.trace_id },
    ],
    is_refreshable: false,
  };
}

/** One card's worth of a task, a run or a file, for links in texts. */
export function registerWorkObjects(api: Api, engine: Engine): void {
  api.user("GET /api/user/work-objects/:type/:id", ({ person, params }) => {
    // An unknown type leaves data undefined instead of throwing, and so ends in the same 404 as an
    // unknown id.
    const { data: type } = z.enum(["task", "run", "deliverable"]).safeParse(params.type);
    const object =
      type && { task: taskObject, run: runObject, deliverable: fileObject }[type](engine, person, params.id);
    // These very words: any other 404 tells the pages that the engine has no such cards.
    if (!object) throw new Refusal(404, "work object not found");
    // The filtered fields come after the spread object and replace its own; before it, the nulls
    // would return.
    return {
      work_object: {
        schema: "WorkObject@1",
        entity_type: type,
        ref: { type, id: params.id },
        ...object,
        fields: object.fields.filter(({ value }) => value),
        actions: {
          primary: [{ id: "open", label: "Open" }],
          overflow: [{ id: "copy_link", label: "Copy link" }],
        },
      },
    };
  });
}
