import { failureText, invalidate, RequestError, showToast, useBrief, useLatest, useOneAtATime } from "@core";
import { useEffect, useState } from "react";
import {
  ACTIVATION_PROGRESS_TEXTS,
  AGENT_FLOWS,
  activateFlow,
  activationFailureText,
  decideFlowSave,
  type Flow,
  type FlowState,
  flowSnapshotKey,
  readFlow,
  requestActivationStep,
  saveFlow,
} from "../../model";
import { contentKey, draftOf, type FlowDraft, problemsOf, stateOf } from "./flow-draft";
import { keptEdits, useKeptEdits } from "./kept-edits";

const SAVED_MS = 2500;

export interface FlowEditor {
  draft: FlowDraft;
  change: (patch: Partial<FlowDraft> | ((draft: FlowDraft) => FlowDraft)) => void;
  saving: boolean;
  /** It was saved a moment ago. */
  saved: boolean;
  error: string | null;
  /** Saving would switch the running flow off, so the user is asked first. */
  confirming: boolean;
  cancel: () => void;
  /** Somebody else has saved the flow since it was loaded. */
  clash: boolean;
  /** Puts the draft in place of what the other has saved. */
  saveOver: () => void;
  /** Gives the draft up for it. */
  loadTheirs: () => void;
  save: (confirmed?: boolean) => void;
  /** Nothing unsaved is there when the flow is opened again. */
  dropEdits: () => void;
  /** What the activation is at. */
  activating: string | null;
  activate: (confirmed?: boolean) => void;
}

/** Edits a flow, saves it and makes the engine run it. What is typed meanwhile stays, and stays unsaved. */
export function useFlowEditor(flow: Flow): FlowEditor {
  const [kept] = useState(() => keptEdits(flow));
  useEffect(() => {
    if (kept) showToast("Your unsaved changes are back.");
  }, [kept]);
  const [draft, setDraft] = useState(() => draftOf(kept?.flow ?? flow));
  const [saving, setSaving] = useState(false);
  const [saved, showSaved] = useBrief<boolean>(SAVED_MS);
  const [error, setError] = useState<string | null>(null);
  const [confirming, setConfirming] = useState(false);
  const [clash, setClash] = useState(false);
  const [activating, setActivating] = useState<string | null>(null);
  const latest = useLatest(draft);
  /** The state that the engine has, as far as is known. */
  const [stored] = useState(() => ({
    key: flowSnapshotKey(stateOf(draftOf(flow))),
    version: (kept?.flow ?? flow).version,
    /** What was sent last, until its answer comes: it may have been saved all the same. */
    unsure: kept?.unsure ?? "",
  }));
  const { run, running } = useOneAtATime();
  const { dropEdits, keepEdits } = useKeptEdits(flow.id, {
    draft,
    version: () => stored.version,
    unsure: () => stored.unsure,
    isUnsaved: () => flowSnapshotKey(stateOf(latest.current)) !== stored.key,
    running,
  });

  const change: FlowEditor["change"] = (patch) =>
    setDraft((held) => (typeof patch === "function" ? patch(held) : { ...held, ...patch }));

  /** A save may have made a draft of a running flow; only the engine knows. Gives null when it has another's by now. */
  const readStatus = async (state: FlowState): Promise<FlowState | null> => {
    const now = await readFlow(flow.id).catch(() => null);
    if (!now) return state;
    stored.version ??= now.version;
    if (now.version !== stored.version) {
      setClash(true);
      return null;
    }
    const { status } = now;
    stored.key = flowSnapshotKey({ ...state, status });
    change((held) => (held.status === state.status ? { ...held, status } : held));
    return { ...state, status };
  };

  /** One's own version, whose answer was lost, is nobody else's. */
  const findUnsure = async () => {
    if (!stored.unsure) return;
    const now = await readFlow(flow.id);
    if (contentKey(stateOf(draftOf(now))) === stored.unsure) stored.version = now.version;
    stored.unsure = "";
  };

  const send = async (state: FlowState): Promise<FlowState | null> => {
    setSaving(true);
    try {
      await findUnsure();
      stored.unsure = contentKey(state);
      // Of the version that was saved: what is read back may be another's already.
      stored.version = await saveFlow(flow.id, state, stored.version);
      stored.unsure = "";
      invalidate(AGENT_FLOWS);
      // The engine's flow is now what was shown, unless that has become another form meanwhile.
      change((held) => (held.mode === state.execution_mode ? { ...held, complex: false } : held));
      return await readStatus(state);
    } catch (failure) {
      if (stored.version !== undefined && failure instanceof RequestError && failure.status === 409) setClash(true);
      else setError(failureText(failure, "Save failed"));
      return null;
    } finally {
      keepEdits();
      setSaving(false);
    }
  };

  /** Gives what the engine has then; null when that isn't the draft. */
  const store = async (confirmed: boolean): Promise<FlowState | null> => {
    setError(null);
    setClash(false);
    showSaved(false);
    const problems = problemsOf(latest.current);
    if (problems.length > 0) {
      setError(problems.join(" "));
      return null;
    }
    const state = stateOf(latest.current);
    const decision = decideFlowSave(flowSnapshotKey(state) !== stored.key, state.status, confirmed);
    setConfirming(decision === "confirm");
    if (decision === "confirm") return null;
    const known = decision === "save" ? await send(state) : state;
    if (known) showSaved(true);
    return known;
  };

  const saveOver = () => {
    Object.assign(stored, { key: "", version: undefined });
    return store(true);
  };

  const loadTheirs = async () => {
    setError(null);
    try {
      const theirs = await readFlow(flow.id);
      const loaded = draftOf(theirs);
      Object.assign(stored, { key: flowSnapshotKey(stateOf(loaded)), version: theirs.version });
      setDraft(loaded);
      setClash(false);
    } catch (failure) {
      setError(failureText(failure, "Failed to load flow"));
    }
  };

  const activate = async (confirmed: boolean) => {
    const state = await store(confirmed);
    if (!state) return;
    const result = await activateFlow(requestActivationStep(flow.id), (step) =>
      setActivating(ACTIVATION_PROGRESS_TEXTS[step]),
    );
    if (result.ok) {
      invalidate(AGENT_FLOWS);
      const active: FlowState = { ...state, status: "active" };
      stored.key = flowSnapshotKey(active);
      await readStatus(active);
      change({ status: "active" });
    } else setError(activationFailureText(result));
    setActivating(null);
  };

  return {
    draft,
    change,
    saving,
    saved: saved === true,
    error,
    confirming,
    cancel: () => setConfirming(false),
    clash,
    saveOver: () => void run("save", saveOver),
    loadTheirs: () => void run("load", loadTheirs),
    dropEdits,
    save: (confirmed = false) => void run("save", () => store(confirmed)),
    activating,
    activate: (confirmed = false) => void run("activate", () => activate(confirmed)),
  };
}
