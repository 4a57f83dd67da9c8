/*
 * Carries out the frames that a page sends over its socket in a channel. A frame's type is looked
 * up among the keyed commands first and then among the plain ones. Keyed commands run inside a
 * store write, and when the frame bears a clientRequestId their answer is kept under it, so that a
 * repeat gets the same answer and changes nothing. The commands parse what they use of the frame
 * and throw when something is not allowed; runCommand catches that and tells the sender.
 */
import { z } from "zod";
import { isEmoji } from "../../src/shared/is-emoji";
import { readAnswer } from "../agents/questions";
import { parse } from "../core/api";
import { newId } from "../core/ids";
import { notAllowed, notFound, Refusal } from "../core/refusal";
import { fingerprint, isRequestKey } from "../core/request-keys";
import { faultText } from "../core/server";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { isChannelAdmin, refuseClosed } from "./channel-access";
import { type Connection, type Frame, send } from "./channel-hub";
import type { Channel } from "./channels";
import { makeDigest } from "./digests";
import { deleteMessage, editMessage, react } from "./message-changes";
import { messageById } from "./messages";
import { postMessage } from "./post-message";
import { searchChannel } from "./search";

interface Command {
  engine: Engine;
  channel: Channel;
  person: Person;
  connection: Connection;
  frame: Frame;
}

/** A command that is applied once per key. It acknowledges before it changes anything, so the answer comes first. */
interface KeyedCommand {
  /** What a repeat under the same key must say again. */
  content(frame: Frame): unknown;
  /**
   * Has to call acknowledge, which also keeps the key: without that call a repeat would be carried
   * out a second time.
   */
  apply(command: Command, acknowledge: (result?: { messageId?: string }) => void): void;
  commandType?: string;
  /** For how many minutes a repeat may come; null is for ever. */
  minutes: number | null;
}

const text = z.string().min(1);

/** A change that its sender may repeat until it is acknowledged, perhaps days after it went into a dead connection. */
const change = (contentOf: KeyedCommand["content"], run: (command: Command) => void): KeyedCommand => ({
  minutes: null,
  content: contentOf,
  // The frame is parsed only in run, after the acknowledgement. If run refuses, runCommand answers
  // that the command was not applied.
  apply(command, acknowledge) {
    acknowledge();
    run(command);
  },
});

/**
 * Makes the pair react and unreact. Each states the wanted result instead of toggling it, so a
 * late frame cannot turn a reaction the wrong way round.
 */
const reaction = (given: boolean) =>
  change(
    ({ messageId, emoji }) => [messageId, emoji],
    ({ engine, channel, person, frame }) => {
      const { messageId, emoji } = parse({ messageId: text, emoji: z.string().refine(isEmoji) }, frame);
      react(engine, channel, person, messageId, emoji, given);
    },
  );

