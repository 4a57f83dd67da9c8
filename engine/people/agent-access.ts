import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { notAllowed, notFound, Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Agent } from "./agents";
import type { Person } from "./people";

interface Admission {
  /** The agent and the person. */
  id: string;
  user_id: string;
  agent_id: string;
}

export interface AccessRequest {
  id: string;
  agent_id: string;
  user_id: string;
  note: string | null;
  status: "pending" | "approved" | "denied";
  created_at: string;
}

/** Who may use a restricted agent: whom it admits, and every administrator. */
export class AgentAccess {
  private readonly admissions: Records<Admission>;
  readonly requests: Records<AccessRequest>;

  constructor(private readonly store: Store) {
    this.admissions = recordsOf(store, "agent_admission");
    this.requests = recordsOf(store, "agent_access_request");
  }

  admits(person: Person, agent: Agent): boolean {
    return (
      !agent.restricted || person.role === "admin" || this.admissions.get(`${agent.id}.${person.id}`) !== undefined
    );
  }

  /** For what a person asks of an agent. Refuses where it is not there, or does not admit them. */
  admitted(person: Person, agent: Agent | undefined): Agent {
    if (!agent) throw notFound("agent");
    if (!this.admits(person, agent)) throw notAllowed("Ask for access to this agent first.");
    return agent;
  }

  /** The agents that a person was admitted to. */
  agentsOf(userId: string): string[] {
    return this.admissions.list(userId).map(({ agent_id }) => agent_id);
  }

  /** The people whom an agent admits by name. */
  usersOf(agentId: string): string[] {
    return this.admissions.list().flatMap(({ agent_id, user_id }) => (agent_id === agentId ? [user_id] : []));
  }

  /** Admits exactly these people to an agent. */
  setUsersOf(agentId: string, userIds: readonly string[]): void {
    this.store.write(() => {
      const wanted = new Set(userIds);
      for (const id of this.usersOf(agentId)) if (!wanted.delete(id)) this.admissions.remove(`${agentId}.${id}`);
      for (const id of wanted) this.admit(id, agentId);
    });
  }

  admit(userId: string, agentId: string): void {
    this.admissions.put(userId, { id: `${agentId}.${userId}`, user_id: userId, agent_id: agentId });
  }

  /** Admits a person to exactly these agents. */
  setAgentsOf(userId: string, agentIds: readonly string[]): void {
    this.store.write(() => {
      const wanted = new Set(agentIds);
      for (const id of this.agentsOf(userId)) if (!wanted.delete(id)) this.admissions.remove(`${id}.${userId}`);
      for (const id of wanted) this.admit(userId, id);
    });
  }

  /** A repeat changes nothing. */
  request(userId: string, agentId: string): void {
    const isOpen = this.requests
      .list(agentId)
      .some(({ user_id, status }) => user_id === userId && status === "pending");
    if (isOpen) return;
    const created_at = new Date().toISOString();
    const id = newId("areq");
    this.requests.put(agentId, { id, agent_id: agentId, user_id: userId, note: null, status: "pending", created_at });
  }

  decide(id: string, status: "approved" | "denied"): void {
    const request = this.requests.get(id);
    if (request?.status !== "pending") throw new Refusal(409, "This request was decided already.");
    this.store.write(() => {
      this.requests.put(request.agent_id, { ...request, status });
      if (status === "approved") this.admit(request.user_id, request.agent_id);
    });
  }
}
