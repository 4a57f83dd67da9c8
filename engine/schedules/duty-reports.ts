/*
 * Tells a person once a day, in their home conversation with an agent, what that agent did by
 * itself and what waits for them. `reportFor` gathers finished runs, approvals and questions into
 * one list, and serves both the scheduled report and the route that shows it on request. Only the
 * scheduled one moves the settings on, by noting when it reported and which items it named, so
 * looking at a report changes nothing. Settings are kept per person and agent, and exist as mere
 * defaults until the person saves them.
 */
import { z } from "zod";
import { seesPlace } from "../channels/channel-access";
import { ensureHome, tellAtHome } from "../chats/home-conversation";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { recordsOf } from "../core/records";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Person } from "../people/people";
import { type Appointment, appointmentsIn } from "./scheduler";

/** Whether and when an agent tells a person once a day what it did by itself. */
interface DutySettings extends Appointment {
  user_id: string;
  agent_id: string;
  slack: boolean;
  last_reported_at: string | null;
  /** The items of earlier reports. */
  reported: string[];
}

/**
 * One line of a report. The kinds share one shape, so `item` fills in what a kind doesn't have.
 */
interface Item {
  id: string;
  kind: "failed_run" | "waiting_approval" | "waiting_ask" | "completed_run";
  occurred_at: string;
  dead_letter: boolean;
  parked: boolean;
  reported: boolean;
  title: string | null;
  summary: string | null;
  links: { app?: string };
}

/**
 * In milliseconds. A first report looks back this far.
 */
const day = 24 * 60 * 60_000;
const mostItems = 60;
const firstHour = 7;
const timeOf = (hour: number) => `${String(hour).padStart(2, "0")}:00`;

