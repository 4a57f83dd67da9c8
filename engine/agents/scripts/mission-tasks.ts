/*
 * Carries out one task of a mission by script: title and description are tested against an ordered
 * table, and the first entry that fits runs its tool calls on the stage. Three entries end in a
 * tool that needs a person's leave and go through withLeave, which writes the report file only
 * when the tool was allowed and did not fail. The last entry only reads, and reports directly. The
 * order of the table matters, because its last pattern fits any text.
 */
import type { Occasion, Question, Stage, ToolOutcome } from "../agent-mind";
import { reportOn } from "../report";
import { quote, say } from "./script";

export type TaskOccasion = Extract<Occasion, { kind: "task" }>;

interface TaskScript {
  when: RegExp;
  run(stage: Stage, task: TaskOccasion): Promise<void>;
}

/**
 * Each run of characters that are neither letters nor digits becomes one hyphen, so no slash or
 * dot of a title gets into the name: "Call row 3/4!" gives "call-row-3-4-.md". The cut to 60 comes
 * before the ending is added, so a long title cannot push the ending off.
 */
const fileName = (title: string) => `${title.replace(/[^\p{L}\p{N}]+/gu, "-").slice(0, 60)}.md`.toLowerCase();

/** Leaves what was found as a file: a mission counts only what can be shown. */
async function report(stage: Stage, { title, constraints }: TaskOccasion, lines: string[]): Promise<void> {
  // Without constraints this stays an empty list and spreads to nothing, so "Kept to:" never
  // stands there with no points below it.
  const kept = constraints.length ? ["", "Kept to:", ...constraints.map((constraint) => `- ${constraint}`)] : [];
  const content = [`# ${title}`, "", ...lines, ...kept, ""].join("\n");
  stage.saveFile({ title: fileName(title), kind: "markdown", content });
  await say(stage, `${lines[0] ?? "Done."} The report lies with this task.`);
}

/** Does something that a person has to allow; without leave nothing is delivered. */
async function withLeave(stage: Stage, task: TaskOccasion, tool: string, args: object, done: string): Promise<void> {
  const outcome: ToolOutcome = await stage.callTool(tool, { ...args });
  const words = reportOn(tool, outcome);
  // A refused call and a failed one both leave no file; the person then gets only the words of
  // reportOn.
  if (outcome.approved && !outcome.isError) await report(stage, task, [done, "", words]);
  else await say(stage, words);
}

/** The sample has one that was asked yesterday. */
export const supplierQuestion: Question = {
  title: "Two can deliver. Whom shall I take?",
  type: "choice",
  options: [
    { value: "Feldmann & Lohse", label: "Feldmann & Lohse, €748.00, on Wednesday" },
    { value: "Brennecke Feinblech", label: "Brennecke Feinblech, €856.00, tomorrow" },
  ],
  allow_custom: true,
};
/** And an installation that waits for leave. */
export const installation = { version: "4.2.2", stations: 11 };

const scripts: TaskScript[] = [
  {
    when: /\btell\b|\btext(ed|s)?\b|\btold\b|warn/i,
    async run(stage, task) {
      await stage.callTool("query_growers", { about: task.title });
      const text = "Your station has read too warm. Please check the thermometer in the row tonight.";
      await withLeave(stage, task, "send_sms", { recipients: 14, text }, "Fourteen growers have been texted.");
    },
  },
  {
    when: /order|buy|supplier|price/i,
    async run(stage, task) {
      await stage.callTool("find_prices", { item: task.title });
      const answer = await stage.ask(supplierQuestion);
      const supplier = answer.kind === "value" ? answer.value : null;
      // An answer of another kind, or an empty value, ends the task before the purchase tool is
      // called, and no report is written.
      if (!supplier) return say(stage, "Nobody chose a supplier, so I ordered nothing.");
      const order = { quantity: 40, item: "pieces", supplier, total: "the offered price" };
      await withLeave(stage, task, "create_purchase_order", order, `Ordered from ${supplier}.`);
    },
  },
  {
    when: /install|firmware/i,
    async run(stage, task) {
      await stage.callTool("run_tests", { of: "4.2.2" });
      const done = "4.2.2 is planned for eleven stations, three at a time.";
      await withLeave(stage, task, "deploy_firmware", installation, done);
    },
  },
  {
    when: /(?:)/,
    async run(stage, task) {
      const { result } = await stage.callTool("compare_neighbours", { about: task.title });
      // Object() makes an empty object of null or undefined, which could not be destructured
      // themselves.
      const { compared, too_warm: warm, mean_offset: offset } = Object(result);
      await stage.pause(2500);
      await report(stage, task, [
        `I compared ${compared} stations: ${warm} read ${offset} °C too warm on average.`,
        "",
        `This answers ${quote(task.criteria[0] ?? task.title)}.`,
      ]);
    },
  },
];

/** Does a task of a mission. Whatever it says or leaves stands on the task. */
export async function workOnTask(task: TaskOccasion, stage: Stage): Promise<void> {
  await stage.pause(1500);
  const words = `${task.title} ${task.description}`;
  // A text can fit several patterns, and the first one wins: "Tell the growers the price" is
  // handled as a text message, not as an order.
  await scripts.find(({ when }) => when.test(words))?.run(stage, task);
}
