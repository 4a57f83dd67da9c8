import { localStore, readStoredJson, recordOf, useLatest, writeStoredJson } from "@core";
import { useEffect, useRef } from "react";
import { type Flow, parseFlow } from "../../model";
import { type FlowDraft, stateOf, switchMode } from "./flow-draft";

const KEEPS_AFTER_MS = 300;
const nameOf = (flowId: string) => `qor:flow-edits:${flowId}`;

/** The flow as it was being changed when its editor was left or the program ended; null when all was saved. */
export function keptEdits(flow: Flow): Flow | null {
  const kept = readStoredJson(nameOf(flow.id));
  if (kept === undefined) return null;
  try {
    // Whether it runs is the engine's to say.
    return parseFlow({ flow: { ...flow, version: undefined, ...recordOf(kept), status: flow.status } });
  } catch {
    return null;
  }
}

export interface EditsToKeep {
  draft: FlowDraft;
  /** Of what they are changes of. */
  version: () => number | undefined;
  isUnsaved: () => boolean;
  /** What the editor is at: a save that has ended leaves nothing to keep. */
  running: string | null;
}

/** Keeps unsaved edits over a look elsewhere and a crash. Gives the function that drops them. */
export function useKeptEdits(flowId: string, { draft, version, isUnsaved, running }: EditsToKeep): () => void {
  const isDropped = useRef(false);
  const keep = useLatest(() => {
    if (isDropped.current || !isUnsaved()) return void localStore.set(nameOf(flowId), null);
    // The graph behind steps that were only looked at is more than they can say.
    const isGraph = draft.complex && draft.steps === draft.readSteps;
    writeStoredJson(nameOf(flowId), { ...stateOf(isGraph ? switchMode(draft, "dag") : draft), version: version() });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change is kept a moment later
  useEffect(() => {
    const timer = setTimeout(() => keep.current(), KEEPS_AFTER_MS);
    return () => clearTimeout(timer);
  }, [draft, running]);
  useEffect(() => () => keep.current(), []);
  return () => {
    isDropped.current = true;
  };
}