const keyedCommands: Record<string, KeyedCommand> = {
  message: {
    commandType: "channel.message",
    // The host's offline queue may repeat a message days later.
    minutes: null,
    // Absent and null parents are made equal, as are an absent and a false alsoSendToChannel, so
    // that a repeat which spells them differently still has the same fingerprint.
    content: ({ content, parentId, alsoSendToChannel }) => [content, parentId ?? null, alsoSendToChannel === true],
    apply({ engine, channel, person, frame }, acknowledge) {
      const { content, parentId, alsoSendToChannel } = parse(
        { content: z.string(), parentId: z.string().nullish(), alsoSendToChannel: z.boolean().nullish() },
        frame,
      );
      // Made before the message is posted, because the acknowledgement carries it. It is kept with
      // the key, so a repeat learns the id of the first message.
      const id = newId("cmsg");
      acknowledge({ messageId: id });
      const author = { id: person.id, type: "user", name: person.name } as const;
      postMessage(engine, { id, channel, author, content, parentId, broadcast: alsoSendToChannel === true });
    },
  },
  ask_user_response: {
    minutes: 60,
    content: ({ requestId, value, skip, answers }) => [requestId, value, skip, answers],
    apply({ engine, channel, person, frame }, acknowledge) {
      const { requestId, ...reply } = parse(
        {
          requestId: text,
          value: z.string().optional(),
          skip: z.boolean().optional(),
          answers: z.record(z.string(), z.string().nullable()).optional(),
        },
        frame,
      );
      acknowledge();
      engine.turns.answerQuestion(requestId, channel, readAnswer(reply), person.name);
    },
  },
  claude_permission_response: {
    minutes: 60,
    content: ({ requestId, behavior }) => [requestId, behavior],
    apply({ engine, channel, person, frame }, acknowledge) {
      const { requestId, behavior } = parse({ requestId: text, behavior: z.enum(["allow", "deny"]) }, frame);
      acknowledge();
      engine.turns.permissions.answer(requestId, channel.id, behavior, person);
    },
  },
  agent_stop: {
    minutes: 60,
    content: ({ agentSlug, parentId }) => [agentSlug, parentId ?? null],
    apply({ engine, channel, person, frame }, acknowledge) {
      const { agentSlug, parentId } = parse({ agentSlug: text, parentId: z.string().nullish() }, frame);
      acknowledge();
      engine.turns.stop(channel, agentSlug, parentId ?? null, person);
    },
  },
  block_submit: change(
    ({ blockId, values, messageId, agentSlug }) => [blockId, values, messageId ?? null, agentSlug ?? null],
    ({ engine, channel, person, frame }) => {
      const { blockId, values, messageId, agentSlug } = parse(
        {
          blockId: z.string().max(200),
          values: z.record(z.string().max(200), z.unknown()),
          messageId: z.string().nullish(),
          agentSlug: z.string().nullish(),
        },
        frame,
      );
      const message = messageId ? messageById(engine.store, messageId) : undefined;
      // An unknown message and one from another channel are refused alike, since neither has this
      // channel's id.
      if (messageId && message?.channel_id !== channel.id) throw notFound("form");
      // Without a named agent the form goes to the author of the message in which it stood.
      const agent = engine.agents.findUsable(agentSlug ?? message?.author_id ?? "");
      if (!agent) throw new Refusal(400, "No agent takes this form.");
      if (!engine.turns.answers(channel, agent, person.id)) throw notAllowed("Ask for access to this agent first.");
      refuseClosed(engine, channel);
      // The submission stays in the thread of its form: a form in a reply to message A goes under
      // A, one in a top-level message B goes under B, and without a message there is no thread.
      const parentId = message ? (message.parent_id ?? message.id) : null;
      engine.turns.submitForm(
        { channel, agent, parentId, startedBy: person.id },
        { kind: "form", author: person.name, blockId, values: cleanValues(values) },
      );
    },
  ),
  react: reaction(true),
  unreact: reaction(false),
  message_edit: change(
    ({ messageId, content }) => [messageId, content],
    ({ engine, channel, person, frame }) => {
      const { messageId, content } = parse({ messageId: text, content: z.string() }, frame);
      editMessage(engine, channel, person, messageId, content);
    },
  ),
  message_delete: change(
    ({ messageId }) => messageId,
    ({ engine, channel, person, frame }) => {
      const { messageId } = parse({ messageId: text }, frame);
      const message = messageById(engine.store, messageId);
      // A message that is already gone counts as deleted: the command ends without an error. One
      // from another channel is left untouched in the same way.
      if (message?.channel_id !== channel.id) return;
      if (message.author_id !== person.id && !isChannelAdmin(engine, person, channel))
        throw notAllowed("Only its author or a channel admin can delete a message.");
      refuseClosed(engine, channel);
      deleteMessage(engine, channel, messageId);
    },
  ),
};

const steer =
  (action: "pause" | "resume" | "cancel") =>
  ({ engine, channel, frame }: Command) =>
    engine.turns.sessions.steer(channel.id, parse({ sessionId: text }, frame).sessionId, action);

/**
 * These are neither acknowledged nor remembered: a repeated frame runs again, and a lost one is
 * not missed by any key.
 */
const plainCommands: Record<string, (command: Command) => void | Promise<void>> = {
  // Left out by user and not by connection, so the writer's other open pages are not told either.
  typing({ engine, channel, person }) {
    engine.hub.tell(
      channel.id,
      { type: "typing", userId: person.id, userName: person.name },
      ({ userId }) => userId !== person.id,
    );
  },
  session_pause: steer("pause"),
  session_resume: steer("resume"),
  session_cancel: steer("cancel"),
  // Unfit fields fall back instead of being refused: a limit of 500 becomes 30, not 100, and an
  // unknown authorType means no filter.
  async search({ engine, channel, person, connection, frame }) {
    // Answered whatever was asked: the page waits for an answer to exactly this query.
    const { query, limit, authorType } = parse(
      {
        query: z.string().catch(""),
        limit: z.number().int().min(1).max(100).catch(30),
        authorType: z.enum(["user", "agent"]).optional().catch(undefined),
      },
      frame,
    );
    // Lets the search ask whether the socket is still open, as nobody would read the answer after
    // that.
    const asker = { id: person.id, isGone: () => connection.socket.readyState !== connection.socket.OPEN };
    const found = await searchChannel(engine, asker, { channelId: channel.id, query, count: limit, authorType });
    // Returns the query as it came in the frame, not as parsed, so that the page can match it with
    // its own.
    send(connection, { type: "search_results", query: frame.query, ...found });
  },
  generate_digest({ engine, channel, frame }) {
    // Outside 1 to 168 the default is taken, not the nearest bound: 200 becomes 24.
    const { hours } = parse({ hours: z.number().min(1).max(168).catch(24) }, frame);
    makeDigest(engine, channel, hours);
  },
};

