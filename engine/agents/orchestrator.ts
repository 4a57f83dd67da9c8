import { logActivity } from "../channels/activity-log";
import type { Channel } from "../channels/channels";
import { excerpt, type Message } from "../channels/messages";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import { channelSettings } from "../tools/configuration";
import { addChannelTask } from "../tools/task-routes";

/** What the orchestrator of a channel makes of a message that names nobody. */
export interface Routing {
  /** Whether it sees to the message; the agents that direct others then leave it alone. */
  isTaken: boolean;
  /** The ids of those that answer it. */
  answering: ReadonlySet<string>;
}

export const notRouted: Routing = { isTaken: false, answering: new Set() };

const emptyWords = /^(about|after|again|could|every|please|shall|should|their|there|these|those|today|which|would)$/;

/** Enough of each word that "stations" finds "station". */
const stemsOf = (text: string): Set<string> =>
  new Set((text.toLowerCase().match(/\p{L}{5,}/gu) ?? []).filter((word) => !emptyWords.test(word)).map(stemOf));
const stemOf = (word: string) => word.slice(0, 5);

/** Those who look after what a text speaks of, the best first. */
function agentsFor(
  text: string,
  agents: readonly Pick<Agent, "id" | "description" | "suggested_prompts">[],
  most: number,
): string[] {
  const wanted = [...stemsOf(text)];
  const scored = agents.map(({ id, description, suggested_prompts }) => {
    const known = stemsOf(`${description} ${suggested_prompts}`);
    return { id, score: wanted.filter((stem) => known.has(stem)).length };
  });
  const best = Math.max(1, ...scored.map(({ score }) => score));
  return scored
    .filter(({ score }) => score * 2 > best)
    .sort((one, other) => other.score - one.score)
    .slice(0, most)
    .map(({ id }) => id);
}

/** Picks the agents for a message, in channels that want it. What is to be done becomes a task, where they want that, too. */
export function routeMessage(engine: Engine, channel: Channel, message: Message, agents: readonly Agent[]): Routing {
  const settings = channelSettings(engine.store, channel.id);
  if (!settings.auto_orchestrate || message.author_type !== "user") return notRouted;
  const ids = agentsFor(message.content, agents, settings.max_parallel_agents);
  if (!ids.length) return notRouted;
  const actor = { id: "orchestrator", type: "system", name: "Orchestrator" } as const;
  const text = excerpt(message.content);
  const isQuestion = /\?\s*$/.test(message.content);
  const names = agents.flatMap(({ id, name }) => (ids.includes(id) ? name : [])).join(", ");
  engine.store.write(() => {
    logActivity(engine, channel, { type: "orchestrator_plan", actor, summary: `${names}: ${text}`, message });
    if (!settings.task_auto_create || isQuestion) return;
    const task = {
      title: text,
      description: `${message.author_name}: ${message.content}`,
      priority: "medium",
    } as const;
    // Whoever is given a task begins with it.
    for (const assignedTo of ids) addChannelTask(engine, channel, { ...task, assignedTo }, actor);
  });
  return { isTaken: true, answering: new Set(settings.task_auto_create && !isQuestion ? [] : ids) };
}
