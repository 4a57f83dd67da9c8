import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Answer, Question } from "./agent-mind";
import type { Place } from "./channel-stage";
import { Waiting } from "./waiting";

export interface OpenQuestion {
  id: string;
  channelId: string;
  parentId: string | null;
  agentId: string;
  agentSlug: string;
  agentName: string;
  startedBy: string | null;
  payload: Question;
  createdAt: string;
}

/** The questions that agents ask in channels. Anybody in the channel may answer, and the first answer counts. */
export class Questions {
  readonly waiting = new Waiting<Answer>();
  private readonly open: Records<OpenQuestion>;

  constructor(private readonly engine: Engine) {
    this.open = recordsOf(engine.store, "question");
  }

  inChannel(channelId: string): OpenQuestion[] {
    return this.open.list(channelId);
  }

  ask(place: Place, payload: Question): OpenQuestion {
    const question: OpenQuestion = {
      id: newId("ask"),
      channelId: place.channel.id,
      parentId: place.parentId,
      agentId: place.agent.id,
      agentSlug: place.agent.slug,
      agentName: place.agent.name,
      startedBy: place.startedBy,
      payload,
      createdAt: new Date().toISOString(),
    };
    this.engine.store.write(() => {
      this.open.put(place.channel.id, question);
      this.engine.hub.publish(place.channel.id, {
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

  close(question: OpenQuestion, answer: Answer, answeredBy: string): void {
    this.engine.store.write(() => {
      this.open.remove(question.id);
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

/** The three ways in which the pages say an answer; one with nothing in it is a skip. */
export function readAnswer(reply: { value?: string; skip?: boolean; answers?: Record<string, string | null> }): Answer {
  if (reply.answers && Object.values(reply.answers).some((value) => value !== null))
    return { kind: "answers", answers: reply.answers };
  return reply.value === undefined ? { kind: "skipped" } : { kind: "value", value: reply.value };
}
