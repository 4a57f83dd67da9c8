/*
 * Holds the folder of one project as state for a screen, together with the actions on it. A read
 * ends in ready, none or error. Setting a flag does not write the state: it announces the change
 * on the window, and the hooks that listen for that project, this one included, read the folder
 * again. A successful pick takes the same way, while a failed one puts its text straight into the
 * state.
 */
import { bridge, useNewest, useWindowEvents } from "@core";
import { useCallback, useEffect, useMemo, useState } from "react";
import { codeErrorText } from "../session/code-error-text";
import type { CodeRootFlags } from "../session/root-modes";
import { announceCodeRootChanged, answerOf, CODE_ROOT_CHANGED_EVENT, findCodeRoot, pickCodeRoot } from "./code-root";
import { codeWorkspaceErrorText } from "./code-workspace-error-text";

export type CodeRootState =
  | { kind: "off" }
  | { kind: "loading" }
  | { kind: "none" }
  | ({ kind: "ready"; rootId: string; label: string } & CodeRootFlags)
  | { kind: "error"; message: string };

export type HandOffTarget = "vscode" | "folder" | "terminal";

/** The folder of a project, or of a channel by its id, and what can be done with it. Texts say why something failed. */
export interface CodeRootHandle {
  state: CodeRootState;
  reload: () => Promise<void>;
  /** False when the folder stays as it is. */
  pick: () => Promise<boolean>;
  /**
   * Null when it worked, and also when no folder is ready; otherwise the text to show.
   */
  openExternal: (target: HandOffTarget) => Promise<string | null>;
  setFlag: (flag: keyof CodeRootFlags, on: boolean) => Promise<string | null>;
}

/**
 * Constants outside the hook keep the same identity between renders, so the memoized handle does
 * not change while nothing else does.
 */
const LOADING: CodeRootState = { kind: "loading" };
const OFF: CodeRootState = { kind: "off" };

async function readRoot(projectId: string): Promise<CodeRootState> {
  const found = await findCodeRoot(projectId);
  if ("failure" in found) return { kind: "error", message: found.failure };
  if (!found.root) return { kind: "none" };
  // A flag the host leaves out counts as false, so a ready state has both as plain booleans.
  const { rootId, label, isolated = false, trusted = false } = found.root;
  return { kind: "ready", rootId, label, isolated, trusted };
}

export function useCodeRoot(projectId: string, enabled: boolean): CodeRootHandle {
  const [known, setKnown] = useState({ projectId, state: LOADING });
  const begin = useNewest();
  // The state is stored with its project id. After a switch from project A to B, the very first
  // render gives loading instead of A's folder, before any effect has run.
  const state = !enabled ? OFF : known.projectId === projectId ? known.state : LOADING;

  const reload = useCallback(async () => {
    // Comes before the check of `enabled`, so that turning the hook off also outdates a read that
    // is still under way.
    const isNewest = begin();
    if (!enabled) return;
    const read = await readRoot(projectId);
    if (isNewest()) setKnown({ projectId, state: read });
  }, [projectId, enabled, begin]);

  useEffect(() => void reload(), [reload]);
  useWindowEvents({ [CODE_ROOT_CHANGED_EVENT]: (changed) => changed === projectId && void reload() });

  const rootId = state.kind === "ready" ? state.rootId : null;
  return useMemo(
    () => ({
      state,
      reload,
      async pick() {
        const picked = await pickCodeRoot(projectId);
        if ("failure" in picked) {
          // Outdates a read still under way, which could otherwise replace the error a moment
          // later.
          begin();
          setKnown({ projectId, state: { kind: "error", message: picked.failure } });
          return false;
        }
        return picked.root !== null;
      },
      async openExternal(target) {
        if (!rootId) return null;
        const answer = await answerOf(bridge()?.codeOpenExternal?.(projectId, rootId, target));
        return answer?.ok ? null : codeWorkspaceErrorText(answer?.code);
      },
      async setFlag(flag, on) {
        if (!rootId) return null;
        const set = flag === "trusted" ? bridge()?.codeRootTrust : bridge()?.codeRootIsolation;
        const answer = await answerOf<{ ok: true } | { ok: false; code: string }>(set?.(projectId, rootId, on));
        // Announced after a failure too, so the screens show what the host holds and not what was
        // asked for.
        announceCodeRootChanged(projectId);
        return answer?.ok ? null : codeErrorText(answer?.ok === false ? answer.code : null);
      },
    }),
    [state, reload, projectId, rootId, begin],
  );
}
