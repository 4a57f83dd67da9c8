import { z } from "zod";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { limit } from "../core/paging";
import { recordsOf } from "../core/records";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

interface Home {
  /** The person and the agent. */
  id: string;
  conversation_id: string;
}

interface HomeEvent {
  id: string;
  created_at: string;
  kind: "episode_boundary" | "scheduler_run" | "duty_report";
  /** Of a boundary. */
  episode_id?: string;
  [field: string]: unknown;
}

export const homeConversations = (store: Store) => recordsOf<Home>(store, "home_conversation");
export const homeEvents = (store: Store) => recordsOf<HomeEvent>(store, "home_event");

/** Nobody can look at more, and a task may run every quarter of an hour for years. */
const mostEvents = 200;

export function tellAtHome(store: Store, home: string, event: HomeEvent): void {
  const events = homeEvents(store);
  store.write(() => {
    events.put(home, event);
    events.keepNewest(home, mostEvents);
  });
}

/** It is there for good; when its person deleted it, a new one takes its place. */
function homeOf({ store, conversations }: Engine, userId: string, agentId: string): string | null {
  const home = homeConversations(store).get(`${userId}.${agentId}`);
  return home && conversations.get(home.conversation_id) ? home.conversation_id : null;
}

export const ensureHome = (engine: Engine, userId: string, agentId: string): string =>
  homeOf(engine, userId, agentId) ??
  engine.store.write(() => {
    const { id } = engine.conversations.create({ userId, agentId, title: "Bot Chat" });
    homeConversations(engine.store).put(userId, { id: `${userId}.${agentId}`, conversation_id: id });
    return id;
  });

/** The one conversation with each agent in which the agent also tells what it does by itself. */
export function registerHomeConversations(api: Api, engine: Engine): void {
  const { store, agents, access } = engine;
  const events = homeEvents(store);

  const agentFor = (person: Person, id: string) => access.admitted(person, agents.find(id));

  api.user("POST /api/user/agents/:agent/home-conversation", ({ person, params }) => {
    const agent = agentFor(person, params.agent);
    return { home: { conversation_id: ensureHome(engine, person.id, agent.id), agent_slug: agent.slug } };
  });

  api.user("GET /api/user/agents/:agent/home-conversation/events", ({ person, params, query }) => {
    const conversation_id = homeOf(engine, person.id, agentFor(person, params.agent).id);
    const most = query({ limit: limit(50, mostEvents) }).limit;
    const newest = conversation_id ? events.newest(conversation_id, most) : [];
    return {
      conversation_id,
      events: newest.map((event) => ({ ...event, conversation_id })),
    };
  });

  api.user("POST /api/user/agents/:agent/home-conversation/episodes", ({ person, params, body }) => {
    const { request_id } = body({ request_id: z.string().regex(/^[\w.-]{1,70}$/) });
    const home = ensureHome(engine, person.id, agentFor(person, params.agent).id);
    const episode_id = `epi_${request_id}`;
    // The page asks a second time when it got no answer.
    if (!events.newest(home, mostEvents).some((event) => event.episode_id === episode_id)) {
      const created_at = new Date().toISOString();
      tellAtHome(store, home, { id: newId("hev"), created_at, kind: "episode_boundary", episode_id });
    }
    return {};
  });
}
