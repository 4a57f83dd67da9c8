import { recordsOf } from "../core/records";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";

/** Where a coding agent works. The record's id is the agent's. */
export interface Checkout {
  id: string;
  runtime: string;
  repo: string;
  host: string;
}

export const checkoutsOf = ({ store }: Engine) => recordsOf<Checkout>(store, "board_checkout");

/** How many tasks a member can do at a time. */
const atOnce = 5;

/**
 * Whom tasks can be given to: every person, and every agent that is switched on. Whoever has tasks but no working account
 * any more is told as well, not to be given others: a screen would take an assignee that it doesn't find for an agent.
 */
export function* membersOf(engine: Engine) {
  const { people, agents, boards } = engine;
  const open = yield* boards.list();
  const tasks = open.tasks.filter(({ status }) => status === "in_progress");
  const checkouts = new Map(
    checkoutsOf(engine)
      .list()
      .map((checkout) => [checkout.id, checkout]),
  );
  const present = engine.hub.present();
  const member = ({ id, name }: Pick<Agent, "id" | "name">) => ({
    id,
    name,
    status: "online",
    assignable: true,
    currentTasks: tasks.filter(({ assignedAgentId }) => assignedAgentId === id).map((task) => task.id),
    maxConcurrentTasks: atOnce,
  });
  return [
    ...people
      .all()
      .filter(({ id, status }) => status === "active" || boards.hasTasks(id))
      .map((person) => ({
        ...member(person),
        // Who isn't there can be given a task all the same, which "offline" would deny.
        status: present.has(person.id) ? "online" : undefined,
        ...(person.status !== "active" && { status: "offline", assignable: false, nonAssignableReason: "disabled" }),
        agentType: "human",
        dispatchable: false,
        metadata: {},
      })),
    ...agents.usable().map((agent) => {
      const { runtime = "qor", repo } = checkouts.get(agent.id) ?? {};
      const metadata = { qorAgentId: agent.id, ...(repo && { repo }) };
      return { ...member(agent), agentType: "agent", runtime, dispatchable: true, externalSource: "qor", metadata };
    }),
  ];
}
