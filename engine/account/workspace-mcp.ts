/*
 * Offers channels and messages to outside tools over MCP, in the name of the person whose key is
 * sent. A request is first traced from key to active owner, then given the tools that the key's
 * scopes allow, and each call runs under the effort limit of that person's tools. The tools read
 * and write through the channel access functions with the owner as the person, so a key reaches no
 * further than its owner. Refusals become tool failures that the calling model can read.
 */
import { z } from "zod";
import { joinedChannel, readableChannel } from "../channels/channel-access";
import { listChannels } from "../channels/channel-list";
import { latestMessages, type Message } from "../channels/messages";
import { postMessage } from "../channels/post-message";
import { searchChannel } from "../channels/search";
import { type Api, type Asked, bearerOf, parse } from "../core/api";
import { unitsIn } from "../core/limits/person-allowances";
import { serveTools, ToolFailure } from "../core/mcp-server";
import { hashOfKey } from "../core/passwords";
import { Refusal, signedOut } from "../core/refusal";
import type { Asker } from "../core/searches";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { personalKeys } from "./personal-keys";

/**
 * The input shape is what callers are shown; run gets its arguments as unknown and parses them
 * itself. A tool that changes something must set writes, or keys without the write scope are
 * offered it too.
 */
interface WorkspaceTool {
  description: string;
  input: z.ZodRawShape;
  writes?: boolean;
  run(engine: Engine, person: Person, args: unknown, asker: Asker): unknown;
}

const channel = z.string().describe("The channel's slug, as list_channels gives it");
/**
 * Because of the default, limit is optional in the input schema shown to callers; leaving it out
 * gives 30, while 0 or 101 is refused.
 */
const count = z.number().int().min(1).max(100).default(30);

/** In letters, of all messages together: a language model takes in no more. */
const longestRead = 1_000_000;

/** Those of the newest that are not too long together, and the last in any case. */
function newestFitting(messages: readonly Message[]): readonly Message[] {
  let read = 0;
  // Adds up from the newest backwards and stops at the first message that goes over. With lengths
  // 400,000, 500,000 and 600,000, oldest first, the sum reaches 1,100,000 at index 1, so only the
  // last is kept. If all fit, the index is -1 and the slice starts at 0.
  const tooMuch = messages.findLastIndex(({ content }) => {
    read += content.length;
    return read > longestRead;
  });
  // The minimum keeps the newest message even when it alone is too long: of three, tooMuch is then
  // 2, and the slice starts at 2 instead of 3. An empty list stays empty.
  return messages.slice(Math.min(tooMuch + 1, messages.length - 1));
}

const workspaceTools: Record<string, WorkspaceTool> = {
  list_channels: {
    description: "The channels and direct messages that you belong to",
    input: {},
    // Only channels where the person has a membership row, and only four fields of each; the slug
    // is what the other tools take as channel.
    run: ({ store }, person) =>
      listChannels(store, person.id, "c.status = 'active' AND m.member_id IS NOT NULL").map(
        ({ slug, name, type, description }) => ({ slug, name, type, description }),
      ),
  },
  read_messages: {
    description: "The newest messages of a channel, oldest first; fewer where they are very long",
    input: { channel, limit: count },
    run(engine, person, args) {
      const wanted = parse({ channel, limit: count }, args);
      const latest = latestMessages(engine.store, readableChannel(engine, person, wanted.channel).id, wanted.limit);
      return newestFitting(latest).map(({ id, author_name, content, created_at }) => ({
        ...{ id, author: author_name, content, created_at },
      }));
    },
  },
  search_messages: {
    description: "Messages of a channel that hold all of the words, newest first",
    input: { channel, query: z.string(), limit: count },
    async run(engine, person, args, asker) {
      const wanted = parse({ channel, query: z.string(), limit: count }, args);
      const { id: channelId } = readableChannel(engine, person, wanted.channel);
      const found = await searchChannel(engine, asker, { channelId, query: wanted.query, count: wanted.limit });
      // Rights may have changed since the search began.
      readableChannel(engine, person, wanted.channel);
      return found;
    },
  },
  post_message: {
    description: "Writes a message in your name",
    input: { channel, text: z.string(), thread: z.string().optional().describe("Id of the message to reply to") },
    writes: true,
    run(engine, person, args) {
      const wanted = parse({ channel, text: z.string(), thread: z.string().optional() }, args);
      const units = unitsIn(wanted.text.length);
      // Apart from what the client changes, so that a tool that never stops does not lock its owner out of it.
      const worker = `tools of ${person.id}`;
      // Both allowances are asked before either is taken, so a refusal here uses up neither.
      // Nothing is awaited between asking and taking, so no other call can slip in. The sending
      // allowance is counted under the person's own id, the changes under the worker's.
      if (engine.sending.waitOf(person.id, units) || engine.changes.waitOf(worker))
        throw new Refusal(429, "That was too much at once. Send the rest later.");
      engine.sending.take(person.id, units);
      engine.changes.take(worker);
      const { id } = postMessage(engine, {
        channel: joinedChannel(engine, person, wanted.channel),
        author: { id: person.id, type: "user", name: person.name },
        content: wanted.text,
        parentId: wanted.thread,
      });
      return { id };
    },
  },
};

/** The MCP server through which an outside coding tool reads the workspace, with a personal key. */
export function registerWorkspaceMcp(api: Api, engine: Engine): void {
  const keys = personalKeys(engine.store);

  // Keys are looked up by their hash. An unknown key, an inactive one and one whose owner is no
  // longer active all give the same signed-out answer.
  const holderOf = ({ request }: Asked) => {
    const key = keys.get(hashOfKey(bearerOf(request)));
    const person = key?.status === "active" ? engine.people.byId(key.owner) : undefined;
    if (!key || person?.status !== "active") throw signedOut();
    return { id: person.id, key, person };
  };

  api.program("POST /workspace/mcp", holderOf, ({ request: http, reply }, { key, person }) => {
    keys.put(key.owner, { ...key, last_used_at: new Date().toISOString() });

    const mayWrite = key.scopes.includes("workspace:write");
    // Apart from what the client asks for, so that a tool that never stops does not lock its owner out of it.
    const worker = `tools of ${person.id}`;
    // Tools that write are left out altogether for a key without the scope, so it neither sees
    // them nor can call them.
    const offered = Object.entries(workspaceTools).filter(([, tool]) => mayWrite || !tool.writes);
    return serveTools(
      http,
      reply,
      "tamberlyn-workspace",
      offered.map(([name, { description, input, run }]) => ({
        name,
        description,
        inputSchema: z.toJSONSchema(z.object(input), { io: "input" }),
        async call(args) {
          try {
            engine.effort.refuseBusy(worker);
            const asker = { id: worker, isGone: () => http.raw.socket.destroyed };
            // The await matters: without it a rejected promise would leave the try block, and the
            // catch below would not turn its Refusal into a ToolFailure.
            return await engine.effort.count(worker, () => run(engine, person, args, asker));
          } catch (error) {
            throw error instanceof Refusal ? new ToolFailure(error.message) : error;
          }
        },
      })),
    );
  });

  // No stream of the server's own is offered.
  api.open("GET /workspace/mcp", ({ reply }) => reply.code(405).header("Allow", "POST").send({ error: "Use POST." }));
}
