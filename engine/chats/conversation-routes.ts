/*
 * Answers requests for the conversations with an agent: listing, searching, reading, exporting,
 * and changing or deleting a single one. A route that takes an id first loads the conversation
 * through one of two checks, one for its owner alone and one that also lets administrators in, and
 * only then reads or changes anything. Lists and searches have no such id, so they are narrowed by
 * the user id in their options instead. Conversations leave here in a reduced shape, without the
 * owner and the page's own thread id.
 */
import { Readable } from "node:stream";
import { setImmediate } from "node:timers/promises";
import { z } from "zod";
import { type Api, isAdmin } from "../core/api";
import { nameUpTo } from "../core/names";
import { limit, offset } from "../core/paging";
import { notFound } from "../core/refusal";
import { askerOf } from "../core/searches";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import type { Conversation, ListOptions } from "./conversations";

/**
 * The store holds unread as a number, and only 1 becomes true. Further fields pass through, so
 * listed conversations keep their message_count.
 */
const shown = ({ user_id: _, page_thread: _thread, unread, ...conversation }: Conversation) => ({
  ...conversation,
  unread: unread === 1,
});

export function registerConversations(api: Api, engine: Engine): void {
  const { conversations, agents } = engine;

  const own = (person: Person, id: string): Conversation => {
    const conversation = conversations.get(id);
    // A conversation that is absent or deleted comes as undefined and fails this comparison too,
    // so it is refused just like somebody else's.
    if (conversation?.user_id !== person.id) throw notFound("conversation");
    return conversation;
  };
  /** Administrators may look into those of others. */
  const readable = (person: Person | null, id: string): Conversation => {
    const conversation = conversations.get(id);
    if (!conversation || (conversation.user_id !== person?.id && !isAdmin(person))) throw notFound("conversation");
    return conversation;
  };

  // The limit stays undefined when the request names none. The choice between one's own and
  // everybody's below depends on that, and the store then falls back to 500.
  const page = { projectId: z.string().optional(), limit: limit(500, 500).optional(), offset: offset.optional() };

  /** The agent, and whose conversations with it this person means. */
  const meant = (person: Person | null, slug: string, wanted: ListOptions): [string, ListOptions] => {
    const agent = agents.find(slug);
    if (!agent) throw notFound("agent");
    // The console names a limit and means everybody's; the sidebars do not.
    const isOfAll = isAdmin(person) && wanted.limit !== undefined;
    // Null lifts the filter on the owner in the list's SQL. A caller without a person must
    // therefore not end up with null, or everybody's conversations would be listed.
    return [agent.id, { ...wanted, userId: isOfAll ? null : (person?.id ?? "") }];
  };

  api.anyCaller("GET /api/conversations/agent/:agent", ({ person, params, query }) => ({
    conversations: conversations.list(...meant(person, params.agent, query(page))).map(shown),
  }));

  api.anyCaller("GET /api/conversations/search/:agent", async ({ person, params, query, request }) => {
    // The store compares with lowered titles and contents, so the text has to be lowered too: "
    // Probe " is searched as "probe". Blank input becomes empty and gets the plain list.
    const { q, ...wanted } = query({ ...page, q: z.string().trim().toLowerCase().default("") });
    const [agentId, options] = meant(person, params.agent, wanted);
    const found = q
      ? await engine.searches.run(askerOf(request, person), (lookUp) =>
          conversations.search(lookUp, agentId, q, options),
        )
      : conversations.list(agentId, options);
    return { conversations: found.map(shown) };
  });

  api.anyCaller("GET /api/conversations/:id", ({ person, params }) => {
    const conversation = readable(person, params.id);
    return { conversation: { ...shown(conversation), message_count: conversations.count(conversation.id) } };
  });

  api.anyCaller("GET /api/conversations/:id/messages", ({ person, params, query }) => {
    // Any order but "desc" takes the first messages. Of five with a limit of 2, "desc" gives the
    // fourth and fifth, in that order. The versions go by the newest 200 messages, whatever was
    // asked here.
    const wanted = query({ limit: limit(200, 200), order: z.string().optional() });
    const { id } = readable(person, params.id);
    return {
      messages: conversations.messages(id, wanted.limit, wanted.order === "desc"),
      versions: conversations.versions(id),
    };
  });

  api.anyCaller("GET /api/conversations/:id/export", ({ person, params, query, reply }) => {
    // An unknown format falls back to JSON instead of being refused.
    const { format } = query({ format: z.enum(["json", "text"]).catch("json") });
    const conversation = readable(person, params.id);
    const speakers: Record<string, string> = {
      user: "User",
      assistant: agents.find(conversation.agent_id)?.name ?? "Agent",
    };
    const isJson = format === "json";
    // The JSON is put together by hand, so that a long conversation is never held as a whole.
    // Without messages the pieces still join to a valid document with an empty array.
    async function* written() {
      if (isJson) yield `{"conversation":${JSON.stringify(shown(conversation))},"messages":[`;
      let between = "";
      for (const message of conversations.all(conversation.id)) {
        const { role, content } = message;
        // The separator goes before a message and is empty for the first, so no comma is left at
        // the end. Roles without a speaker's name, such as tool, stand under their own.
        yield between + (isJson ? JSON.stringify(message) : `${speakers[role] ?? role}:\n${content}\n`);
        between = isJson ? "," : "\n";
        // Others have their turn, however much was said.
        await setImmediate();
      }
      if (isJson) yield "]}";
    }
    reply.header("Content-Disposition", `attachment; filename="conversation.${isJson ? "json" : "txt"}"`);
    return reply.type(isJson ? "application/json" : "text/plain; charset=utf-8").send(Readable.from(written()));
  });

  api.user("PUT /api/conversations/:id/read", ({ person, params, body }) => {
    conversations.change(own(person, params.id).id, "unread", body({ unread: z.boolean() }).unread ? 1 : 0);
    return {};
  });

  api.user("PUT /api/conversations/:id/title", ({ person, params, body }) => {
    const { title } = body({ title: nameUpTo(200) });
    // The store writes the field's name into the SQL text itself, so it has to stay a literal;
    // only the value may come from the request.
    conversations.change(own(person, params.id).id, "title", title);
    return {};
  });

  api.anyCaller("PUT /api/conversations/:id/status", ({ person, params, body }) => {
    // "deleted" is not accepted, as deleting has to clear the messages as well and has its own
    // route.
    const { status } = body({ status: z.enum(["active", "pinned", "archived"]) });
    // Others' conversations can be archived by administrators, and no more.
    const conversation = status === "archived" ? readable(person, params.id) : person && own(person, params.id);
    // Null arrives here when a caller without a person asks for "active" or "pinned".
    if (!conversation) throw notFound("conversation");
    conversations.change(conversation.id, "status", status);
    return {};
  });

  api.user("DELETE /api/conversations/:id", ({ person, params }) => {
    engine.chats.remove(own(person, params.id).id);
    return {};
  });
}
