import { failureText, type Loaded, showToast, useBrief, useIsShown, useLatest, useWrites } from "@core";
import { useEffect, useRef, useState } from "react";
import { type ChannelConfigFile, type ConfigPlace, mergeFiles, saveConfigFile } from "./config-files";
import { dropLeftText, leaveText, leftText } from "./left-texts";

const SAVED_MS = 2000;

/** The text of an open file, from its loading to its saving. Where `isKept`, it outlasts its screen. */
export function useConfigText(place: ConfigPlace, loaded: Loaded<ChannelConfigFile>, isKept: boolean) {
  const stored = loaded.value?.content ?? "";
  const [left, setLeft] = useState(() => (isKept ? leftText(place) : undefined));
  /** Over which the text is written: what others have saved since is put together with it. */
  const base = left?.base ?? loaded.value;
  const [draft, setDraft] = useState(left?.text ?? null);
  const [summary, setSummary] = useState("");
  const [clashAt, setClashAt] = useState<number | null>(null);
  const [isSaved, tellSaved] = useBrief<true>(SAVED_MS);
  const { error, running, write } = useWrites();
  const isShown = useIsShown();

  const text = draft ?? stored;
  const latest = useLatest(text);
  /** What was sent last. Without an answer, the engine may have it all the same. */
  const sent = useRef(left?.sent);
  const isLoaded = loaded.value !== undefined && !loaded.loading && !loaded.error;
  const isChanged = isLoaded && text !== stored;
  const isSaving = running("save");

  const { slug, file } = place;
  useEffect(() => {
    if (!isKept || !isLoaded || !base) return;
    if (isChanged) return leaveText({ slug, file }, { text, base, sent: sent.current });
    dropLeftText({ slug, file });
    setLeft(undefined);
  }, [isKept, isLoaded, isChanged, slug, file, text, base]);

  const tellElsewhere = (trouble: string) => {
    if (!isShown.current) showToast(`${place.file}: ${trouble}`, { tone: "danger" });
  };
  const save = () => {
    if (!isChanged || isSaving || !base) return;
    setClashAt(null);
    const unanswered = sent.current;
    sent.current = text;
    if (isKept) leaveText(place, { text, base, sent: text });
    const send = () =>
      saveConfigFile(place, base, text, summary, unanswered).catch((failure: unknown) => {
        tellElsewhere(failureText(failure));
        throw failure;
      });
    void write("save", send, ({ file, clash }) => {
      if (clash) tellElsewhere("Somebody else changed the same lines. Yours were not saved.");
      if (!isShown.current) return;
      sent.current = undefined;
      const typed = latest.current;
      const isWhole = typed === text && !clash;
      // What was typed meanwhile is still to be saved.
      setDraft(isWhole ? null : mergeFiles(place.file, text, typed, (clash ?? file).content).content);
      setLeft(undefined);
      loaded.change(() => file);
      if (clash) return setClashAt(clash.at);
      setSummary((now) => (now === summary ? "" : now));
      tellSaved(true);
    });
  };
  /** An old version is the current one again. Tells whether anybody still looks at it. */
  const takeRestored = (): boolean => {
    if (!isShown.current) return false;
    setClashAt(null);
    setDraft(null);
    setLeft(undefined);
    void loaded.reload();
    return true;
  };

  return {
    text,
    setText: setDraft,
    summary,
    setSummary,
    save,
    takeRestored,
    error,
    isChanged,
    isSaving,
    isSaved,
    /** Where somebody else changed the same lines: both versions stand there. */
    clashAt,
  };
}
