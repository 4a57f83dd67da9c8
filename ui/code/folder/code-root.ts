import { bridge, localStore } from "@core";
import type { CodeRoot } from "@shared/bridge";
import { endReplacedSessions } from "../session/session-list";
import { codeWorkspaceErrorText } from "./code-workspace-error-text";

export const CODE_ROOT_CHANGED_EVENT = "qor:code-root-changed";

/** Tells every screen of a project, or of a channel, that its folder or the folder's settings have changed. */
export const announceCodeRootChanged = (projectId: string): void =>
  void window.dispatchEvent(new CustomEvent(CODE_ROOT_CHANGED_EVENT, { detail: projectId }));

/** A call that raises is no answer. */
export const answerOf = <T>(call: Promise<T> | undefined): Promise<T | undefined> =>
  (call ?? Promise.resolve(undefined)).catch(() => undefined);

export type Found<T> = T | { failure: string };

/** The folder that is bound to a project; a project has at most one. */
export async function findCodeRoot(projectId: string): Promise<Found<{ root: CodeRoot | null }>> {
  const listed = await answerOf(bridge()?.codeRootList?.(projectId));
  if (!listed?.ok) return { failure: codeWorkspaceErrorText(listed?.code) };
  return { root: listed.roots[0] ?? null };
}

/** Lets the user choose a folder. Null when they choose none. */
export async function pickCodeRoot(projectId: string): Promise<Found<{ root: CodeRoot | null }>> {
  const picked = await answerOf(bridge()?.codeRootPick?.(projectId));
  if (picked && !picked.ok) return { failure: codeWorkspaceErrorText(picked.code) };
  if (!picked?.root) return { root: null };
  endReplacedSessions(projectId, picked.root.rootId);
  announceCodeRootChanged(projectId);
  return { root: picked.root };
}

const TRUST_ASKED_KEY_PREFIX = "qor.code.trustAsked.";

/** Whether the user has been asked about the folder's own settings for Claude Code. One chosen again is another folder. */
export const wasTrustAsked = (rootId: string): boolean => localStore.get(TRUST_ASKED_KEY_PREFIX + rootId) === "1";
export const markTrustAsked = (rootId: string): void => void localStore.set(TRUST_ASKED_KEY_PREFIX + rootId, "1");