export function registerDutyReports(api: Api, engine: Engine): void {
  const { store, scheduler, scheduledTasks, turns, agents, access, channels } = engine;
  const all = recordsOf<DutySettings>(store, "duty_settings");

  // The id joins person and agent, so there is one record for each pair. Without a stored one the
  // defaults are switched off, at 07:00 UTC, and nothing is written by reading them.
  const settingsOf = (userId: string, agentId: string): DutySettings =>
    all.get(`${userId}.${agentId}`) ?? {
      ...{ id: `${userId}.${agentId}`, user_id: userId, agent_id: agentId, enabled: false, slack: false },
      ...{ schedule_kind: "daily", schedule_value: timeOf(firstHour), timezone: "UTC" },
      ...{ next_run_at: null, last_run_at: null, last_reported_at: null, reported: [] },
    };

  /** What a report would say now: what happened since the last one, and all that waits. */
  const reportFor = (settings: DutySettings) => {
    const { user_id: userId, agent_id: agentId } = settings;
    const person = engine.people.byId(userId);
    // What they set off in a channel is the channel's once they have been taken out of it.
    const isOpen = (channelId: string | null) => person !== undefined && seesPlace(engine, person, channelId);
    const now = scheduler.now();
    // An ISO string, since it is compared with `finished_at` as text, and such strings in UTC sort
    // by time.
    const since = settings.last_reported_at ?? new Date(now - day).toISOString();
    // `reported` comes last, so it is always worked out from the earlier report and no caller can
    // set it.
    const item = (fields: Pick<Item, "id" | "kind" | "occurred_at"> & Partial<Item>): Item => ({
      ...{ dead_letter: false, parked: false, title: null, summary: null, links: {} },
      ...fields,
      reported: settings.reported.includes(fields.id),
    });
    // Only tasks this person owns, so another's run of the same agent stays out of the report.
    const own = scheduledTasks.ofOwner(userId).filter((task) => task.agent_id === agentId);
    const runs = own.flatMap((task) =>
      scheduledTasks.runs(task.id).flatMap((run) => {
        const isOver = run.outcome === "failed" || run.outcome === "succeeded";
        // Runs without an end or with another outcome are left out. One that ended exactly at
        // `since` is kept, and shows as reported if the last report named it.
        if (!isOver || !run.finished_at || run.finished_at < since) return [];
        return item({
          ...{ id: run.id, kind: run.outcome === "failed" ? "failed_run" : "completed_run" },
          occurred_at: run.finished_at,
          title: task.prompt?.split("\n")[0] ?? null,
          summary: run.reason,
          links: run.trace_id ? { app: `qor://run/${run.trace_id}` } : {},
        });
      }),
    );
    // Not bound to `since`: an approval stays in every report for as long as it is pending,
    // however old it is.
    const approvals = turns.approvals
      .pendingOf(userId)
      .filter(({ agent_id, channel_id }) => agent_id === agentId && isOpen(channel_id))
      .map(({ id, created_at, message, tool_name, trace_id }) =>
        item({
          ...{ id, kind: "waiting_approval", occurred_at: created_at, parked: true },
          ...{ title: message ?? tool_name, links: { app: `qor://run/${trace_id}` } },
        }),
      );
    // Questions too are listed until they are answered, whatever their age.
    const questions = turns.questions
      .toPerson(userId, agentId)
      .filter(({ answer, channelId }) => !answer && isOpen(channelId))
      .map(({ id, createdAt, payload, channelId }) => {
        // A question outside any channel, or in one that isn't found, gets no link.
        const slug = channelId && channels.byId(channelId)?.slug;
        const links = slug ? { app: `qor://channel/${slug}` } : {};
        return item({ id, kind: "waiting_ask", occurred_at: createdAt, title: payload.title, links });
      });
    // Newest first, then cut to 60, so the counts below speak of the items shown. With two
    // approvals named yesterday and one run finished today, waiting is 2, completed is 1 and
    // `new_count` is 1.
    const items = [...runs, ...approvals, ...questions]
      .sort((one, other) => other.occurred_at.localeCompare(one.occurred_at))
      .slice(0, mostItems);
    const count = (...kinds: Item["kind"][]) => items.filter(({ kind }) => kinds.includes(kind)).length;
    return {
      since,
      until: new Date(now).toISOString(),
      counts: {
        failed: count("failed_run"),
        waiting: count("waiting_approval", "waiting_ask"),
        completed: count("completed_run"),
      },
      new_count: items.filter(({ reported }) => !reported).length,
      items,
    };
  };

  const tellInSlack = (
    { user_id, agent_id }: DutySettings,
    home: string,
    counts: ReturnType<typeof reportFor>["counts"],
  ) => {
    // Either may be gone by the time the report is due. The report at home has been written before
    // this and stays.
    const person = engine.people.byId(user_id);
    const agent = agents.find(agent_id);
    if (!person || !agent) return;
    const text = `${agent.name}'s day: ${counts.failed} failed, ${counts.waiting} waiting for you, ${counts.completed} done.`;
    engine.bridges.tellInSlack(person, `${text} qor://agent/${agent.slug}/conversation/${home}`);
  };

  // Hands the stored settings to the scheduler, which calls `fire` when one is due and `save` to
  // keep its dates.
  scheduler.keep<DutySettings>({
    list: appointmentsIn(all),
    save: (settings) => all.put(settings.user_id, settings),
    async fire(settings) {
      // Built before the settings are moved on. The other way round `since` would be this very
      // moment, and the day's runs would drop out.
      const report = reportFor(settings);
      const home = ensureHome(engine, settings.user_id, settings.agent_id);
      const created_at = report.until;
      tellAtHome(store, home, { id: newId("hev"), created_at, kind: "duty_report", ...report });
      // Replaces the earlier list and doesn't add to it. What still waits is named in each report
      // and so stays marked, and the list can't grow beyond 60 ids.
      const reported = report.items.map(({ id }) => id);
      all.put(settings.user_id, { ...settings, last_reported_at: report.until, reported });
      if (settings.slack) tellInSlack(settings, home, report.counts);
    },
  });

  // Goes through `admitted`, so settings and reports are reached only for an agent this person may
  // use, and always under their own id.
  const find = (person: Person, id: string): [Agent, DutySettings] => {
    const agent = access.admitted(person, agents.find(id));
    return [agent, settingsOf(person.id, agent.id)];
  };
  // `"07:00"` becomes 7, the reverse of `timeOf`.
  const shown = ({ enabled, schedule_value, slack }: DutySettings) => ({
    ...{ enabled, slack, hour_utc: Number(schedule_value.slice(0, 2)) },
  });

  api.user("GET /api/user/agents/:agent/duty-report", ({ person, params }) => ({
    report: reportFor(find(person, params.agent)[1]),
  }));

  api.user("GET /api/user/agents/:agent/duty-report/settings", ({ person, params }) => {
    const [, settings] = find(person, params.agent);
    return { settings: shown(settings), last_reported_at: settings.last_reported_at };
  });

  api.user("PUT /api/user/agents/:agent/duty-report/settings", ({ person, params, body }) => {
    const [, settings] = find(person, params.agent);
    // Each field is optional, and one left out keeps its value. That is why the hour is compared
    // with `undefined`: 0 is midnight and a valid choice.
    const wanted = body({
      enabled: z.boolean().optional(),
      hour_utc: z.number().int().min(0).max(23).optional(),
      slack: z.boolean().optional(),
    });
    // Goes through `plan` and not straight to the store, so the next report follows the new hour
    // or switch.
    const next = scheduler.plan<DutySettings>({
      ...settings,
      enabled: wanted.enabled ?? settings.enabled,
      slack: wanted.slack ?? settings.slack,
      schedule_value: wanted.hour_utc === undefined ? settings.schedule_value : timeOf(wanted.hour_utc),
    });
    store.write(() => all.put(person.id, next));
    return { settings: shown(next) };
  });

  // For admins, and across channels: it selects by agent where the channel's own list selects by
  // channel.
  api.admin("GET /api/admin/agent-routines/:agent", ({ params }) => {
    const agent = agents.find(params.agent);
    if (!agent) throw notFound("agent");
    return { routines: scheduledTasks.inChannels("agent_id", agent.id) };
  });
}
