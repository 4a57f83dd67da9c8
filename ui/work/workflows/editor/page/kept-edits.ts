import { localStore, readStoredJson, recordOf, textOf, useLatest, writeStoredJson } from "@core";
import { useEffect, useRef } from "react";
import { type Flow, parseFlow } from "../../model";
import { contentKey, draftOf, type FlowDraft, stateOf, switchMode } from "./flow-draft";

const KEEPS_AFTER_MS = 300;
const nameOf = (flowId: string) => `qor:flow-edits:${flowId}`;

interface KeptEdits {
  flow: Flow;
  /** What was sent when nobody waited for the answer any more: it may have been saved. */
  unsure: string;
}

/** The flow as it was being changed when its editor was left or the program ended; null when all was saved. */
export function keptEdits(flow: Flow): KeptEdits | null {
  const stored = readStoredJson(nameOf(flow.id));
  if (stored === undefined) return null;
  const { unsure, ...edits } = recordOf(stored);
  try {
    // Whether it runs is the engine's to say.
    const kept = parseFlow({ flow: { ...flow, version: undefined, ...edits, status: flow.status } });
    const isSaved = contentKey(stateOf(draftOf(kept))) === contentKey(stateOf(draftOf(flow)));
    return isSaved ? null : { flow: kept, unsure: textOf(unsure) ?? "" };
  } catch {
    return null;
  }
}

export interface EditsToKeep {
  draft: FlowDraft;
  /** Of what they are changes of. */
  version: () => number | undefined;
  unsure: () => string;
  isUnsaved: () => boolean;
  /** What the editor is at: a save that has ended leaves nothing to keep. */
  running: string | null;
}

/** Keeps unsaved edits over a look elsewhere and a crash. */
export function useKeptEdits(flowId: string, { draft, version, unsure, isUnsaved, running }: EditsToKeep) {
  const isDropped = useRef(false);
  const isLeft = useRef(false);
  const written = useRef<string | null>(null);
  const keep = useLatest(() => {
    const name = nameOf(flowId);
    // Opened again meanwhile, the flow has edits of its own.
    if (isLeft.current && localStore.get(name) !== written.current) return;
    if (isDropped.current || !isUnsaved()) localStore.set(name, null);
    else {
      // The graph behind steps that were only looked at is more than they can say.
      const isGraph = draft.complex && draft.steps === draft.readSteps;
      const state = stateOf(isGraph ? switchMode(draft, "dag") : draft);
      writeStoredJson(name, { ...state, version: version(), unsure: unsure() });
    }
    written.current = localStore.get(name);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change is kept a moment later
  useEffect(() => {
    const timer = setTimeout(() => keep.current(), KEEPS_AFTER_MS);
    return () => clearTimeout(timer);
  }, [draft, running]);
  useEffect(() => {
    isLeft.current = false;
    return () => {
      keep.current();
      isLeft.current = true;
    };
  }, []);
  return {
    dropEdits: () => {
      isDropped.current = true;
    },
    /** A save has ended, maybe after its editor was left. */
    keepEdits: () => keep.current(),
  };
}
