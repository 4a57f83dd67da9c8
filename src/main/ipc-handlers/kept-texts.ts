import type { HandlerRegistry } from "../../shell";
import { findSecretLeak } from "../egress/egress-guard";
import { getKeptTexts, keepText } from "../store/local-store";
import { pushToWindows } from "../windows/push-to-windows";
import { answerPages } from "./answer-pages";

export function registerKeptTextsIpc(registry: HandlerRegistry): void {
  const answer = answerPages(registry);
  // One draft that quotes a credential must not cost the user all the others.
  answer("getKeptTexts", () => getKeptTexts().filter(({ value }) => !findSecretLeak(value)));
  answer("keepText", (_event, userId, name, value) => {
    if (!keepText(userId, name, value)) return { ok: false, error: "This user is not signed in" };
    pushToWindows("qor:kept-text", { name, value });
    return { ok: true };
  });
}
