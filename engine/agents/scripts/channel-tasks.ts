/*
 * Turns a task that a channel has given into a list of steps and has the stage run them. The
 * agent's slug chooses one Look, which names the tool to call and words its result. A second tool
 * call, to text the growers, joins only when the task's own words ask for it. Both calls put their
 * sentence into one shared list, and the closing message is built from that list once the session
 * has completed.
 */
import type { Agent } from "../../people/agents";
import type { SessionStep, Stage } from "../agent-mind";
import { reportOn } from "../report";
import type { TaskOccasion } from "./mission-tasks";
import { quote, say } from "./script";

interface Look {
  tool: string;
  title: string;
  found(result: Record<string, unknown>): string;
}

/** Where each agent looks first. */
const looks: Record<string, Look> = {
  dispatch: {
    ...{ tool: "query_growers", title: "Look up the growers" },
    found: ({ growers, without_email }) => `${growers} growers, ${without_email} of them without e-mail.`,
  },
  porter: {
    ...{ tool: "find_prices", title: "Ask the shops for their prices" },
    // The shops are not known beforehand, so every entry counts: { A: 12, B: 9 } gives "A: €12, B:
    // €9."
    found: (prices) =>
      `${Object.entries(prices)
        .map(([shop, price]) => `${shop}: €${price}`)
        .join(", ")}.`,
  },
  solder: {
    ...{ tool: "run_tests", title: "Run the tests" },
    found: ({ passed, failed }) => `${passed} tests passed, ${failed} failed.`,
  },
};
const usualLook: Look = {
  ...{ tool: "compare_neighbours", title: "Compare every station with its neighbours" },
  found: ({ compared, too_warm, mean_offset }) =>
    `${too_warm} of ${compared} stations read ${mean_offset} °C too warm on average.`,
};

/** Does a task that a channel has given, step by step before everybody's eyes. */
export async function workInSteps({ slug }: Agent, task: TaskOccasion, stage: Stage): Promise<void> {
  const look = looks[slug] ?? usualLook;
  const lines: string[] = [];
  // Gives the line back as well, so that one call both stores it for the end and serves as what
  // the step returns.
  const keep = (line: string) => {
    lines.push(line);
    return line;
  };
  const steps: SessionStep[] = [
    {
      title: "Read what is asked",
      output: task.description || quote(task.title),
      ms: 2000,
    },
    {
      title: look.title,
      progress: `I use ${look.tool}.`,
      ms: 3000,
      // Object() turns a null result into an empty object, so that found can take it apart without
      // throwing.
      work: async () => keep(look.found(Object((await stage.callTool(look.tool, { about: task.title })).result))),
    },
  ];
  // Whole words only: "Warn the growers" adds the step, "Read the warning" does not.
  if (/\b(tell|text|warn)\b/i.test(`${task.title} ${task.description}`))
    steps.push({
      title: "Text the growers",
      progress: "Somebody has to allow this.",
      ms: 500,
      async work() {
        const text = task.description || task.title;
        // A refusal does not throw: reportOn makes a sentence of it, and the session goes on to
        // its last step.
        return keep(reportOn("send_sms", await stage.callTool("send_sms", { recipients: 14, text })));
      },
    });
  steps.push({ title: "Write down what came of it", output: "It stands on the task.", ms: 2500 });
  // A function, because the list is still empty here and fills only while the steps run.
  const result = () => lines.join("\n\n");
  const { title, description } = task;
  const end = await stage.runSession({ title, description: description || undefined, steps, result });
  await say(stage, end === "completed" ? result() : "I stopped. The task is as it was.");
}
