/*
 * Scripts an agent that plans work and passes it on. Some requests are always handed to another
 * agent by name; others it does itself when alone with a person, calling tools and leaving
 * progress notes. The optional note method of the stage decides between the two. The exported list
 * runs from the particular to the general, with the mission id first and a pattern for any text
 * last. Nothing is kept between turns, so each run asks the tools afresh.
 */
import type { Stage } from "../agent-mind";
import { quote, type Script, say } from "./script";

interface Letter {
  language: string;
  path: string;
  text: string;
}

const letters: Letter[] = [
  {
    language: "German",
    path: "letters/warm-stations-de.md",
    text: `# Ihre Wetterstation zeigt zu hohe Werte

Guten Tag,

Ihre Station zeigt seit Sonntag bis zu 3 °C mehr, als es in der Zeile ist.

Heute Nacht ist Frost wahrscheinlich. Bitte lesen Sie ab 3 Uhr das Thermometer in der Zeile ab.
`,
  },
  {
    language: "English",
    path: "letters/warm-stations-en.md",
    text: `# Your weather station reads too warm

Dear grower,

Since Sunday, your station has read up to 3 °C more than it is in the row.

Frost is likely tonight. From 3 o’clock on, please check the thermometer in the row.
`,
  },
];

/**
 * On a stage without note this does nothing. The index counts from zero, and where a plan was
 * announced it has to be the place of the step in that plan.
 */
const done = (stage: Stage, index: number, text: string) =>
  stage.note?.({ kind: "step_completed", step_index: index, step_text: text });

/** One letter as a file; answers a link to it, or null when nothing may be written. */
async function write(stage: Stage, index: number, { language, path, text }: Letter): Promise<string | null> {
  const { result, isError } = await stage.callTool("write_file", { path, content: text });
  if (isError) stage.note?.({ kind: "step_error", step_index: index, error: String(result) });
  else done(stage, index, `The ${language} letter is written`);
  // The id is read only after a success. The null of a failed write tells the caller to leave this
  // letter out of its links and its list of files.
  return isError ? null : `[the ${language} letter](artifact:${Object(result).artifact_id})`;
}

/**
 * Shows the plan, asks, and notes the decision before any tool is called, so a "no" leaves nothing
 * behind but notes and a reply. The later notes name steps by number: 0 and 1 are the two
 * look-ups, and the letters follow from 2. A step added to or moved in the plan needs those
 * numbers changed as well.
 */
async function writeToGrowers(stage: Stage): Promise<void> {
  const steps = [
    "Find the growers of the warm stations",
    "Look up tonight’s forecast",
    ...letters.map(({ language }) => `Write the letter in ${language}`),
  ];
  stage.note?.({ kind: "plan_review_request", plan_title: "Letter to the growers", steps });
  const answer = await stage.ask({ title: "Shall I go ahead?", type: "confirm" });
  // Consent needs an answer that carries a value other than "declined"; an answer of any other
  // kind counts as a no.
  const approved = answer.kind === "value" && answer.value !== "declined";
  stage.note?.({ kind: "approval_response", approved });
  if (!approved) return say(stage, "Then I write nothing. Tell me what should be different.");

  const { result } = await stage.callTool("query_growers", { list: "warm reading" });
  const { growers, without_email: unreachable } = Object(result);
  done(stage, 0, `Found ${growers} growers, ${unreachable} of them without an e-mail address`);
  await stage.callTool("web_fetch", { url: "https://forecast.example/moselle?hours=8" });
  done(stage, 1, "Frost from 03:00 on, so the letter has to go out today");
  const written: string[] = [];
  const links: string[] = [];
  for (const [index, letter] of letters.entries()) {
    // Two look-ups stand before the letters in the plan, so the letter at index 0 is step 2 and
    // the one at index 1 is step 3.
    const link = await write(stage, index + 2, letter);
    // The failure was noted in write already. The loop goes on, so one failed letter does not keep
    // the next from being tried.
    if (!link) continue;
    links.push(link);
    written.push(letter.path);
  }
  if (!written.length) return say(stage, "I may only read here, so the letters are not written yet.");
  stage.note?.({ kind: "workspace_diff", created: written, modified: [], deleted: [] });
  await say(
    stage,
    `Both letters are ready: ${links.join(" and ")}. ${unreachable} growers have no e-mail address: they need a call. Nothing has been sent.`,
  );
}