/** What a form may hand to an agent: at most 50 short texts, without control characters or table bars. */
function cleanValues(values: Record<string, unknown>): Record<string, string> {
  // A run of unwanted characters becomes one space, so "a||b" turns into "a b". The cut at 2000
  // comes last, after trimming.
  const clean = (value: unknown) =>
    String(value ?? "")
      .replace(/[\u0000-\u001f\u007f-\u009f|]+/g, " ")
      .trim()
      .slice(0, 2000);
  // The first 50 are taken before the filter, so objects, arrays and null, whose typeof is also
  // "object", use up places although they are dropped. Names are cleaned too; if two become equal,
  // the later value wins.
  return Object.fromEntries(
    Object.entries(values)
      .slice(0, 50)
      .filter(([, value]) => typeof value !== "object")
      .map(([name, value]) => [clean(name), clean(value)]),
  );
}

// Looked up by what a page sends, so not in plain objects, which know more names than were written into them.
const keyed = new Map(Object.entries(keyedCommands));
const plain = new Map(Object.entries(plainCommands));

/** Carries out one frame from a page. A refusal is told to its sender only. */
export async function runCommand(command: Command): Promise<void> {
  const { connection, frame } = command;
  try {
    // A type that neither map knows is passed over without an answer.
    const keyedCommand = keyed.get(frame.type);
    if (keyedCommand) applyOnce(command, keyedCommand);
    else await plain.get(frame.type)?.(command);
  } catch (error) {
    if (error instanceof Refusal) {
      // Answered, and without the key in the error: the host would keep a message queued and send it at every connect.
      if (isRequestKey(frame.clientRequestId)) acknowledge(command, frame.clientRequestId, { applied: false });
      send(connection, { type: "error", error: error.message, ...error.fields });
    } else {
      // Not acknowledged: the host keeps a message that met a fault, and sends it again.
      console.error(`The frame ${frame.type} failed:`, error);
      send(connection, { type: "error", error: faultText(error) });
    }
  }
}

function acknowledge(
  { engine, connection, frame }: Command,
  clientRequestId: string,
  { applied = true, deduplicated = false, result = {} }: { applied?: boolean; deduplicated?: boolean; result?: object },
): void {
  const commandType = keyed.get(frame.type)?.commandType ?? frame.type;
  // Handed to the store and not sent at once, because apply calls this in the middle of a write.
  engine.store.after(() =>
    send(connection, { type: "command_ack", clientRequestId, commandType, applied, deduplicated, result }),
  );
}

/**
 * Has four outcomes for a frame: applied without a key, refused for a malformed key, answered from
 * an earlier time, or applied and remembered.
 */
function applyOnce(command: Command, { content, apply, minutes }: KeyedCommand): void {
  const { engine, channel, person, connection, frame } = command;
  const key = frame.clientRequestId;
  const refuse = (code: string) => send(connection, { type: "error", error: code, code, clientRequestId: key });
  if (key === undefined) {
    // Without a key there is nothing to recognise a repeat by, so the command runs each time and
    // acknowledge does nothing.
    engine.store.write(() => apply(command, () => {}));
  } else if (!isRequestKey(key)) {
    refuse("invalid_client_request_id");
  } else {
    // Channel and type belong to the fingerprint, so one key used for a react and then for an
    // unreact of the same emoji is a conflict, not a repeat.
    const mark = fingerprint([channel.id, frame.type, content(frame)]);
    const known = engine.keys.find(person.id, "socket", key);
    // A repeat gets the kept answer and does not reach apply. Keys are looked up per person, so
    // two people may use the same one.
    if (known?.fingerprint === mark) acknowledge(command, key, { deduplicated: true, result: known.answer });
    else if (known) refuse("idempotency_conflict");
    else
      engine.store.write(() =>
        apply(command, (result = {}) => {
          const applied = { fingerprint: mark, status: 200, answer: result, made: result.messageId };
          // Kept inside the same write as the change itself, with the answer that a repeat will be
          // given.
          engine.keys.keep(person.id, "socket", key, applied, minutes);
          acknowledge(command, key, { result });
        }),
      );
  }
}
