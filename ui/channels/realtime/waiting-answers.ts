import { bridge, readStoredJson, recordOf, writeStoredJson } from "@core";
import type { ChannelCommand } from "@shared/bridge";
import { z } from "zod";

const KEY = "qor:waiting-answers";
/** The engine doesn't say of a refusal which answer it was for: none is repeated for ever. */
const KEPT_MS = 24 * 3_600_000;

const waitingAnswer = z.object({
  slug: z.string(),
  at: z.number(),
  frame: z.looseObject({ type: z.string() }),
});
type WaitingAnswer = z.infer<typeof waitingAnswer>;

/** By the keys under which they go out. */
const readAnswers = (): [key: string, answer: WaitingAnswer][] =>
  Object.entries(recordOf(readStoredJson(KEY))).flatMap(([key, value]) => {
    const { data } = waitingAnswer.safeParse(value);
    return data && Date.now() - data.at < KEPT_MS ? [[key, data]] : [];
  });

const keepAnswers = (answers: ReturnType<typeof readAnswers>): void =>
  void writeStoredJson(KEY, Object.fromEntries(answers));

const send = (slug: string, frame: ChannelCommand): void =>
  void bridge()
    ?.sendWsEvent?.(slug, frame)
    .catch(() => undefined);

/**
 * Answers a question on which an agent stands still. The answer is kept until the engine has acknowledged it: without a
 * connection its user may have gone on to another channel, or have ended the program, before it can go out.
 */
export function sendAnswer(slug: string, clientRequestId: string, command: ChannelCommand): void {
  const frame = { ...command, clientRequestId };
  // Who answers once more has thought better of it.
  const others = readAnswers().filter(([, { frame }]) => frame["requestId"] !== command["requestId"]);
  keepAnswers([...others, [clientRequestId, { slug, at: Date.now(), frame }]]);
  send(slug, frame);
}

/** There is a connection again. The engine applies what it has already under the same key only once. */
export function sendWaitingAnswers(slug: string): void {
  for (const [, answer] of readAnswers()) if (answer.slug === slug) send(slug, answer.frame);
}

export function endWaitingAnswer(clientRequestId: string | undefined): void {
  const answers = readAnswers();
  const left = answers.filter(([key]) => key !== clientRequestId);
  if (left.length < answers.length) keepAnswers(left);
}
