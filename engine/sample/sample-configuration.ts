/*
 * Fills in what steers agents: a library of skills, several versions of a channel's configuration
 * files, and scheduled tasks with the grants that belong to one of them. The skills do not depend
 * on a channel; everything else hangs on one and is left out if it is missing. fillConfiguration
 * stores skills and file versions, then calls fillSchedule, where a task refers to a skill by its
 * id.
 */
import type { Author } from "../channels/activity-log";
import type { Channel } from "../channels/channels";
import { newId } from "../core/ids";
import { recordsOf } from "../core/records";
import type { Engine } from "../engine";
import { nextTime } from "../schedules/schedule";
import { type ScheduledTask, scheduledTasks } from "../schedules/scheduled-task";
import type { TaskGrant } from "../schedules/task-grants";
import { type ConfigFile, keepVersion } from "../tools/configuration";
import { type Skill, skillLibrary } from "../tools/skill-library";
import { idOf, momentOf } from "./moments";

/**
 * The first version of the file and the start of both later ones, so a change here shows in all
 * three. It ends without a line break.
 */
const rules = [
  "# #frost-alerts",
  "Growers read this channel at night, half asleep. Lead with the\nanswer, then say which station it comes from.",
  "## Before you answer",
  "- Use the row's reading, not the station's, when both are there.\n- Two neighbours more than 1.5 °C apart: say so first.",
  "## What only people decide",
  "- Texting growers. @dispatch asks, somebody here allows it.\n- Restarting a station on a frost night. Never, unless it is silent.",
].join("\n\n");
/**
 * Begins with an empty line because it is appended directly to `rules`; without it the heading
 * would stick to the last list item. `onCall` is appended in the same way.
 */
const words = `

## Words

- One decimal, a real minus sign: −0.8 °C
- Street before station number: Kellerweg 14, not station 14`;
const onCall = `

## On call

See the list “Who is on call”. It changes on Fridays at noon.
`;

const roles = `# almanac

Reads the stations and compares them. Never writes to growers.

# dispatch

Writes to growers, and asks here before anything goes out.
`;

const settings = JSON.stringify({ reaction_triggers: { "🔎": "almanac", "📣": "dispatch" } }, null, 2);

/**
 * The ids are fixed, not drawn, because a scheduled task names `skill_frost_outlook` literally.
 */
const skills: Skill[] = [
  {
    ...{ id: "skill_station_check", name: "Station health check", emoji: "🩺" },
    description: "Compares every station with its neighbours, and names those that are off.",
    instructions: "Which stations read too warm? Compare every one with its neighbours.",
  },
  {
    ...{ id: "skill_frost_outlook", name: "Frost outlook", emoji: "❄️" },
    description: "Tonight's coldest hours on the lowest rows, as a chart.",
    instructions: "What does tonight's forecast say for the lowest rows?",
  },
];

/** What steers the agents of one channel, and what they do there by themselves. */
export function fillConfiguration(engine: Engine, now: number): void {
  const { channels, store } = engine;
  // Stands before the channel is looked up, so the skills are stored even if there is no such
  // channel.
  for (const skill of skills) skillLibrary(store).put("", skill);
  const channel = channels.bySlug("frost-alerts");
  if (!channel) return;
  const ines: Author = { id: idOf("ines"), type: "user", name: "Ines Haverkamp" };
  const almanac: Author = { id: "agt_almanac", type: "agent", name: "Almanac" };
  const keep = (file: ConfigFile, at: string, author: Author, content: string, summary?: string) =>
    keepVersion(store, channel, file, { content, summary, author }, momentOf(at, now));
  // Versions are kept from the oldest to the newest. Each one holds the whole text, not just what
  // was added: first `rules`, then with `words`, then with `onCall` as well.
  keep("CLAUDE.md", "40d 11:20", ines, rules);
  keep("CLAUDE.md", "19d 08:05", almanac, `${rules}${words}`, "Street before station number, nobody knows the numbers");
  keep("CLAUDE.md", "6d 09:30", ines, `${rules}${words}${onCall}`, "Who is on call stands in a list");
  keep("AGENT.md", "40d 11:32", ines, roles, "Who does what");
  keep("settings.json", "12d 14:10", ines, settings, "A reaction is enough to ask");
  fillSchedule(engine, channel, now);
}

/** The machine's: the sample's other times are its, too. */
const zone = new Intl.DateTimeFormat().resolvedOptions().timeZone || "UTC";

function fillSchedule({ agents, store }: Engine, channel: Channel, now: number): void {
  // Builds a daily task, stores it if the agent is found, and returns its id so that grants can be
  // attached.
  const add = (planned: string, slug: string, owner: string, value: string, fields: Partial<ScheduledTask>) => {
    const agent = agents.find(slug);
    // `weekdays` is picked out of `fields` already here, because the next run is calculated before
    // `fields` is spread into the task.
    const when = { schedule_kind: "daily", schedule_value: value, timezone: zone, weekdays: fields.weekdays } as const;
    const next = nextTime(when, now);
    const created_at = momentOf(planned, now);
    // `fields` comes last and wins over everything above it. That is how the texting task ends up
    // switched off with no next run, although a time was calculated for it, and how a task with
    // only a `skill_id` keeps the null prompt.
    const task: ScheduledTask = {
      ...{ ...when, id: newId("sched"), scope: "channel", mode: "agent", prompt: null },
      ...{ agent_id: agent?.id ?? "", agent_name: agent?.name ?? slug, agent_slug: slug },
      ...{ channel_id: channel.id, channel_slug: channel.slug, channel_name: channel.name },
      ...{ created_by: idOf(owner), created_at, last_run_at: momentOf("1d 07:00", now) },
      ...{
        next_run_at: next === null ? null : new Date(next).toISOString(),
        enabled: true,
        disabled_reason: null,
        last_error: null,
      },
      ...fields,
    };
    if (agent) scheduledTasks(store).put(task.created_by, task, created_at);
    return task.id;
  };
  add("12d 14:20", "almanac", "tomasz", "07:00", {
    prompt: "Which stations read more than 1 °C above their neighbours last night? Name the street of each.",
    weekdays: "1,2,3,4,5",
  });
  const texting = add("11d 18:00", "dispatch", "leila", "18:00", {
    prompt: "Text the growers whose station reads too warm, so that they look at the thermometer in the row.",
    ...{ enabled: false, next_run_at: null },
  });
  add("9d 16:25", "almanac", "tomasz", "16:30", { skill_id: "skill_frost_outlook" });
  const grants = recordsOf<TaskGrant>(store, "task_grant");
  // One grant still stands, with null as its `revoked_at`, and one was withdrawn. Both hang on the
  // texting task and date from four minutes after it was planned.
  for (const [target_value, revoked_at] of [
    ["Growers with a warm station", null],
    ["All growers", momentOf("6d 09:40", now)],
  ] as const)
    grants.put(texting, {
      ...{ id: newId("tgr"), tool_name: "send_sms", target_arg: "target", target_value, revoked_at },
      ...{ granted_by: "Jonas Ekdahl", created_at: momentOf("11d 18:04", now) },
    });
}
