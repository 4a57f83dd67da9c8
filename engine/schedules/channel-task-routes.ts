/*
 * Serves the routes by which people see, plan, switch, run and delete the scheduled tasks of one
 * channel. Each request first passes a channel check, which also ties a task id to the channel in
 * the path. What a person may do to the task itself is then left to `TaskChanges`, so a reader of
 * the channel can see a task and still be refused when changing it. Planning a new task validates
 * the body in steps and ends with the scheduler filling in the appointment before the task is
 * stored.
 */
import { z } from "zod";
import { joinedChannel, readableChannel, refuseClosed } from "../channels/channel-access";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { makesOne } from "../core/once";
import { notAllowed, notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { skillLibrary } from "../tools/skill-library";
import type { ScheduledTask } from "./scheduled-task";
import { faultOf, isDeleted, TaskChanges } from "./task-changes";
import { isTimeZone } from "./zones";

/** What agents do by themselves in a channel, as its members see and plan it. */
export function registerChannelScheduledTasks(api: Api, engine: Engine): void {
  const { store, scheduler, scheduledTasks } = engine;
  const changes = new TaskChanges(engine);

  // The task must belong to the very channel in the path. A task of another scope or channel, a
  // deleted one and an unknown id all give the same 404, so the answer doesn't tell them apart.
  const readable = (person: Person, slug: string, id: string) => {
    const channel = readableChannel(engine, person, slug);
    const task = scheduledTasks.get(id);
    if (task?.scope !== "channel" || task.channel_id !== channel.id || isDeleted(task))
      throw notFound("scheduled task");
    return channel;
  };
  // For what changes or starts a task: `readable` first, then `refuseClosed` on the channel it
  // returns.
  const open = (person: Person, slug: string, id: string) => refuseClosed(engine, readable(person, slug, id));

  api.user("GET /api/channels/:slug/scheduled-tasks", ({ person, params }) => {
    const { id } = readableChannel(engine, person, params.slug);
    return { tasks: scheduledTasks.inChannels("channel_id", id), features: { weekdays: true } };
  });

  api.user("GET /api/channels/:slug/schedulable-skills", ({ person, params }) => {
    readableChannel(engine, person, params.slug);
    // The instructions are dropped from each skill, so the list carries only what is needed to
    // choose one.
    return {
      skills: skillLibrary(store)
        .list()
        .map(({ instructions: _, ...skill }) => skill),
    };
  });

  api.user(
    "POST /api/channels/:slug/scheduled-tasks",
    makesOne(engine.keys, ({ person, params, body }) => {
      // Planning goes through `joinedChannel`, a different check from the `readableChannel` that
      // the lists use.
      const channel = joinedChannel(engine, person, params.slug);
      const wanted = body({
        agent_id: z.string(),
        prompt: z.string().trim().min(1).max(2000).optional(),
        skill_id: z.string().optional(),
        schedule_kind: z.enum(["once", "interval", "daily"]),
        schedule_value: z.string().trim(),
        timezone: z.string().trim().refine(isTimeZone).default("UTC"),
        weekdays: z.array(z.number().int().min(0).max(6)).min(1).optional(),
      });
      // What is left in `schedule` is the agent's id, the kind, the value and the time zone.
      // `faultOf` judges these.
      const { prompt, skill_id, weekdays, ...schedule } = wanted;
      const agent = engine.agents.findUsable(wanted.agent_id);
      if (!agent) throw notFound("agent");
      // Checked for this person in this channel, so an agent that exists may still be refused
      // here.
      if (!engine.turns.answers(channel, agent, person.id)) throw notAllowed("Ask for access to this agent first.");
      // A skill goes before a prompt: with a `skill_id` only the skill has to exist, and a prompt
      // sent along is dropped below. Without one the prompt is required.
      if (skill_id ? !skillLibrary(store).get(skill_id) : !prompt)
        throw new Refusal(400, "Say what the agent shall do, or choose a skill.");
      const fault = faultOf(schedule, scheduler.now());
      if (fault) throw new Refusal(400, fault);
      changes.checkCap(person.id);
      // Weekdays count only for daily tasks, and the set drops duplicates. Below, `[5, 1, 1]`
      // becomes `"1,5"`, while no days and all seven both give a remainder of 0 and are stored as
      // null, which means every day.
      const days = new Set(wanted.schedule_kind === "daily" ? weekdays : []);
      const task = scheduler.plan<ScheduledTask>({
        ...{ id: newId("sched"), scope: "channel", mode: "agent", enabled: true, next_run_at: null, last_run_at: null },
        ...{ agent_id: agent.id, agent_name: agent.name, agent_slug: agent.slug },
        ...{ schedule_kind: schedule.schedule_kind, schedule_value: schedule.schedule_value },
        timezone: schedule.timezone,
        weekdays: days.size % 7 ? [...days].sort((one, other) => one - other).join(",") : null,
        ...(skill_id ? { prompt: null, skill_id } : { prompt: prompt ?? null }),
        ...{ channel_id: channel.id, channel_slug: channel.slug, channel_name: channel.name },
        ...{ created_by: person.id, created_at: new Date(scheduler.now()).toISOString() },
        ...{ disabled_reason: null, last_error: null },
      });
      return { task: changes.add(task) };
    }),
  );

  api.user("PUT /api/channels/:slug/scheduled-tasks/:id", ({ person, params, body }) => {
    open(person, params.slug, params.id);
    // The schema names only `enabled`, so the channel's route switches a task on or off and
    // doesn't carry a new prompt.
    return { task: changes.change(person, params.id, body({ enabled: z.boolean() })) };
  });

  api.user("DELETE /api/channels/:slug/scheduled-tasks/:id", ({ person, params }) => {
    open(person, params.slug, params.id);
    changes.remove(person, params.id);
    return {};
  });

  api.user("POST /api/channels/:slug/scheduled-tasks/:id/run", ({ person, params }) => {
    open(person, params.slug, params.id);
    return { run_id: changes.run(person, params.id).id, accepted: true };
  });

  // Two checks in a row: the channel must be readable and hold the task, and `find` must then let
  // this person at it. Grants skip `refuseClosed`, unlike the changes above.
  const grantsOf = (person: Person, slug: string, id: string) => {
    readable(person, slug, id);
    return changes.find(person, id).id;
  };

  api.user("GET /api/channels/:slug/scheduled-tasks/:id/grants", ({ person, params }) => ({
    grants: scheduledTasks.grants.list(grantsOf(person, params.slug, params.id)),
  }));

  api.user("DELETE /api/channels/:slug/scheduled-tasks/:id/grants/:grant", ({ person, params }) => {
    const taskId = grantsOf(person, params.slug, params.id);
    // `revoke` gives something falsy when it revoked nothing, so revoking the same grant twice
    // answers 200 and then 404.
    if (!store.write(() => scheduledTasks.grants.revoke(taskId, params.grant))) throw notFound("grant");
    return {};
  });
}
