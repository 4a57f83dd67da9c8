import type { LiveRun } from "../agents/live-run";
import { QuietStage } from "../agents/quiet-work";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";

/** One turn of an agent, for its words alone. */
export async function askAgent(engine: Engine, agent: Agent, run: LiveRun, text: string): Promise<string> {
  const stage = new QuietStage(run);
  await engine.mind.answer({ agent, occasion: { kind: "message", author: "Workflow", text } }, stage);
  return stage.text.trim();
}

/** From the first letter or digit to the last. */
const plain = (text: string) => (/[\p{L}\p{N}](?:.*[\p{L}\p{N}])?/su.exec(text)?.[0] ?? "").toLowerCase();

/** Lets an agent read a text and pick one of several labels. `reason` is what it says besides. */
export async function letAgentChoose(
  engine: Engine,
  agent: Agent,
  run: LiveRun,
  question: string,
  text: string,
  labels: string[],
): Promise<{ label: string; reason: string }> {
  const rule = `Say why in one sentence. Then write one of these on a line of its own: ${labels.join(" | ")}`;
  const reply = await askAgent(engine, agent, run, `${question}\n\n---\n${text}\n---\n${rule}`);
  // The last line decides; a reason may name the others.
  for (const line of reply.split("\n").reverse()) {
    const label = labels.find((offered) => plain(offered) === plain(line));
    if (label) return { label, reason: reply.slice(0, reply.lastIndexOf(line)).trim() || reply };
  }
  throw new Error(`${agent.name} chose none of ${labels.join(", ")}.`);
}
