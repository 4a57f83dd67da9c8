import { z } from "zod";
import { isChannelAdmin, joinedChannel } from "../channels/channel-access";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { limit } from "../core/paging";
import { recordsOf } from "../core/records";
import { notAllowed, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { describeSchedule, readSchedule } from "./read-schedule";
import { nextTime, type Schedule } from "./schedule";
import { isOpen, type ScheduledTask } from "./scheduled-task";
import { isTimeZone } from "./zones";

/** Tasks of one person that may be switched on at a time. */
const mostActive = 25;
const previewMinutes = 15;

/** What a person has seen and may agree to. */
interface Preview {
  id: string;
  owner: string;
  expires_at: number;
  task: Omit<ScheduledTask, "id" | "created_at" | "next_run_at">;
  /** The task that was made of it. */
  made?: string;
}

const unknown = () => new Refusal(404, "There is no such scheduled task.", { code: "not_found" });
const notUnderstood =
  "I could not read when that is. Try “Every weekday at 9am”, “Every 2 hours”, “Tomorrow at 9am” or “June 5 at 14:00”.";
const prompt = z.string().trim().min(1).max(10_000);
const timezone = z.string().trim().refine(isTimeZone);

/** What is wrong with a schedule that a person set by its fields. */
function faultOf({ schedule_kind: kind, schedule_value: value, timezone }: Schedule, now: number): string | null {
  if (kind === "interval" && !(/^\d+$/.test(value) && Number(value) >= 15)) return "Repeat at least every 15 minutes.";
  if (kind === "daily" && !/^([01]\d|2[0-3]):[0-5]\d$/.test(value)) return "Enter the time as HH:MM.";
  return nextTime({ schedule_kind: kind, schedule_value: value, timezone }, now) === null
    ? "This time has passed."
    : null;
}

export function registerScheduledTasks(api: Api, engine: Engine): void {
  const { store, scheduler, scheduledTasks, channels } = engine;
  const previews = recordsOf<Preview>(store, "schedule_preview");

  const own = ({ id }: Person) => scheduledTasks.list().filter((task) => task.created_by === id);

  /** Its owner, the admins of its channel and those of the workspace may change it. */
  const find = (person: Person, id: string): ScheduledTask => {
    const task = scheduledTasks.get(id);
    const channel = task?.channel_id ? channels.byId(task.channel_id) : undefined;
    const isAdmin = person.role === "admin" || (channel && isChannelAdmin(engine, person, channel));
    if (task?.created_by === person.id || (task?.scope === "channel" && isAdmin)) return task;
    if (task && channel && channels.member(channel.id, person.id))
      throw new Refusal(403, "Only the task owner or a channel admin can change this scheduled task.", {
        code: "not_task_owner",
      });
    throw unknown();
  };

  /** Of a deleted one, only its history is left. */
  const findKept = (person: Person, id: string): ScheduledTask => {
    const task = find(person, id);
    if (task.disabled_reason === "cancelled_by_user")
      throw new Refusal(409, "This task was deleted.", { code: "task_changed" });
    return task;
  };

  /** Pages take a missing channel without a code for a service that has no scheduled tasks. */
  const channelFor = (person: Person, slug: string) => {
    try {
      return joinedChannel(engine, person, slug);
    } catch (error) {
      if (error instanceof Refusal && error.status === 404)
        throw new Refusal(404, error.message, { code: "not_found" });
      throw error;
    }
  };

  const checkCap = (person: Person) => {
    if (own(person).filter(({ enabled }) => enabled).length >= mostActive)
      throw new Refusal(409, `You have ${mostActive} active tasks. Pause or delete one first.`, { code: "active_cap" });
  };

  api.user("GET /api/user/scheduled-tasks", ({ person }) => ({ tasks: own(person).reverse() }));

  api.user("GET /api/user/scheduled-tasks/runs", ({ person, query }) => {
    const runs = own(person).flatMap(({ id }) => scheduledTasks.runs(id));
    const newest = runs.sort((one, other) => other.scheduled_for.localeCompare(one.scheduled_for));
    return { runs: newest.slice(0, query({ limit: limit(50, 200) }).limit) };
  });

  api.user("GET /api/user/scheduled-tasks/:id/runs", ({ person, params, query }) => ({
    runs: scheduledTasks.runs(find(person, params.id).id).slice(0, query({ limit: limit(50, 200) }).limit),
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
    if (!engine.access.admits(person, agent)) throw notAllowed("Ask for access to this agent first.");
    const channel = wanted.scope === "personal" ? null : channelFor(person, wanted.scope.channelSlug);
    checkCap(person);
    const now = scheduler.now();
    const schedule = readSchedule(wanted.schedule, wanted.timezone, now);
    if (!schedule) throw new Refusal(400, notUnderstood);
    if (wanted.mode === "notify" && schedule.schedule_kind !== "once")
      throw new Refusal(400, "A reminder is one-off: name a single date and time.");
    if (schedule.schedule_kind === "interval" && Number(schedule.schedule_value) < 15)
      throw new Refusal(400, "Repeat at least every 15 minutes.");
    const task: Preview["task"] = {
      ...{ ...schedule, scope: channel ? "channel" : "personal", mode: wanted.mode, prompt: wanted.instructions },
      ...{ agent_id: agent.id, agent_name: agent.name, agent_slug: agent.slug, created_by: person.id },
      ...(channel && { channel_id: channel.id, channel_slug: channel.slug, channel_name: channel.name }),
      ...{ enabled: true, disabled_reason: null, last_error: null, last_run_at: null },
    };
    const preview: Preview = { id: newId("spre"), owner: person.id, expires_at: now + previewMinutes * 60_000, task };
    store.write(() => {
      for (const old of previews.list(person.id)) if (old.expires_at < now) previews.remove(old.id);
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
    const known = preview?.owner === person.id ? preview : undefined;
    const made = scheduledTasks.get(known?.made ?? "");
    if (made) return { task: made };
    if (!known || known.expires_at < scheduler.now())
      throw new Refusal(410, "This preview expired.", { code: "preview_expired" });
    if (nextTime(known.task, scheduler.now()) === null)
      throw new Refusal(409, "The time of this preview has passed.", { code: "preview_superseded" });
    checkCap(person);
    const created_at = new Date(scheduler.now()).toISOString();
    const task = scheduler.plan<ScheduledTask>({ ...known.task, id: newId("sched"), next_run_at: null, created_at });
    store.write(() => {
      scheduledTasks.save(task);
      previews.put(person.id, { ...known, made: task.id });
    });
    return { task };
  });

  api.user("PUT /api/user/scheduled-tasks/:id", ({ person, params, body }) => {
    const task = findKept(person, params.id);
    const wanted = body({
      enabled: z.boolean().optional(),
      prompt: prompt.optional(),
      schedule_kind: z.enum(["once", "interval", "daily"]).optional(),
      schedule_value: z.string().trim().optional(),
      timezone: timezone.optional(),
    });
    const { schedule_kind: kind = task.schedule_kind, schedule_value: value = task.schedule_value } = wanted;
    const isMoved = [wanted.schedule_kind, wanted.schedule_value, wanted.timezone].some((part) => part !== undefined);
    const changed: ScheduledTask = {
      ...{ ...task, schedule_kind: kind, prompt: wanted.prompt ?? task.prompt },
      schedule_value: kind === "daily" ? value.padStart(5, "0") : value,
      timezone: wanted.timezone ?? task.timezone,
      weekdays: kind === task.schedule_kind ? task.weekdays : null,
      // A new time starts a one-off task again: it cannot be resumed.
      enabled: wanted.enabled ?? (task.enabled || (isMoved && task.schedule_kind === "once" && !task.next_run_at)),
    };
    const fault = isMoved || wanted.enabled ? faultOf(changed, scheduler.now()) : null;
    if (fault) throw new Refusal(400, fault);
    if (task.mode === "notify" && kind !== "once") throw new Refusal(400, "A reminder is one-off.");
    if (changed.enabled && !task.enabled) {
      checkCap(person);
      Object.assign(changed, { disabled_reason: null, last_error: null });
    }
    const isPlanned = isMoved || changed.enabled !== task.enabled;
    const next = isPlanned ? scheduler.plan(changed) : changed;
    store.write(() => scheduledTasks.save(next));
    return { task: next };
  });

  api.user("DELETE /api/user/scheduled-tasks/:id", ({ person, params }) => {
    const task = find(person, params.id);
    store.write(() =>
      scheduledTasks.save({ ...task, enabled: false, next_run_at: null, disabled_reason: "cancelled_by_user" }),
    );
    return {};
  });

  api.user("POST /api/user/scheduled-tasks/:id/run", ({ person, params }) => {
    const task = findKept(person, params.id);
    if (scheduledTasks.runs(task.id).some(isOpen))
      throw new Refusal(409, "This task is already running.", { code: "run_in_progress" });
    const { run } = scheduledTasks.begin(task, new Date(scheduler.now()).toISOString(), "manual");
    if (run.outcome === "blocked") throw new Refusal(409, run.reason ?? "No run could be made.", { code: "blocked" });
    return { runId: run.id };
  });
}
