/*
 * Answers a turn by the kind of its occasion: a task goes to one of two task runners, a message to
 * the scripts, and a form, an answer or a decision to a short reaction. A message is first cut
 * down to its topic, which is held against one script's pattern after another until one matches.
 * Without a match the agent says what it looks after and asks back. All words go out through the
 * stage handed in.
 */
import type { Agent } from "../people/agents";
import type { AgentMind, Occasion, Stage, Turn } from "./agent-mind";
import { reportOn } from "./report";
import { workInSteps } from "./scripts/channel-tasks";
import { fieldAgents, testOffset } from "./scripts/field-agents";
import { forEveryAgent } from "./scripts/for-every-agent";
import { workOnTask } from "./scripts/mission-tasks";
import { officeAgents } from "./scripts/office-agents";
import { heed, quote, type Script, say } from "./scripts/script";

/**
 * Looked up by agent slug. Where both maps hold the same slug, the office list replaces the field
 * list; the two are not joined.
 */
const scripts: Record<string, Script[]> = { ...fieldAgents, ...officeAgents };

/** Answers from small scripts that fit the sample workspace: no network, no key, the same words every time. */
export const builtInMind: AgentMind = {
  async answer(turn, stage) {
    const { agent, occasion, mode, named = [] } = turn;
    if (occasion.kind === "task")
      return occasion.isFollowed ? workInSteps(agent, occasion, stage) : workOnTask(occasion, stage);
    if (occasion.kind !== "message") return react(occasion, stage);
    const heard = topicOf(occasion.text, turn.goal);
    if (agent.thinking_enabled) stage.think(`${occasion.author} asks about ${quote(heard)}. I look before I answer.`);
    if (mode === "plan_execute")
      await say(stage, `1. Look into ${quote(heard)}\n2. Do what it takes\n3. Tell you what came of it\n\n`);
    if (!named.length) return answerAs(agent, heard, turn, stage);
    // One after the other, since they all write to the same stage and their words would mix if
    // they ran side by side.
    for (const [index, other] of named.entries()) {
      await say(stage, `${index ? "\n\n" : ""}**${other.name}:** `);
      await answerAs(other, heard, turn, stage);
    }
  },
};

/** What a message is about. One that only urges the agent on is about the goal. */
function topicOf(text: string, goal?: string): string {
  const heard = text.replace(/(^|\s)@[\w-]+/g, " ").trim();
  return goal && /\bgoal\b/i.test(heard) ? goal : heard;
}

function linesIn(text: string): number {
  let lines = 1;
  // Counts the line breaks on top of the first line: "a\nb" gives 2, so does "a\n", and an empty
  // text gives 1.
  for (let end = text.indexOf("\n"); end >= 0; end = text.indexOf("\n", end + 1)) lines++;
  return lines;
}

async function answerAs(agent: Agent, heard: string, turn: Turn, stage: Stage): Promise<void> {
  // The shared scripts come first and so win over the agent's own when both match. Only the first
  // match runs.
  for (const script of [...forEveryAgent, ...(scripts[agent.slug] ?? [])]) {
    const match = script.when.exec(heard);
    if (!match) continue;
    await script.run(stage, match, turn);
    return heed(stage);
  }
  await stage.pause(900);
  const purpose = agent.description ? `I look after this: ${agent.description.toLowerCase()}.` : "I am listening.";
  let read = "";
  for await (const { name, text } of turn.files?.() ?? []) read += `I read ${name} (${linesIn(text)} lines). `;
  await say(stage, heard ? `${read}${purpose} What exactly do you want to know about ${quote(heard)}?` : purpose);
}

async function react(occasion: Exclude<Occasion, { kind: "message" | "task" }>, stage: Stage): Promise<void> {
  await stage.pause(600);
  switch (occasion.kind) {
    case "form": {
      const rows = Object.entries(occasion.values).map(([name, value]) => `| ${name} | ${value || "–"} |`);
      return say(
        stage,
        `Thank you, ${occasion.author}. I noted this:\n\n| Field | Value |\n|---|---|\n${rows.join("\n")}`,
      );
    }
    case "answer": {
      const { answer, question } = occasion;
      if (answer.kind === "skipped") return say(stage, "All right, I leave it as it is.");
      const values = answer.kind === "value" ? [answer.value] : Object.values(answer.answers).filter(Boolean);
      // A picked option comes as its value and is shown by its label; a value that is no option
      // stands as it is.
      const labels = values.map((value) => question.options?.find((option) => option.value === value)?.label ?? value);
      return say(stage, `Thank you. I go on with **${labels.join(", ")}**.`);
    }
    case "decision":
      // This one only gives leave, and nothing has been run yet.
      if (occasion.toolName === "Bash" && occasion.outcome.approved) return testOffset(stage);
      return say(stage, reportOn(occasion.toolName, occasion.outcome));
  }
}
