import { isMissionId } from "../session";
import { isConversationId } from "../stores";
import type { PlaceOf } from "./place";

const SLUG = /^[a-z0-9][a-z0-9-]*$/i;
const ID = /^[A-Za-z0-9_-]{1,64}$/;

/** The place that a link leads to which somebody has copied here (`placeLink`), where it has a screen of its own. */
export function readPlaceLink(link: string): PlaceOf<"channel" | "conversation" | "mission"> | null {
  const [kind, name = "", ...rest] = link.replace(/^qor:\/\//i, "").split("/");
  const idAfter = (word: string) => {
    const id = rest[rest.indexOf(word) + 1] ?? "";
    return rest.includes(word) && ID.test(id) ? id : null;
  };
  const messageId = idAfter("message");
  if (kind === "mission") return isMissionId(name) ? { kind, id: name } : null;
  if (!SLUG.test(name)) return null;
  if (kind === "channel") return { kind, slug: name, threadRootId: idAfter("thread"), messageId };
  const conversationId = idAfter("conversation");
  if (kind !== "agent" || !isConversationId(conversationId)) return null;
  return { kind: "conversation", slug: name, conversationId, messageId: messageId ?? undefined };
}
