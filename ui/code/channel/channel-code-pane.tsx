/*
 * Shows a channel's Claude Code sessions in a list beside the one that is open, the folder's
 * files, or an introduction. One selection decides which of them fills the main part; it lives in
 * the component's state and, by channel, in a map that outlasts it. Beginning a session first
 * makes sure of a folder, then adds the session to the shared list and selects it. The list itself
 * comes from useProjectCodeSessions, so a selected key can outlive its session.
 */
import { Button, bridge, EmptyState, perUser, Row, useOneAtATime, usePaneLayout } from "@core";
import { Folder, Terminal } from "lucide-react";
import { useRef, useState } from "react";
import { type ChannelCodePaneProps, isChannelAdmin } from "../../channels";
import { CodeFilesPane } from "../files/code-files-pane";
import { findCodeRoot } from "../folder/code-root";
import { type CodeRootHandle, useCodeRoot } from "../folder/use-code-root";
import { CodeSessionPane } from "../panes/code-session-pane";
import { CodeSessionRow } from "../session/code-session-row";
import { addCodeSession, removeCodeSession } from "../session/session-list";
import { useProjectCodeSessions } from "../session/use-code-sessions";
import { ChannelRepoCard } from "./channel-repo-card";
import "./channel.css";

/**
 * Null stands for the introduction. A session is held by its key and not as an entry, so the list
 * remains the one source of its data.
 */
type Selection = { kind: "session"; key: string } | { kind: "files" } | null;

/** What a channel's pane showed last, by the channel's id. */
const lastSelections = perUser(new Map<string, Selection>());
/**
 * Handed to usePaneLayout as its threshold; when that answers "replace", the pane gets the class
 * "tight".
 */
const SPLIT_FROM = 640;

/** A channel's own folder on this computer, and Claude Code's sessions in it. None of it is posted to the channel. */
export const ChannelCodePane = (props: ChannelCodePaneProps) => <ChannelCode key={props.channelId} {...props} />;

/**
 * Mounted anew for each channel through its key, so the note and selection of one channel never
 * carry over to the next.
 */
function ChannelCode({ channelId, channelName, slug, currentUser, members }: ChannelCodePaneProps) {
  const root = useCodeRoot(channelId, true);
  const sessions = useProjectCodeSessions(channelId);
  // Read once on mounting, which is enough because another channel means another mount.
  const [selection, setSelection] = useState<Selection>(() => lastSelections.get(channelId) ?? null);
  const [note, setNote] = useState<string | null>(null);
  const place = useRef<HTMLDivElement>(null);
  const layout = usePaneLayout(place, SPLIT_FROM);
  const { run } = useOneAtATime();
  const { state } = root;
  // Undefined when the session has been removed meanwhile; the main part then falls back to the
  // introduction.
  const shown = selection?.kind === "session" ? sessions.find(({ key }) => key === selection.key) : undefined;

  // Every change of selection goes through here. Setting the state alone would lose the choice
  // when the pane is next mounted.
  const select = (next: Selection) => {
    lastSelections.set(channelId, next);
    setSelection(next);
  };
  // Gives the folder's id, asking the user for a folder if none is ready. An empty result means
  // that no session can begin: the pick came to nothing, the look-up failed, or it found no
  // folder.
  const findRootId = async () => {
    if (state.kind === "ready") return state.rootId;
    if (!(await root.pick())) return null;
    // The state in this closure is still the one from before the pick, so the new folder has to be
    // looked up.
    const found = await findCodeRoot(channelId);
    if ("failure" in found) setNote(found.failure);
    return "failure" in found ? null : found.root?.rootId;
  };
  // Goes through run under one name because the folder dialog can stay open for long, and the
  // button remains clickable behind it.
  const begin = () =>
    run("begin", async () => {
      const host = bridge();
      if (!host) return;
      // Takes away the failure of the try before, so that an old text does not stand beside a new
      // session.
      setNote(null);
      const rootId = await findRootId();
      if (rootId) select({ kind: "session", key: addCodeSession(channelId, rootId, host).key });
    });
  // Only the removal of the selected session changes the main part; with another session or the
  // files open, the selection stays.
  const remove = (key: string) => {
    removeCodeSession(key);
    if (selection?.kind === "session" && selection.key === key) select(null);
  };

  return (
    <div ref={place} className={layout === "replace" ? "channel-code tight" : "channel-code"}>
      <section className="code-list narrow scroll" aria-label={`Claude Code in #${channelName}`}>
        <header className="code-list-head">
          <h2 className="grow">Claude Code</h2>
          {/* The second click of two begins no second session. */}
          <Button small onClick={({ detail }) => detail < 2 && void begin()}>
            New session
          </Button>
        </header>
        <ChannelRepoCard slug={slug} canEdit={isChannelAdmin(currentUser, members)} />
        {sessions.map((entry) => (
          <CodeSessionRow
            key={entry.key}
            entry={entry}
            active={entry === shown}
            onOpen={() => select({ kind: "session", key: entry.key })}
            onRemove={() => remove(entry.key)}
          />
        ))}
        {sessions.length === 0 && <p className="code-list-note">No sessions yet.</p>}
        {state.kind === "ready" && (
          <Row
            className="code-files-row"
            icon={Folder}
            label={`Files · ${state.label}`}
            active={selection?.kind === "files"}
            onClick={() => select({ kind: "files" })}
          />
        )}
        {note && (
          <p className="code-list-note tone-danger" role="alert">
            {note}
          </p>
        )}
      </section>
      <section className="col channel-code-main" aria-label="Code">
        {shown ? (
          <CodeSessionPane key={shown.key} projectId={channelId} entry={shown} root={root} />
        ) : selection?.kind === "files" ? (
          <CodeFilesPane projectId={channelId} root={root} />
        ) : (
          <Intro channelName={channelName} root={root} onBegin={() => void begin()} />
        )}
      </section>
    </div>
  );
}

/**
 * Stands in the main part while no session or files are selected. With a folder ready its button
 * begins a session; otherwise it only connects a folder, and beginning takes a second click. A
 * failure is shown above the button, which stays there for another try.
 */
function Intro({ channelName, root, onBegin }: { channelName: string; root: CodeRootHandle; onBegin: () => void }) {
  const { state, pick } = root;
  const isReady = state.kind === "ready";
  return (
    <EmptyState
      icon={Terminal}
      title={`Work on #${channelName}’s repo with Claude Code`}
      action={
        <>
          {state.kind === "error" && (
            <p className="tone-danger" role="alert">
              {state.message}
            </p>
          )}
          {isReady ? (
            <Button onClick={onBegin}>New session</Button>
          ) : (
            <Button onClick={() => void pick()}>Connect a folder</Button>
          )}
        </>
      }
    >
      {isReady
        ? `Start a session in ${state.label}. Every file edit and command waits for your approval, and the transcript stays on this computer. Nothing is posted to the channel.`
        : "Connect a folder on this computer to this channel. It stays on this machine; other members do not see it."}
    </EmptyState>
  );
}
