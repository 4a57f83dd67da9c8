/*
 * Loads the action control setting, holds the user's working copy and saves it, while
 * `AgentActionsPane` does the drawing. State is either a word for "no form" or an `Editing` record
 * with the loaded view beside the edited settings. A save sends the settings with the revision of
 * that view, and its answer decides which part of the record changes.
 */
import type { fetchWithTimeout } from "@core";
import { useCallback, useEffect, useRef, useState } from "react";
import {
  type ActionControlSettings,
  type ActionControlView,
  type ActionFieldError,
  fetchActionControl,
  saveActionControl,
} from "./action-control";
import { AgentActionsPane } from "./agent-actions-pane";
import { PaneLoading, PaneUnavailable } from "./pane-states";

interface Editing {
  view: ActionControlView;
  /** The working copy. */
  settings: ActionControlSettings;
  /**
   * Kept through edits, so a refusal stays readable while the user corrects it. Discarding,
   * reloading or a successful save clears it.
   */
  errors: readonly ActionFieldError[];
  saving: boolean;
  saved: boolean;
  conflict: string | null;
  saveFailed: boolean;
}

const UNTOUCHED = { errors: [], saving: false, saved: false, conflict: null, saveFailed: false };

/**
 * Starts the working copy at the loaded settings with every notice cleared. Edits replace
 * `settings` and leave `view` alone, which makes discarding possible.
 */
const editingOf = (view: ActionControlView): Editing => ({ ...UNTOUCHED, view, settings: view.settings });

export interface AgentActionsSectionProps {
  /** What the dialog has read already; without it the section reads for itself. */
  initialView?: ActionControlView;
  fetcher?: typeof fetchWithTimeout;
}

/** How far agents may go in this workspace without asking. For administrators. */
export function AgentActionsSection({ initialView, fetcher }: AgentActionsSectionProps) {
  const [state, setState] = useState<Editing | "loading" | "hidden" | "unavailable">(
    initialView ? editingOf(initialView) : "loading",
  );
  // Keeps the effect from reading again what the dialog has passed in. Retry and Reload call
  // `load` directly and are not held back by it.
  const isRead = useRef(Boolean(initialView));

  // Drops the working copy as soon as it starts, so after a conflict the user's own edits are gone
  // and the engine's current setting is shown.
  const load = useCallback(async () => {
    setState("loading");
    const result = await fetchActionControl({}, fetcher);
    if (result.kind === "ok") setState(editingOf(result.view));
    else setState(result.kind === "hidden" ? "hidden" : "unavailable");
  }, [fetcher]);
  useEffect(() => {
    if (!isRead.current) void load();
  }, [load]);

  if (state === "hidden") return null;
  if (state === "loading") return <PaneLoading data-testid="ac-loading">Loading agent actions</PaneLoading>;
  if (state === "unavailable")
    return (
      <PaneUnavailable data-testid="ac-unavailable" onRetry={load}>
        Agent action settings are unavailable right now.
      </PaneUnavailable>
    );

  // Success takes over the returned view, so the next save carries its new revision. A refusal,
  // conflict or failure keeps the edits for another try, but also the old revision; after a
  // conflict, Reload is what brings the current one. "hidden" removes the section.
  const save = async () => {
    const sent = { ...state, saving: true, saved: false, saveFailed: false, conflict: null };
    setState(sent);
    const result = await saveActionControl(state.settings, state.view.revision, fetcher);
    const kept = { ...sent, saving: false };
    if (result.kind === "ok") setState({ ...editingOf(result.view), saved: true });
    else if (result.kind === "hidden") setState("hidden");
    else if (result.kind === "invalid") setState({ ...kept, errors: result.errors });
    else if (result.kind === "conflict") setState({ ...kept, conflict: result.message });
    else setState({ ...kept, saveFailed: true });
  };
  return (
    <AgentActionsPane
      {...state}
      onEdit={(settings) => setState({ ...state, settings, saved: false, saveFailed: false })}
      onSave={save}
      onDiscard={() => setState({ ...state, settings: state.view.settings, errors: [], saved: false })}
      onReload={load}
    />
  );
}