async function lookAtStations(stage: Stage): Promise<void> {
  const { result } = await stage.callTool("compare_neighbours", { from: "20:00", to: "06:00" });
  const { compared, too_warm: warm, mean_offset: offset } = Object(result);
  done(stage, 0, `Compared ${compared} stations with their neighbours`);
  await stage.callTool("web_fetch", { url: "https://forecast.example/moselle?hours=8" });
  done(stage, 1, "Looked up tonight’s forecast");
  await say(
    stage,
    `**${warm} of ${compared} stations** read too warm, by ${offset} °C on average. Tonight it freezes from about 03:00 on, so their growers should look at the thermometer in the row.`,
  );
}

interface FoundTask {
  key: string;
  title: string;
  status: string;
}

async function lookAtTasks(stage: Stage, args: { mine: true } | { about: string }): Promise<FoundTask[]> {
  const { result } = await stage.callTool("task_list", args);
  // A result without a tasks field, also null or a plain text, gives an empty list, so callers can
  // rely on length and map.
  const tasks: FoundTask[] = Object(result).tasks ?? [];
  done(stage, 0, `Found ${tasks.length} open ${tasks.length === 1 ? "task" : "tasks"} on the boards`);
  return tasks;
}

/**
 * Underscores in a status become spaces for the reader: "in_progress" is shown as "in progress".
 */
const asList = (tasks: FoundTask[]): string =>
  tasks.map(({ key, title, status }) => `- ${key} ${title} (${status.replaceAll("_", " ")})`).join("\n");

/** In a channel it hands work on to the agents there. Alone with a person it does the work itself, step by step. */
const alone = (when: RegExp, run: Script["run"], inChannel: string): Script => ({
  when,
  // The check comes before run, so in a channel the wrapped function is not started and calls no
  // tool.
  run: (stage, match, turn) => (stage.note ? run(stage, match, turn) : say(stage, inChannel)),
});

/**
 * Each title brings its own line break, so the list begins below its label. No titles join to an
 * empty text, which || replaces, and the line reads "Open: nothing".
 */
const orNothing = (titles: string[]): string => titles.map((title) => `\n- ${title}`).join("") || " nothing";

async function lookAtMission(stage: Stage, id: string): Promise<void> {
  const { result, isError } = await stage.callTool("mission_get", { id });
  // Has to come before the fields are read: an error carries no lists, and waits.length below
  // would throw.
  if (isError) return say(stage, String(result));
  const { status, done: finished, open, waits } = Object(result);
  // What waits for the person goes before the status, so a mission that is ready but still has
  // something waiting shows that first.
  const next = waits.length
    ? `It waits for you:${orNothing(waits)}`
    : status === "ready"
      ? "All is done. Look at what it left, and complete it."
      : "Nothing waits for you.";
  await say(stage, `Done:${orNothing(finished)}\n\nOpen:${orNothing(open)}\n\n${next}`);
}

/**
 * Patterns overlap, so their order carries meaning. "Write a letter about the frost" fits both the
 * letter and the station pattern, and the letter stands first. The mission pattern must fill a
 * whole line, but with the m flag that line may stand among others.
 */
export const ossen: Script[] = [
  { when: /^Mission id: ([\da-f-]{36})$/m, run: (stage, [, id = ""]) => lookAtMission(stage, id) },
  alone(/\bwrite\b.{0,100}\bgrowers?\b|\bletter\b/i, writeToGrowers, "@dispatch, please tell the growers."),
  alone(/station|warm|frost|forecast/i, lookAtStations, "@almanac knows the stations best. Please have a look."),
  { when: /order|price/i, run: (stage) => say(stage, "@porter, can you find out and order?") },
  { when: /grower|text|call/i, run: (stage) => say(stage, "@dispatch, please tell the growers.") },
  alone(
    /\b(waits?|today|my tasks)\b/i,
    async (stage) => {
      const tasks = await lookAtTasks(stage, { mine: true });
      await say(stage, tasks.length ? `These are yours:\n\n${asList(tasks)}` : "No open task is yours.");
    },
    "Your own tasks are on the board. Ask me in a conversation, and I go through them with you.",
  ),
  alone(
    /\S/,
    async (stage, { input }) => {
      const tasks = await lookAtTasks(stage, { about: input });
      await say(
        stage,
        tasks.length
          ? `This is on the boards already:\n\n${asList(tasks)}\n\nShall I go on with one of them?`
          : `Nothing on the boards speaks of ${quote(input)} yet. Tell me what should come of it, and I plan the steps.`,
      );
    },
    "I plan, hand on and follow up. What should come of this?",
  ),
];
