import { openPlace, requestJson } from "@core";
import { z } from "zod";
import { inOurWords } from "./in-our-words";

const dmAnswer = z.object({ dm: z.looseObject({ slug: z.string() }) });

/** Opens the conversation with a person, a new one where there is none. */
export async function openDirectMessage(userId: string, refusal: string, withReason = false): Promise<void> {
  const request = { method: "POST", json: { userId }, parse: dmAnswer.parse };
  const { dm } = await requestJson("/api/dms", request).catch((failure: unknown) => {
    throw inOurWords(failure, () => refusal, withReason);
  });
  openPlace({ kind: "direct-message", dm });
}
