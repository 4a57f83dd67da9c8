/*
 * Serves a person's scheduled tasks over HTTP: listing them and their runs, creating, changing,
 * deleting and starting them. Creation takes two calls: a preview turns words into a schedule and
 * stores the finished draft, then a second call names that preview and makes the task from it, so
 * nothing but what was shown can be agreed to. Rights and limits for existing tasks lie in
 * `TaskChanges`, and times are judged by the scheduler's clock, which tests can move.
 */
import { z } from "zod";
import { joinedChannel } from "../channels/channel-access";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { limit } from "../core/paging";
import { recordsOf } from "../core/records";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { describeSchedule, readSchedule } from "./read-schedule";
import { nextTime } from "./schedule";
import type { ScheduledTask } from "./scheduled-task";
import { faultOf, TaskChanges } from "./task-changes";
import { isTimeZone } from "./zones";

const previewMinutes = 15;
/** Of one person, besides the newest. */
const mostPreviews = 20;

/** What a person has seen and may agree to. */
interface Preview {
  id: string;
  owner: string;
  /**
   * Milliseconds on the scheduler's clock, to be compared with `scheduler.now()`.
   */
  expires_at: number;
  /**
   * The omitted fields are settled on agreement, since the first run depends on when that is.
   */
  task: Omit<ScheduledTask, "id" | "created_at" | "next_run_at">;
  /** The task that was made of it. */
  made?: string;
}

const notUnderstood =
  "I could not read when that is. Try “Every weekday at 9am”, “Every 2 hours”, “Tomorrow at 9am” or “June 5 at 14:00”.";
/**
 * Trimmed before it is measured, so that spaces alone count as empty.
 */
const prompt = z.string().trim().min(1).max(10_000);
const timezone = z.string().trim().refine(isTimeZone);

