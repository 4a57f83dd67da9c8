/*
 * Puts together the editor for one config file, its version history, the notices about it and the
 * form that saves it. `useConfigText` holds the text, the summary and the state of saving; the
 * editors receive the text and report edits through `change`, and the form asks the hook to save.
 * The name of the file decides which editor is drawn, while the foot with History stays the same
 * for each of them.
 */
import { Banner, Bones, Button, FailedState, Field, focusSoon, type Loaded, StateLabel } from "@core";
import { Check } from "lucide-react";
import { type FormEvent, useEffect, useRef, useState } from "react";
import { ChannelHooksList } from "./channel-hooks-list";
import { ChannelSettingsEditor } from "./channel-settings-editor";
import type { ChannelConfigFile, ConfigPlace } from "./config-files";
import { LeftWriting } from "./left-writing";
import { LineEditor } from "./line-editor";
import { useConfigText } from "./use-config-text";
import { VersionHistory } from "./version-history";

export interface ConfigFilePaneProps {
  place: ConfigPlace;
  loaded: Loaded<ChannelConfigFile>;
  canEdit: boolean;
  /** Whether it is known who may edit. */
  isSettled: boolean;
  /**
   * When this is given, `useConfigText` gets false as its third argument even for somebody who may
   * edit.
   */
  onUnsaved?: (isUnsaved: boolean) => void;
  /**
   * Goes to the list of hooks alone; the other editors work on the loaded text.
   */
  changes: number;
}

/** One file with what is being written in it. Another file gets a new one, so that no late answer meets the wrong text. */
export function ConfigFilePane({ place, loaded, canEdit, isSettled, onUnsaved, changes }: ConfigFilePaneProps) {
  const editing = useConfigText(place, loaded, canEdit && !onUnsaved);
  const { text, clashAt, isChanged } = editing;
  const [showsHistory, setHistory] = useState(false);
  const historyButton = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    onUnsaved?.(isChanged);
    // Runs when the pane goes and also before each new report, so a listener is not left with a
    // stale true. It should be a stable function: a new one on each render would bring a false and
    // a fresh report each time.
    return () => onUnsaved?.(false);
  }, [isChanged, onUnsaved]);

  // Drops edits from somebody who may not edit, in addition to the disabled or read-only state of
  // the editors.
  const change = (next: string) => canEdit && editing.setText(next);
  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    editing.save();
  };
  const closeHistory = () => {
    setHistory(false);
    // The panel that was just used disappears, so the focus goes back to the button that opened
    // it.
    focusSoon(() => historyButton.current);
  };
  const onRestored = () => {
    // The history stays open when the hook does not take the restored version.
    if (editing.takeRestored()) closeHistory();
  };

  // The order matters: hooks come first because their list needs the channel and not the loaded
  // file, so neither loading nor a failure of that file hides them. The two text editors come
  // last, when loading is over and without an error.
  const editor =
    place.file === "hooks.json" ? (
      <ChannelHooksList channelSlug={place.slug} changes={changes} />
    ) : loaded.loading ? (
      <Bones />
    ) : loaded.error ? (
      <FailedState onRetry={() => void loaded.reload()}>{loaded.error}</FailedState>
    ) : place.file === "settings.json" ? (
      <ChannelSettingsEditor text={text} disabled={!canEdit} onChange={change} />
    ) : (
      <LineEditor label={place.file} text={text} cursorAt={clashAt} readOnly={!canEdit} onChange={change} />
    );
  // The left writing waits for `isSettled`, since until then a false `canEdit` may just mean that
  // nobody knows yet. The clash is compared with null because 0 is a valid place for the cursor.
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
      {!canEdit && isSettled && <LeftWriting place={place} />}
      {editing.error && <Banner tone="danger">{editing.error}</Banner>}
      {clashAt !== null && (
        <Banner tone="waits">
          Somebody else changed the same lines. Both versions stand at the cursor: keep what is right and save again.
        </Banner>
      )}
      <form className="config-foot" onSubmit={submit}>
        {canEdit ? (
          <Field
            aria-label="What changed?"
            placeholder="What changed? (optional)"
            maxLength={500}
            value={editing.summary}
            onChange={(event) => editing.setSummary(event.target.value)}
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
            editing.isSaved && (
              <StateLabel tone="ok" icon={Check}>
                Saved
              </StateLabel>
            )
          )}
        </span>
        {canEdit && (
          <Button kind="primary" type="submit" busy={editing.saving} busyLabel="Saving..." disabled={!isChanged}>
            Save
          </Button>
        )}
      </form>
    </>
  );
}
