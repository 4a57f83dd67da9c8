import { type RefObject, useEffect, useLayoutEffect, useState } from "react";
import { useStore } from "zustand";
import {
  addToDraft,
  DRAFT_KEY_PREFIX,
  DRAFTS_CHANGED_EVENT,
  mergeQueuedDraft,
  QUEUED_DRAFT_EVENT,
  returnedKey,
  takeChannelDraft,
} from "../drafts";
import type { Skin } from "../record";
import { openComposerDraft } from "./composer-draft";

export interface ComposerDraftOptions {
  draftKey: string | undefined;
  skin: Skin;
  composing: RefObject<boolean>;
  /** Asks for the focus when a text was handed over. */
  focusBox: () => void;
}

/** The draft of a composer, kept the same as what is stored and with what other screens hand over. */
export function useComposerDraft({ draftKey, skin, composing, focusBox }: ComposerDraftOptions) {
  const [draft] = useState(() => openComposerDraft(draftKey));
  const { text, images } = useStore(draft.content);

  useLayoutEffect(() => draft.refresh(), [draft]);

  useEffect(() => {
    if (draftKey === undefined || skin !== "new") return;
    const leave = new AbortController();
    const { signal } = leave;
    const refresh = () => {
      // A text that changes under an input method would break off what it is writing.
      if (!composing.current) draft.refresh();
    };
    const onStorage = ({ key }: StorageEvent) => {
      if (key === null || key === DRAFT_KEY_PREFIX + draftKey) refresh();
    };
    window.addEventListener(DRAFTS_CHANGED_EVENT, refresh, { signal });
    window.addEventListener("storage", onStorage, { signal });
    return () => leave.abort();
  }, [draft, draftKey, skin, composing]);

  useEffect(() => {
    if (draftKey === undefined) return;
    const leave = new AbortController();
    const { signal } = leave;
    const take = () => {
      if (composing.current) return;
      const queued = takeChannelDraft(draftKey) ?? "";
      const returned = takeChannelDraft(returnedKey(draftKey)) ?? "";
      if (!queued && !returned) return;
      draft.setText(addToDraft(mergeQueuedDraft(draft.content.getState().text, queued), returned), skin);
      focusBox();
    };
    const onQueued = (event: Event) => {
      if (event instanceof CustomEvent && [draftKey, returnedKey(draftKey)].includes(event.detail?.slug)) take();
    };
    take();
    window.addEventListener(QUEUED_DRAFT_EVENT, onQueued, { signal });
    // For what was handed over during a composition, whose flag is cleared one turn after its end.
    window.addEventListener("compositionend", () => setTimeout(take), { signal });
    return () => leave.abort();
  }, [draft, draftKey, skin, composing, focusBox]);

  return { draft, text, images };
}
