import type { CodePermissionPayload } from "./permission-payload";
import type { CodeRootMode } from "./root-modes";

/** What the page knows of one session of Claude Code on this computer. Each change makes another record. */
export interface CodeSessionViewState {
  phase: "idle" | "starting" | "live" | "ended";
  sessionId: string | null;
  /** How the host has started it; later choices are for the next one. */
  mode: CodeRootMode | null;
  label: string;
  items: readonly CodeTranscriptItem[];
  lastSeq: number;
  turnActive: boolean;
  /** Why the last start, prompt or answer failed. */
  notice: string | null;
  end: { reason: string; code: string | null } | null;
  keyCounter: number;
}

export interface CodeToolItem {
  kind: "tool";
  key: string;
  toolUseId: string | null;
  tool: string;
  /** The host's rules let it run without a question. */
  autoAllowed: boolean;
  permission?: CodePermissionView;
  result?: { ok: boolean; summary: string };
}

export type CodeTranscriptItem =
  | { kind: "user"; key: string; text: string }
  | { kind: "assistant"; key: string; text: string }
  | CodeToolItem
  | { kind: "turn-end"; key: string; ok: boolean; denials: number };

export type CodePermissionKind = "bash" | "write" | "edit" | "other";
export type CodePermissionStatus = "pending" | "allowed" | "denied" | "timeout" | "auto-denied" | "cancelled";

export interface CodePermissionView {
  /** Null where the host refused by itself. */
  requestId: string | null;
  kind: CodePermissionKind | null;
  payload: CodePermissionPayload | null;
  expiresAt: number | null;
  status: CodePermissionStatus;
  /** An answer of this page is on its way. */
  answering: boolean;
  reason?: string;
  error?: string;
}

export const INITIAL_CODE_SESSION_STATE: CodeSessionViewState = {
  phase: "idle",
  sessionId: null,
  mode: null,
  label: "",
  items: [],
  lastSeq: 0,
  turnActive: false,
  notice: null,
  end: null,
  keyCounter: 0,
};

/** The newest question that waits for the user. */
export const lastPendingRequestId = ({ items }: CodeSessionViewState): string | null =>
  items.reduce<string | null>(
    (last, item) =>
      (item.kind === "tool" && item.permission?.status === "pending" ? item.permission.requestId : null) ?? last,
    null,
  );
