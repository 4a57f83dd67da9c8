/*
 * Joins a loaded file, its editor and the summary of the change into the one object that an
 * editing screen works with. Saving goes through the editor, whose keeper is made anew with the
 * current summary. The outcome goes back into the loaded value, or into a toast if the screen is
 * no longer shown.
 */
import { failureText, type Loaded, showToast, useBrief, useIsShown } from "@core";
import { useState } from "react";
import { useSavedText } from "../frame";
import { configDraft } from "./config-draft";
import { type ChannelConfigFile, type ConfigPlace, configKeeper } from "./config-files";

const SAVED_MS = 2000;

/** The text of an open file, from its loading to its saving. Where `isKept`, it outlasts its screen. */
export function useConfigText(place: ConfigPlace, loaded: Loaded<ChannelConfigFile>, isKept: boolean) {
  const [summary, setSummary] = useState("");
  const [isSaved, tellSaved] = useBrief<true>(SAVED_MS);
  const isShown = useIsShown();
  const editor = useSavedText({
    keeper: configKeeper(place, summary),
    stored: loaded.value,
    draft: isKept ? configDraft(place) : undefined,
    catchesUp: true,
  });
  const isChanged = editor.isUnsaved && !loaded.loading && !loaded.error;

  const tellElsewhere = (trouble: string) => {
    if (!isShown.current) showToast(`${place.file}: ${trouble}`, { tone: "danger" });
  };
  const save = () => {
    if (!isChanged) return;
    const explain = (failure: unknown) => {
      tellElsewhere(failureText(failure));
      return failure;
    };
    editor.save(({ stored, clashAt }) => {
      if (clashAt !== null) tellElsewhere("Somebody else changed the same lines. Yours were not saved.");
      if (!isShown.current) return;
      // Done after a clash too; only clearing the summary and telling of success are kept for a
      // save that went through.
      loaded.change(() => stored);
      if (clashAt !== null) return;
      // A summary typed while the save was running stays: if "typo" was sent and the field now has
      // "typo, links", it is not cleared.
      setSummary((now) => (now === summary ? "" : now));
      tellSaved(true);
    }, explain);
  };
  /** An old version is the current one again. Tells whether anybody still looks at it. */
  const takeRestored = (): boolean => {
    if (!isShown.current) return false;
    editor.discard();
    void loaded.reload();
    return true;
  };

  return {
    ...editor,
    ...{ summary, setSummary, save, takeRestored, isChanged, isSaved },
    text: editor.text?.content ?? "",
    setText: (content: string) => editor.change({ content }),
  };
}
