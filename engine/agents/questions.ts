import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Answer, Question } from "./agent-mind";
import type { Caller } from "./tools";
import { Waiting } from "./waiting";

export interface OpenQuestion {
  id: string;
  channelId: string | null;
  conversationId: string | null;
  /** The run that stands still until the answer comes. */
  traceId: string;
  parentId: string | null;
  agentId: string;
  agentSlug: string;
  agentName: string;
  startedBy: string | null;
  payload: Question;
  createdAt: string;
  /** Given before the conversation went on with it. */
  answer?: Answer;
}

const placeOf = ({ channelId, conversationId }: OpenQuestion) => channelId ?? conversationId ?? "";

/**
 * The questions that agents ask. In a channel anybody may answer, in a conversation its person; the first answer counts.
 */
export class Questions {
  readonly waiting = new Waiting<Answer>();
  private readonly open: Records<OpenQuestion>;

  constructor(private readonly engine: Engine) {
    this.open = recordsOf(engine.store, "question");
  }

  get(id: string): OpenQuestion | undefined {
    return this.open.get(id);
  }

  list(): OpenQuestion[] {
    return this.open.list();
  }

  /** Those of one agent that somebody's own wishes led to. */
  toPerson(personId: string, agentId: string): OpenQuestion[] {
    const isTheirs = "data ->> 'startedBy' = ? AND data ->> 'agentId' = ?";
    return this.open.find("questions_to_person", isTheirs, personId, agentId);
  }

  ofRun(id: string): OpenQuestion[] {
    return this.open.find("questions_of_run", "data ->> 'traceId' = ?", id);
  }

  inChannel(id: string): OpenQuestion[] {
    return this.open.list(id).filter(({ channelId }) => channelId === id);
  }

  /** All that were asked in a conversation and not taken up yet, answered elsewhere or not. */
  inConversation(conversationId: string): OpenQuestion[] {
    return this.open.list(conversationId).filter((question) => question.conversationId === conversationId);
  }

  ask({ agent, ...caller }: Caller, payload: Question): OpenQuestion {
    const question: OpenQuestion = {
      id: newId("ask"),
      ...caller,
      agentId: agent.id,
      agentSlug: agent.slug,
      agentName: agent.name,
      payload,
      createdAt: new Date().toISOString(),
    };
    this.engine.store.write(() => {
      this.open.put(placeOf(question), question);
      if (question.channelId)
        this.engine.hub.publish(question.channelId, {
          type: "ask_user",
          requestId: question.id,
          agentSlug: question.agentSlug,
          payload,
        });
    });
    return question;
  }

  /** Takes an answer; null when the question was answered before. */
  answer(id: string, channelId: string, answer: Answer, answeredBy: string): OpenQuestion | null {
    const question = this.open.get(id);
    if (!question) return null;
    if (question.channelId !== channelId) throw notFound("question");
    refuseUnoffered(question.payload, answer);
    this.close(question, answer, answeredBy);
    return question;
  }

  /** Keeps the answer to a question of a conversation until its person goes on there. */
  keepAnswer(question: OpenQuestion, answer: Answer): void {
    refuseUnoffered(question.payload, answer);
    this.open.put(placeOf(question), { ...question, answer });
  }

  close(question: OpenQuestion, answer: Answer, answeredBy: string): void {
    this.engine.store.write(() => {
      this.open.remove(question.id);
      if (!question.channelId) return;
      this.engine.hub.publish(question.channelId, {
        type: "ask_user_resolved",
        requestId: question.id,
        resolvedBy: answeredBy,
        skipped: answer.kind === "skipped",
        ...(answer.kind === "value" && { value: answer.value }),
        ...(answer.kind === "answers" && { answers: answer.answers }),
      });
    });
  }
}

function refuseUnoffered({ type, options = [], allow_custom }: Question, answer: Answer): void {
  if (answer.kind !== "value" || type === "text_input" || allow_custom) return;
  const offered = type === "confirm" ? ["confirmed", "declined"] : options.map(({ value }) => value);
  if (!offered.includes(answer.value)) throw new Refusal(400, "That was not among the answers.");
}

const longestAnswer = 4000;

/** The three ways in which the pages say an answer; one with nothing in it is a skip. */
export function readAnswer(reply: { value?: string; skip?: boolean; answers?: Record<string, string | null> }): Answer {
  if ([reply.value, ...Object.values(reply.answers ?? {})].some((text) => (text ?? "").length > longestAnswer))
    throw new Refusal(400, "This answer is too long.");
  if (reply.answers && Object.values(reply.answers).some((value) => value !== null))
    return { kind: "answers", answers: reply.answers };
  return reply.value === undefined ? { kind: "skipped" } : { kind: "value", value: reply.value };
}
