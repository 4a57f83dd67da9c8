import { showToast } from "@core";
import { tooLongWords } from "@shared/message-length";
import { canonicaliseMentions } from "../mentions";
import type { ChannelMember, Skin } from "../record";
import type { ComposerDraft } from "./composer-draft";
import type { PendingImage } from "./pending-image";

export type OnSend = (text: string, images?: PendingImage[]) => Promise<PendingImage[]>;

export const hasContent = (text: string, images: readonly PendingImage[]): boolean =>
  images.length > 0 || /\S/.test(text);

/** Hands the message over and empties the draft. What could not be sent comes back into it. */
export async function sendDraft(
  draft: ComposerDraft,
  skin: Skin,
  mentionable: readonly ChannelMember[],
  onSend: OnSend,
): Promise<void> {
  // They may still be on their way, from the disk or from the files that were just chosen.
  if (draft.isBringingImages()) await draft.allImages();
  const { text, images } = draft.content.getState();
  if (!hasContent(text, images)) return;
  const message = text.trim();
  const refusal = tooLongWords(canonicaliseMentions(message, mentionable), images.length);
  if (refusal) return void showToast(refusal, { tone: "danger" });
  const takeBack = (failed: readonly PendingImage[]) => draft.changeImages((since) => [...failed, ...since]);
  const hand = async () => onSend(canonicaliseMentions(message, mentionable), images.length ? [...images] : undefined);

  const sending = hand();
  draft.setText("", skin);
  draft.changeImages(() => []);
  try {
    takeBack(await sending);
  } catch (error) {
    console.error("[composer] Could not send", error);
    draft.setText([message, draft.content.getState().text].filter(Boolean).join("\n"), skin);
    takeBack(images);
  }
}
