/*
 * Stores what one agent did unprompted: a pending proposal to change its own instructions, and two
 * scheduled runs reported in its home conversation with one person. The proposal is stored first
 * and does not depend on that conversation. The events do: they are filed under the id of the
 * conversation that is created just before them.
 */
import { instructionProposals } from "../agents/instruction-proposals";
import { homeConversations, homeEvents } from "../chats/home-conversation";
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import { idOf, momentOf } from "./moments";

/** What agents did and suggested without being asked. */
export function fillInitiative({ agents, conversations, people, store }: Engine, now: number): void {
  const dispatch = agents.find("dispatch");
  const userId = idOf("jonas");
  if (!dispatch || !people.byId(userId)) return;

  instructionProposals(store).put(dispatch.id, {
    ...{ id: newId("iprop"), agent_id: dispatch.id, status: "pending", created_at: momentOf("2h", now) },
    rationale: "Two growers were woken for a frost that had been called off.",
    replaces: dispatch.system_prompt,
    proposed_system_prompt: `${dispatch.system_prompt}\n\nBefore you text anybody at night, read the forecast once more.`,
  });

  const homeId = `${userId}.${dispatch.id}`;
  // The id joins person and agent, so a home that is already there ends the function and gets no
  // sample events.
  if (homeConversations(store).get(homeId)) return;
  const home = conversations.create({ userId, agentId: dispatch.id, title: "Bot Chat" }).id;
  homeConversations(store).put(userId, { id: homeId, conversation_id: home });
  const run = { kind: "scheduler_run", task_id: "evening-round", trigger: "schedule" } as const;
  homeEvents(store).put(home, {
    ...{ id: newId("hev"), ...run, status: "succeeded", created_at: momentOf("1d 18:00", now) },
    summary: "No frost expected. Nobody was texted.",
  });
  homeEvents(store).put(home, {
    ...{ id: newId("hev"), ...run, status: "failed", created_at: momentOf("5h", now) },
    trace_id: "trc_sample_stopped",
    error: "Stopped by Tomasz Wrona",
  });
}
