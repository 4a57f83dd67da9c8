import type { LongAnswerHead, LongAnswerRequest } from "../../shared/bridge";
import type { ShellPage } from "../../shell";
import { endsAtSignOut } from "../boot/lifetimes";
import { type Clock, systemClock } from "../clock";
import { netFetch } from "../egress/egress";
import { EgressGuardViolation } from "../egress/egress-guard";

/** The engine breaks its silence every few seconds, so a stream that says nothing for so long is on a dead line. */
export const SILENT_MS = 45_000;

interface LongAnswer {
  reader: ReadableStreamDefaultReader<string> | null;
  isStream: boolean;
  leave(): void;
}

/**
 * The engine's answers to a page that may take an hour, such as an agent's that waits for leave. The browser has six
 * connections to an engine, for all windows together: whoever held one for each agent at work would soon get no other answer.
 * So the host holds them, and the page takes what has come, piece by piece.
 */
export function createLongAnswers(clock: Clock = systemClock) {
  const answers = new Map<string, LongAnswer>();

  return {
    /** Gives the answer's head, or null when the host may not send this. */
    async openAnswer(
      page: Pick<ShellPage, "onLeft">,
      id: string,
      { url, ...request }: Omit<LongAnswerRequest, "path"> & { url: string },
    ): Promise<LongAnswerHead | null> {
      const abort = new AbortController();
      const leave = () => {
        stopWatching();
        answers.delete(id);
        abort.abort();
      };
      const stopWatching = page.onLeft(leave);
      const answer: LongAnswer = { reader: null, isStream: false, leave };
      answers.set(id, answer);
      try {
        const response = await netFetch(url, { ...request, redirect: "manual", signal: abort.signal });
        const { status, headers, body } = response;
        answer.reader = body?.pipeThrough(new TextDecoderStream()).getReader() ?? null;
        answer.isStream = headers.get("content-type")?.startsWith("text/event-stream") === true;
        return { status, headers: [...headers].filter(([name]) => name !== "set-cookie") };
      } catch (error) {
        leave();
        if (error instanceof EgressGuardViolation) return null;
        throw error;
      }
    },

    /** Gives the next piece as soon as it is there, and null at the end. */
    async readAnswer(id: string): Promise<string | null> {
      const answer = answers.get(id);
      if (!answer) throw new Error("Nobody reads this answer any more");
      const silence = answer.isStream ? clock.setTimer(answer.leave, SILENT_MS) : null;
      try {
        const piece = await answer.reader?.read();
        if (piece && !piece.done) return piece.value;
      } catch (error) {
        answer.leave();
        throw error;
      } finally {
        clock.clearTimer(silence);
      }
      answer.leave();
      return null;
    },

    leaveAnswer: (id: string): void => answers.get(id)?.leave(),

    leaveAllAnswers(): void {
      for (const { leave } of [...answers.values()]) leave();
    },
  };
}

export const { openAnswer, readAnswer, leaveAnswer, leaveAllAnswers } = createLongAnswers();
endsAtSignOut("streams", "long answers", leaveAllAnswers);
