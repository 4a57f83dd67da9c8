export type ApprovalStatus = "pending" | "approved" | "rejected" | "expired" | "cancelled";
export type DecisionScope = "once" | "always_tool" | "always_command" | "always_task";
export type ActionLocation = "external" | "local";

/** Why a tool's definition makes a person look at the call. */
export interface SchemaPin {
  status: "changed" | "unverified";
  unverifiedReason: "store" | "definition" | null;
  changedFields: string[];
  summary: string;
  destructiveFlip: boolean;
  readOnlyFlip: boolean;
}

/** Private data, untrusted input and a way out in one session: together they let data leak. */
export interface Trifecta {
  privateData: string[];
  untrusted: string[];
  egress: string[];
}

export interface ApprovalPark {
  schemaPin: SchemaPin | null;
  trifecta: Trifecta | null;
  both: boolean;
}

/** One tool call that a person is asked to confirm, as every approval surface holds it. */
export interface ApprovalRecord {
  /** Empty when unknown. */
  id: string;
  toolCallId?: unknown;
  /** The same on every surface; maps of records are keyed by it. */
  idempotencyKey: string;
  visibility: "inline" | "inbox";
  source: "tool_gate" | "channel_permission";
  status: ApprovalStatus;
  toolName: string;
  description?: string;
  argsPreview?: unknown;
  agentId?: string;
  agentName?: string;
  agentSlug?: string;
  onBehalfOf?: string | null;
  /** "operator" is told apart; anything else counts as a person. */
  onBehalfOfType?: string | null;
  sessionId?: string | null;
  runId?: string | null;
  taskId?: string | null;
  createdAt?: string;
  expiresAt?: string | null;
  decidedAt?: string | null;
  decidedBy?: string | null;
  decidedScope?: DecisionScope;
  /** Nobody decided: the time ran out. */
  autoResolved?: boolean;
  note?: string | null;
  scopeLabel?: string | null;
  resolvedCall?: unknown;
  actionLocation: ActionLocation;
  /** Nobody has told this user where the call goes, nor for whom: it must not look harmless. */
  isOutline?: true;
  exactTarget?: string | null;
  /** Of shell tools only. */
  command?: string | null;
  /** Never empty; "once" is always among them. */
  decisionScopes: DecisionScope[];
  /** A person had control of the run in between, so that an earlier decision no longer counts. */
  controlReapproval?: true;
  park?: ApprovalPark;
  result?: unknown;
  /** Of a channel's permission request, as the channel sent it. */
  rawRequestId?: unknown;
  cancelReason?: string;
}

export interface ApprovalDecision {
  status: ApprovalStatus;
  decidedBy?: string | null;
  decidedAt?: string | null;
  decidedScope?: DecisionScope;
  autoResolved?: boolean;
  note?: string | null;
  result?: unknown;
}

export const APPROVAL_DECISION_SCOPES: readonly DecisionScope[] = [
  "once",
  "always_tool",
  "always_command",
  "always_task",
];

export const isDecisionScope = (value: unknown): value is DecisionScope =>
  APPROVAL_DECISION_SCOPES.some((scope) => scope === value);