export function registerScheduledTasks(api: Api, engine: Engine): void {
  const { store, scheduler, scheduledTasks } = engine;
  const changes = new TaskChanges(engine);
  const previews = recordsOf<Preview>(store, "schedule_preview");

  /** Pages take a missing channel without a code for a service that has no scheduled tasks. */
  const channelFor = (person: Person, slug: string) => {
    try {
      return joinedChannel(engine, person, slug);
    } catch (error) {
      // Other refusals keep their own status and code.
      if (error instanceof Refusal && error.status === 404)
        throw new Refusal(404, error.message, { code: "not_found" });
      throw error;
    }
  };

  api.user("GET /api/user/scheduled-tasks", ({ person }) => ({ tasks: scheduledTasks.ofOwner(person.id).reverse() }));

  api.user("GET /api/user/scheduled-tasks/runs", ({ person, query }) => {
    const runs = scheduledTasks.ofOwner(person.id).flatMap(({ id }) => scheduledTasks.runs(id));
    // Sorted across all tasks before the cut, or one task's old runs could displace another's
    // newer ones.
    const newest = runs.sort((one, other) => other.scheduled_for.localeCompare(one.scheduled_for));
    return { runs: newest.slice(0, query({ limit: limit(50, 200) }).limit) };
  });

  // Uses `find`, not `findKept`, so the history of a deleted task can still be read.
  api.user("GET /api/user/scheduled-tasks/:id/runs", ({ person, params, query }) => ({
    runs: scheduledTasks.runs(changes.find(person, params.id).id).slice(0, query({ limit: limit(50, 200) }).limit),
  }));

  api.user("POST /api/user/scheduled-tasks/preview", ({ person, body }) => {
    const wanted = body({
      instructions: prompt,
      schedule: z.string().trim().min(1).max(300),
      timezone: timezone.default("UTC"),
      mode: z.enum(["agent", "notify"]).default("agent"),
      agentId: z.string().nullish(),
      scope: z.union([z.literal("personal"), z.object({ channelSlug: z.string() })]).default("personal"),
    });
    const agent = engine.agents.findUsable(wanted.agentId ?? "");
    if (!agent) throw new Refusal(400, "Choose an agent first.", { code: "agent_required" });
    engine.access.admitted(person, agent);
    const channel = wanted.scope === "personal" ? null : channelFor(person, wanted.scope.channelSlug);
    changes.checkCap(person.id);
    const now = scheduler.now();
    const schedule = readSchedule(wanted.schedule, wanted.timezone, now);
    if (!schedule) throw new Refusal(400, notUnderstood);
    if (wanted.mode === "notify" && schedule.schedule_kind !== "once")
      throw new Refusal(400, "A reminder is one-off: name a single date and time.");
    // An interval of "10" is refused here, being under 15 minutes. Other kinds pass, and one
    // without a next time shows `nextRunAt` as null.
    const fault = schedule.schedule_kind === "interval" && faultOf(schedule, now);
    if (fault) throw new Refusal(400, fault);
    const task: Preview["task"] = {
      ...{ ...schedule, scope: channel ? "channel" : "personal", mode: wanted.mode, prompt: wanted.instructions },
      ...{ agent_id: agent.id, agent_name: agent.name, agent_slug: agent.slug, created_by: person.id },
      ...(channel && { channel_id: channel.id, channel_slug: channel.slug, channel_name: channel.name }),
      ...{ enabled: true, disabled_reason: null, last_error: null, last_run_at: null },
    };
    const preview: Preview = { id: newId("spre"), owner: person.id, expires_at: now + previewMinutes * 60_000, task };
    store.write(() => {
      // Newest first, so indexes 0 to 19 stay unless expired; with the one added below, a person
      // has at most 21.
      for (const [index, old] of previews.list(person.id).reverse().entries())
        if (old.expires_at < now || index >= mostPreviews) previews.remove(old.id);
      previews.put(person.id, preview);
    });
    const next = nextTime(schedule, now);
    return {
      previewId: preview.id,
      name: (wanted.instructions.split("\n")[0] ?? "").slice(0, 80),
      instructions: wanted.instructions,
      scheduleHuman: describeSchedule(schedule),
      timezone: schedule.timezone,
      nextRunAt: next === null ? null : new Date(next).toISOString(),
      permissions: [],
      destination: channel ? `#${channel.slug}` : "",
    };
  });

  api.user("POST /api/user/scheduled-tasks", ({ person, body }) => {
    const { previewId } = body({ previewId: z.string() });
    const preview = previews.get(previewId);
    // Somebody else's preview is answered just like an unknown one.
    const known = preview?.owner === person.id ? preview : undefined;
    const made = scheduledTasks.get(known?.made ?? "");
    // Comes before the expiry check: a repeated request gets the task already made, not a second
    // one or a refusal.
    if (made) return { task: made };
    if (!known || known.expires_at < scheduler.now())
      throw new Refusal(410, "This preview expired.", { code: "preview_expired" });
    // A preview made at 9:00 for 9:05 is still valid at 9:10, but its only time is gone.
    if (nextTime(known.task, scheduler.now()) === null)
      throw new Refusal(409, "The time of this preview has passed.", { code: "preview_superseded" });
    // Checked again, because several previews may have been opened while there was room for one
    // task.
    changes.checkCap(person.id);
    const created_at = new Date(scheduler.now()).toISOString();
    // `plan` replaces the null, counting from now, so the first run can differ from the one
    // previewed.
    const task = scheduler.plan<ScheduledTask>({ ...known.task, id: newId("sched"), next_run_at: null, created_at });
    // One write for both: a task kept without its mark on the preview would be made twice on a
    // retry.
    store.write(() => {
      changes.add(task);
      previews.put(person.id, { ...known, made: task.id });
    });
    return { task };
  });

  api.user("PUT /api/user/scheduled-tasks/:id", ({ person, params, body }) => {
    // Only the form is checked here; whether value and kind fit together is judged in `change`,
    // after the missing fields are filled from the task.
    const wanted = body({
      enabled: z.boolean().optional(),
      prompt: prompt.optional(),
      schedule_kind: z.enum(["once", "interval", "daily"]).optional(),
      schedule_value: z.string().trim().optional(),
      timezone: timezone.optional(),
    });
    return { task: changes.change(person, params.id, wanted) };
  });

  api.user("DELETE /api/user/scheduled-tasks/:id", ({ person, params }) => {
    // Marks the task as deleted and keeps its record; a second call succeeds as well.
    changes.remove(person, params.id);
    return {};
  });

  api.user("POST /api/user/scheduled-tasks/:id/run", ({ person, params }) => ({
    runId: changes.run(person, params.id).id,
  }));
}
