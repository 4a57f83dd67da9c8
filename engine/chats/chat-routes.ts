import type { FastifyReply } from "fastify";
import { z } from "zod";
import type { Said } from "../agents/agent-mind";
import { tooManyOpen, withinReach } from "../agents/turn-limits";
import { longestMessage } from "../channels/post-message";
import type { Api, PersonCall } from "../core/api";
import { openEventStream } from "../core/event-stream";
import { unitsIn } from "../core/limits/person-allowances";
import { claimKey } from "../core/once";
import { notFound, Refusal } from "../core/refusal";
import { crossOriginHeaders } from "../core/server";
import type { Engine } from "../engine";
import { uploads } from "../files/file-routes";
import type { Agent } from "../people/agents";
import type { Person } from "../people/people";
import { ChatReply } from "./chat-reply";
import type { ChatTurn } from "./chats";
import type { Conversation } from "./conversations";
import { judgeGoal } from "./goal";
import { ownProject, projectContext } from "./projects";
import { readQuestionReply, spokenReply } from "./question-replies";
import { seenBy, viewContext } from "./view-context";

const part = z.looseObject({ type: z.string(), text: z.string().optional() });
const threadMessage = z.object({ id: z.string().max(200), role: z.string(), parts: z.array(part).default([]) });
type ThreadMessage = z.infer<typeof threadMessage>;

const longestGoal = 10_000;
/** Those of lists hold whole cells. */
const longestPrompt = 1_000_000;

const turnBody = {
  messages: z.array(threadMessage).min(1),
  /** What the person no longer says: other versions of the questions, with what followed them. */
  aside: z.array(z.string().max(200)).nullish(),
  id: z.string().max(200).nullish(),
  trigger: z.string().nullish(),
  messageId: z.string().max(200).nullish(),
  conversationId: z.string().max(100).nullish(),
  projectId: z.string().nullish(),
  model: z.string().max(200).nullish(),
  planMode: z.boolean().nullish(),
  agenticMode: z.enum(["autonomous", "plan_execute"]).nullish().catch(null),
  goal: z.string().max(longestGoal).nullish(),
  mentions: z.array(z.string().max(200)).max(100).nullish(),
  attachments: z.array(z.object({ id: z.string() })).nullish(),
  view_context: viewContext.nullish(),
};

/** The names that pages make up for conversations. Any other could be that of something else, such as a channel. */
const isNewName = (id: string): boolean => /^(conv_|open-|lib-)[\w-]{1,64}$/.test(id);

/** How many files one message may bring: the agent reads all of them at once. */
const mostFiles = 50;

/** How many other agents one message may bring in. */
const mostNamed = 5;

/** How far back the messages of a turn tell to which conversation it belongs. */
const tellingMessages = 200;

const textOf = ({ parts }: ThreadMessage): string =>
  parts.flatMap(({ type, text }) => (type === "text" && text ? [text] : [])).join("\n\n");

const titleFrom = (text: string) => text.replace(/\s+/g, " ").trim().slice(0, 80) || null;

