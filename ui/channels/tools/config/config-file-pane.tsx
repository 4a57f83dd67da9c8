import {
  Banner,
  Bones,
  Button,
  FailedState,
  Field,
  failureText,
  focusSoon,
  type Loaded,
  StateLabel,
  showToast,
  useBrief,
  useWrites,
} from "@core";
import { Check } from "lucide-react";
import { type FormEvent, useEffect, useRef, useState } from "react";
import { ChannelHooksList } from "./channel-hooks-list";
import { ChannelSettingsEditor } from "./channel-settings-editor";
import { type ChannelConfigFile, type ConfigPlace, mergeFiles, saveConfigFile } from "./config-files";
import { LineEditor } from "./line-editor";
import { VersionHistory } from "./version-history";

const SAVED_MS = 2000;

export interface ConfigFilePaneProps {
  place: ConfigPlace;
  loaded: Loaded<ChannelConfigFile>;
  canEdit: boolean;
  onUnsaved?: (isUnsaved: boolean) => void;
}

/** One file with what is being written in it. Another file gets a new one, so that no late answer meets the wrong text. */
export function ConfigFilePane({ place, loaded, canEdit, onUnsaved }: ConfigFilePaneProps) {
  const stored = loaded.value?.content ?? "";
  const [draft, setDraft] = useState<string | null>(null);
  const [summary, setSummary] = useState("");
  const [showsHistory, setHistory] = useState(false);
  const [isSaved, tellSaved] = useBrief<true>(SAVED_MS);
  const { error, running, write } = useWrites();
  const historyButton = useRef<HTMLButtonElement>(null);
  const isShown = useShown();
  const [clashAt, setClashAt] = useState<number | null>(null);

  const text = draft ?? stored;
  const latest = useRef(text);
  latest.current = text;
  const unanswered = useRef<string>(undefined);
  const isLoaded = loaded.value !== undefined && !loaded.loading && !loaded.error;
  const isChanged = isLoaded && text !== stored;
  useEffect(() => {
    onUnsaved?.(isChanged);
    return () => onUnsaved?.(false);
  }, [isChanged, onUnsaved]);
  const change = (next: string) => canEdit && setDraft(next);

  const save = (event: FormEvent) => {
    event.preventDefault();
    if (!isChanged || !loaded.value) return;
    setClashAt(null);
    const tellElsewhere = (trouble: string) =>
      isShown.current || showToast(`${place.file}: ${trouble}`, { tone: "danger" });
    const before = unanswered.current;
    unanswered.current = text;
    const send = () =>
      saveConfigFile(place, loaded.value ?? { content: "" }, text, summary, before).catch((failure: unknown) => {
        tellElsewhere(failureText(failure));
        throw failure;
      });
    void write("save", send, ({ file, clash }) => {
      if (clash) tellElsewhere("Somebody else changed the same lines. Yours were not saved.");
      if (!isShown.current) return;
      unanswered.current = undefined;
      // What was typed meanwhile is still to be saved.
      const typed = latest.current;
      const now = clash ?? file;
      setDraft(typed === text && !clash ? null : mergeFiles(place.file, text, typed, now.content).content);
      loaded.change(() => file);
      if (clash) return setClashAt(clash.at);
      setSummary((now) => (now === summary ? "" : now));
      tellSaved(true);
    });
  };
  const closeHistory = () => {
    setHistory(false);
    focusSoon(() => historyButton.current);
  };
  const onRestored = () => {
    if (!isShown.current) return;
    setClashAt(null);
    setDraft(null);
    closeHistory();
    void loaded.reload();
  };

  const editor =
    place.file === "hooks.json" ? (
      <ChannelHooksList channelSlug={place.slug} />
    ) : loaded.loading ? (
      <Bones />
    ) : loaded.error ? (
      <FailedState onRetry={() => void loaded.reload()}>{loaded.error}</FailedState>
    ) : place.file === "settings.json" ? (
      <ChannelSettingsEditor text={text} disabled={!canEdit} onChange={change} />
    ) : (
      <LineEditor label={place.file} text={text} cursorAt={clashAt} readOnly={!canEdit} onChange={change} />
    );
  return (
    <>
      <div className="config-body">
        <div className="config-content">{editor}</div>
        {showsHistory && (
          <VersionHistory
            place={place}
            version={loaded.value?.version}
            canRestore={canEdit}
            onRestored={onRestored}
            onClose={closeHistory}
          />
        )}
      </div>
      {error && <Banner tone="danger">{error}</Banner>}
      {clashAt !== null && (
        <Banner tone="waits">
          Somebody else changed the same lines. Both versions stand at the cursor: keep what is right and save again.
        </Banner>
      )}
      <form className="config-foot" onSubmit={save}>
        {canEdit ? (
          <Field
            aria-label="What changed?"
            placeholder="What changed? (optional)"
            maxLength={500}
            value={summary}
            onChange={(event) => setSummary(event.target.value)}
          />
        ) : (
          <span className="meta grow">Read-only. Only channel admins can edit instructions.</span>
        )}
        <Button
          ref={historyButton}
          kind="quiet"
          aria-expanded={showsHistory}
          onClick={() => setHistory((isOpen) => !isOpen)}
        >
          History
        </Button>
        <span role="status">
          {isChanged ? (
            <StateLabel>Unsaved changes</StateLabel>
          ) : (
            isSaved && (
              <StateLabel tone="ok" icon={Check}>
                Saved
              </StateLabel>
            )
          )}
        </span>
        {canEdit && (
          <Button kind="primary" type="submit" busy={running("save")} busyLabel="Saving..." disabled={!isChanged}>
            Save
          </Button>
        )}
      </form>
    </>
  );
}

/** Whether the component is still on screen, for answers that come late. */
function useShown() {
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return isShown;
}
