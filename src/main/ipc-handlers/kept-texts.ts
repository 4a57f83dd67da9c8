import { setImmediate } from "node:timers/promises";
import { isDraftPicture } from "../../shared/draft-names";
import type { HandlerRegistry } from "../../shell";
import { findSecretLeak } from "../egress/egress-guard";
import { getDraftPicture, getKeptTexts, keepText } from "../store/local-store";
import { pushToWindows } from "../windows/push-to-windows";
import { answerPages } from "./answer-pages";

/** In letters. A smaller one is written at once: its message may come in the same moment, and ends what is kept by then. */
const LARGE_PICTURE = 200_000;

export function registerKeptTextsIpc(registry: HandlerRegistry): void {
  const on = answerPages(registry);
  // One draft that quotes a credential must not cost the user all the others.
  on("getKeptTexts", () => getKeptTexts().filter(({ value }) => !findSecretLeak(value)));
  on("getDraftPicture", (_event, name) => getDraftPicture(name));
  on("keepText", async (_event, userId, name, value) => {
    // To take in a large one lasts as long as to write it: others are answered in between.
    if (isDraftPicture(name) && value && value.length > LARGE_PICTURE) await setImmediate();
    const answer = keepText(userId, name, value);
    if (answer.ok && !isDraftPicture(name)) pushToWindows("qor:kept-text", { name, value });
    return answer;
  });
}