export function registerChat(api: Api, engine: Engine): void {
  const { agents, access, conversations, chats } = engine;

  /** Replies under way that their person may stop, by that person and the message that is answered. */
  const stoppable = new Map<string, { answer: ChatReply; isStopped: boolean }>();
  const stopKey = (person: Person, messageId: string) => `${person.id} ${messageId}`;
  const stop = (key: string): boolean => {
    const underWay = stoppable.get(key);
    if (!underWay) return false;
    underWay.isStopped = true;
    chats.stop(underWay.answer);
    return true;
  };

  const findAgent = (person: Person, slug: string): Agent => {
    const agent = access.admitted(person, agents.findUsable(slug));
    const unheard = engine.hosted.refusal(agent, person);
    if (unheard) throw new Refusal(unheard.code === "dedicated_owner_only" ? 403 : 503, unheard.text);
    return agent;
  };

  /** The conversation that a turn belongs to; an id that nobody has yet makes a new one. */
  const conversationFor = (
    person: Person,
    agent: Agent,
    {
      conversationId,
      id,
      projectId,
      messages,
    }: { [Name in "conversationId" | "id" | "projectId"]?: string | null } & {
      messages: ThreadMessage[];
    },
  ): Conversation => {
    const known = conversationId
      ? conversations.get(conversationId)
      : conversations.known(
          person.id,
          agent.id,
          id ?? null,
          messages.slice(-tellingMessages).map((message) => message.id),
        );
    if (known && (known.user_id !== person.id || known.agent_id !== agent.id)) throw notFound("conversation");
    if (known) return known;
    if (conversationId && !isNewName(conversationId)) throw notFound("conversation");
    if (projectId && ownProject(engine.store, person, projectId).agent_id !== agent.id) throw notFound("project");
    engine.figures.add(agent.id, { conversations: 1 });
    return conversations.create({
      ...(conversationId && { id: conversationId }),
      userId: person.id,
      agentId: agent.id,
      projectId,
      pageThread: id,
      title: titleFrom(textOf(messages[0] ?? { id: "", role: "user", parts: [] })),
    });
  };

  /** What a person gives with a message: only their own files. */
  const fileFor = (person: Person, id: string): { name: string; text: string } | undefined => {
    const upload = uploads(engine.store).get(id, person.id);
    if (!upload) return undefined;
    const { name, mimeType, content } = upload;
    const [, data] = /^data:[^,]*;base64,(.*)$/s.exec(content) ?? [];
    if (data === undefined) return { name, text: content };
    const bytes = Buffer.from(data, "base64");
    return { name, text: mimeType.startsWith("text/") ? bytes.toString() : `(${mimeType}, ${bytes.length} bytes)` };
  };
  /** After those of the project. Each is read in its turn, so that others wait for one at most. */
  async function* filesFor(person: Person, project: ReturnType<typeof projectContext> | null, sent: { id: string }[]) {
    await engine.line.next(person.id);
    yield* engine.effort.count(person.id, () => project?.files() ?? []);
    for (const id of new Set(sent.map(({ id }) => id))) {
      await engine.line.next(person.id);
      const file = engine.effort.count(person.id, () => fileFor(person, id));
      if (file) yield file;
    }
  }

  const takeTurn = async (call: PersonCall, agent: Agent): Promise<FastifyReply> => {
    const { person, reply } = call;
    const body = call.body(turnBody);
    const last = body.messages.at(-1);
    if (last?.role !== "user") throw new Refusal(400, "There is no message to answer.");
    const text = textOf(last);
    if (text.length > longestMessage) throw new Refusal(400, "This message is too long.");
    const units = unitsIn(text.length);
    if (engine.sending.waitOf(person.id, units))
      throw new Refusal(429, "That was too much at once. Send the rest later.");
    const asked = engine.turns.questions.inConversation(body.conversationId ?? "");
    if (!readQuestionReply(text, asked) && !chats.makeRoomFor(person.id)) throw new Refusal(429, tooManyOpen);
    if ((body.attachments?.length ?? 0) > mostFiles) throw new Refusal(400, `A message can bring ${mostFiles} files.`);
    const place = body.conversationId ?? body.id ?? null;
    const claim = claimKey(engine.keys, call, person.id, [agent.id, place, last.id]);
    if ("applied" in claim)
      return reply
        .header("Idempotent-Replayed", "true")
        .send({ deduplicated: true, originalStatus: claim.applied.status });
    engine.sending.take(person.id, units);
    const key = stopKey(person, last.id);
    // Whoever has the same answered anew no longer wants the first answer.
    stop(key);
    let isLatest = () => false;
    try {
      const conversation = conversationFor(person, agent, body);
      const attachments = body.attachments ?? [];
      const project = conversation.project_id ? projectContext(engine.store, conversation.project_id) : null;
      const seen = body.view_context ? seenBy(engine, person, body.view_context) : [];
      const sent = body.messages.map(({ id }) => id);
      conversations.goBy(conversation.id, sent, body.aside ?? []);
      conversations.keep(conversation.id, { id: last.id, role: "user", content: text });
      const history = withinReach([
        ...historyOf(body.messages.slice(0, -1), person, agent),
        // The page does not show these, so it does not send them.
        ...conversations
          .messages(conversation.id, 60, true)
          .filter(({ role }) => role === "tool")
          .map(({ content }) => ({ author: "Tool", text: content })),
      ]);
      const turn: ChatTurn = {
        agent: { ...agent, model: body.model || project?.model || agent.model },
        startedBy: person.id,
        conversation,
        messageId: last.id,
        occasion: { kind: "message", author: person.name, text: spokenReply(text) },
        history: () => history,
        files: () => filesFor(person, project, attachments),
        view: seen.join(", ") || undefined,
        briefing: () => ({ instructions: project?.instructions }),
        mode: body.agenticMode ?? undefined,
        goal: body.goal ?? undefined,
        // Only those whom the person could ask directly.
        named: (body.mentions ?? []).slice(0, mostNamed).flatMap((slug) => {
          const other = agents.findUsable(slug);
          return other && other.id !== agent.id && access.admits(person, other) ? other : [];
        }),
        inPlaceOf: body.trigger === "regenerate-message" ? (body.messageId ?? undefined) : undefined,
        isReadOnly: body.planMode === true,
      };
      const open = engine.turns.questions.inConversation(conversation.id);
      const answered = readQuestionReply(text, open);
      if (!answered) chats.takeBack(conversation, [last.id, ...(body.aside ?? [])]);

      const stream = openEventStream(reply, {
        headers: { "X-View-Context": body.view_context ? (seen.length ? "applied" : "skipped") : "none" },
        endMark: "[DONE]",
      });
      // The turn goes on without its reader, who finds the reply in the conversation.
      let isRead = true;
      stream.onClose(() => {
        isRead = false;
      });
      const answer = new ChatReply({
        part: (sent) => isRead && stream.send(sent),
        end: () => isRead && stream.end(),
      });
      const underWay = { answer, isStopped: false };
      stoppable.set(key, underWay);
      isLatest = () => stoppable.get(key) === underWay;
      // All that the agent may need of the thread is in its history, and it may wait for somebody for hours.
      body.messages.length = 0;
      await (answered ? chats.goOn(answered.question, answered.answer, turn, answer) : chats.answer(turn, answer));
      // A turn that was stopped may be asked for again; any other has been answered.
      if (!underWay.isStopped && !answer.neverBegan && !engine.closing.aborted) claim.claimed.keep(200, {});
      return reply;
    } finally {
      if (isLatest()) stoppable.delete(key);
      claim.claimed.release();
    }
  };

  /** Only a text in and a text out; nothing of it is kept. */
  const answerPlainly = async ({ person, body, reply }: PersonCall, agent: Agent): Promise<FastifyReply> => {
    const { message } = body({ message: z.string().min(1).max(longestPrompt) });
    reply.hijack();
    const { raw } = reply;
    raw.writeHead(200, { ...crossOriginHeaders, "Content-Type": "text/plain; charset=utf-8" });
    const answer = new ChatReply({
      part: (streamed) => {
        if ("delta" in streamed && "type" in streamed && streamed.type === "text-delta") raw.write(streamed.delta);
      },
      end: () => raw.end(),
    });
    raw.on("close", () => chats.stop(answer));
    const occasion = { kind: "message", author: person.name, text: message } as const;
    // Lists ask so for their cells: with words that any member wrote, and an answer that all of them read.
    const turn = { agent, startedBy: null, conversation: null, occasion, isReadOnly: true };
    await chats.answer(turn, answer);
    return reply;
  };

  api.user("POST /api/chat/:agent", async (call) => {
    try {
      const agent = findAgent(call.person, call.params.agent);
      const isPlain = call.body({ messages: z.unknown().optional() }).messages === undefined;
      return await (isPlain ? answerPlainly(call, agent) : takeTurn(call, agent));
    } catch (error) {
      // The page shows the text as it stands, but reads what is said of request keys.
      if (!(error instanceof Refusal) || /^[a-z_]+$/.test(error.message)) throw error;
      return call.reply.code(error.status).type("text/plain; charset=utf-8").send(error.message);
    }
  });

  api.user("POST /api/chat/:agent/stop", ({ person, body }) => {
    const { messageId } = body({ messageId: z.string().max(200) });
    return { stopped: stop(stopKey(person, messageId)) };
  });

  api.user("POST /api/goal/evaluate", ({ body }) => {
    const { goal, transcript } = body({ goal: z.string().min(1).max(longestGoal), transcript: z.string() });
    return judgeGoal(goal, transcript);
  });

  api.user("POST /api/feedback", ({ person, body }) => {
    const { messageId } = body({ messageId: z.string(), type: z.enum(["positive", "negative"]) });
    const conversation = conversations.holding(person.id, messageId);
    if (conversation) engine.figures.add(conversation.agent_id, { feedback: 1 });
    return {};
  });
}

const historyOf = (messages: ThreadMessage[], person: Person, agent: Agent): Said[] =>
  messages.slice(-60).map((message) => ({
    author: message.role === "user" ? person.name : agent.name,
    text: textOf(message),
  }));
