import type { SubscriptionMember } from "./bridge-channels";
import type { RequestMembers } from "./bridge-requests";

/** Records that cross the bridge between the host and the pages. */

export interface UserData {
  id: string;
  name: string;
  email: string;
  role: "user" | "admin";
  has_password?: boolean;
  [field: string]: unknown;
}

export interface RendererAuth {
  token: string;
  user: UserData | null;
}

export type AuthResult = { success: true; token: string; user: UserData | null } | { success: false; error: string };

export interface AuthExpired {
  /** The socket's close code, or 401 when the engine refused to renew the token. */
  code: number;
}

export interface TokenRefreshed {
  token: string;
  user?: UserData;
}

export interface RefreshResult {
  ok: boolean;
  invalid: boolean;
}

export interface LogoutResult {
  ok: true;
  wiped: { partition: string; ok: boolean }[];
  views: { name: string; ok: boolean }[];
  /** The disk could not forget the session: the next start would bring it back. */
  willReturn?: true;
}

export interface ChannelListEntry {
  slug: string;
  name: string;
  id: string;
  /** 0: a public channel that the user has not joined. */
  is_member?: number | boolean;
  [field: string]: unknown;
}

export type UnreadCounts = Record<string, number>;
export type ConnectionState = "connecting" | "connected" | "disconnected" | "unavailable";
export type ConnectionStates = Record<string, ConnectionState>;

export interface ConnectionChange {
  slug: string;
  connected: boolean;
  /** A replay of missed frames follows. */
  resuming?: boolean;
}

export interface ChannelFrame {
  type: string;
  streamSeq?: number;
  replayed?: boolean;
  clientRequestId?: string;
  [field: string]: unknown;
}

export type ChannelEvent = ChannelFrame & { slug: string };

export interface ChannelCommand {
  type: string;
  [field: string]: unknown;
}

export interface SendResult {
  ok: boolean;
  queued: boolean;
}

/** A picture on its way to the engine. */
export interface MessagePicture {
  fileName: string;
  fileType: string;
  /** Bytes. */
  fileSize: number;
  /** The file as a data URL. A page may give the name of the draft's picture instead, which the host has already. */
  content: string;
  width: number;
  height: number;
}

/** What the user has written and the engine has not taken yet. */
export interface UnsentMessage {
  clientRequestId: string;
  content: string;
  parentId: string | null;
  alsoSendToChannel: boolean;
  createdAt: string;
  pictures: MessagePicture[];
  /** It goes out again when its author says so, or on the next connection if the engine has only never answered. */
  refused: boolean;
  /** Why, as the engine said it. */
  refusal?: string;
  /** It was sent and the engine has not answered: it may have taken it. */
  isUnanswered?: boolean;
  /** Its channel was deleted, and another one has the name now. */
  isChannelGone?: boolean;
}

/** Something that the host keeps for the signed-in user; null when it is gone. */
export interface KeptText {
  name: string;
  value: string | null;
}

export interface NotifPrefRow {
  channel_slug: string;
  channel_name: string | null;
  muted: number;
  mention_only: number;
  updated_at: number;
}

export interface DndSchedule {
  id?: 1;
  enabled: number | boolean;
  /** "HH:MM", local time. */
  start_time: string;
  end_time: string;
  /** Three-letter day names joined by commas. */
  days: string;
}

export interface ApprovalGateRequest {
  approvalId: string;
  toolName: string;
  message?: string;
}

export interface CrewlineNotifyRequest {
  taskId: string;
  taskKey?: string;
  title?: string;
  kind?: "status" | "inbox" | "agent_comment";
  agentName?: string;
  snippet?: string;
  status?: string;
}

export interface RunNotifyRequest {
  traceId: string;
  agentName?: string;
  status?: string;
}

export interface ScheduledNotifyRequest {
  runId: string;
  taskId: string;
  title?: string;
  outcome?: string;
  snippet?: string;
}

export interface ChannelTarget {
  messageId?: string | null;
  threadRootId?: string | null;
}

export interface AgentConversationRef {
  slug: string;
  conversationId: string;
  messageId: string | null;
}

export interface WorkObjectRef {
  type: "approval" | "deliverable";
  id: string;
}

export interface ConnectAppRequest {
  appId: string;
  url: string;
}

export type ExecutionEvent = { traceId: string; type?: string; [field: string]: unknown };
export type ApprovalEvent = { type?: string; [field: string]: unknown };

export type OkOrError = { ok: true } | { ok: false; error?: string };
/** `onlyInMemory`: the disk takes nothing, and the text is lost if the program ends before that has changed. */
export type KeptAnswer = OkOrError & { onlyInMemory?: true };

export interface AdminFetchRequest {
  path: string;
  method?: string;
  headers?: Record<string, string>;
  body?: string | Uint8Array;
  timeout?: number;
}

export interface SerializedAdminResponse {
  status: number;
  statusText: string;
  headers: [string, string][];
  body: Uint8Array;
}

/** For an answer that may take minutes. */
export interface LongAnswerRequest {
  path: string;
  method: string;
  headers: Record<string, string>;
  body?: string;
}

export interface LongAnswerHead {
  status: number;
  headers: [string, string][];
}

export interface AdminTokenStatus {
  state: "ready" | "locked" | "unreachable";
  migration: string;
  migrationReason: string | null;
  present: boolean;
  /** When the token runs out, in milliseconds since the epoch, if it says so. */
  expiresAt?: number;
}

export interface PublicConnection {
  id: string;
  provider_slug: string | null;
  provider_name: string | null;
  account_label: string | null;
  status: "active" | "revoked" | "needs_reauth";
}

export type ConnectionEvent =
  | { kind: "open" | "finalizing"; provider: string | null }
  | { kind: "connected"; provider: string | null; connection: PublicConnection }
  | { kind: "error"; provider: string | null; code: string };

export type ConnectStartResult = { ok: true; expiresAt: string | null } | { ok: false; code: string };

export type AgentLaunchResult = { ok: true; pid: number | null } | { ok: false; error: string };

export interface LocalLaunchStatus {
  running: boolean;
  pid?: number | null;
  exitCode?: number | null;
}

export interface HostSessionSummary {
  sessions: number;
  turns: number;
  lastUsedAt: number | string | null;
  idleMs: number | null;
}

export interface HostReadiness {
  state: "not-installed" | "needs-login" | "ready";
  version?: string | null;
}

export interface UpdaterState {
  status: "idle" | "checking" | "available" | "not-available" | "downloading" | "downloaded" | "error";
  version: string | null;
  progress: { percent: number; transferred: number; total: number; speed: number } | null;
  error: string | null;
}

export interface ViewBounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface EmbeddedViewMountOptions {
  base: string;
  rect?: ViewBounds;
  route?: string;
}

export interface EmbeddedViewState {
  status: "loading" | "ready" | "empty" | "failed";
  code?: number | string;
  desc?: string;
}

export type LocalRestResult =
  { ok: true; status: number; data: unknown; meta?: unknown } | { ok: false; code: string; error: string };

export interface LocalRestRequest {
  method?: string;
  path: string;
  body?: unknown;
}

export interface MailboxRequest extends LocalRestRequest {
  query?: Record<string, unknown>;
}

export interface HestomarConnectRequest {
  /** Left out, the remembered key is used. */
  adminApiKey?: string;
  allowedTools?: string[];
  remember?: boolean;
  appId: string;
  serverId: string;
}

export type HestomarConnectResult =
  { ok: true; url: string; tokenStored: boolean; durable?: boolean } | { ok: false; error: string };

export interface HestomarTunnelDown {
  code: number | null;
  reconnect: boolean;
  attempt?: number;
  exhausted?: boolean;
}

export interface CodeDirEntry {
  id: string;
  name: string;
  kind: "dir" | "file";
  size?: number;
}

export interface CodeDirListing {
  entries: CodeDirEntry[];
  truncated: boolean;
}

export interface CodeFileReadResult {
  kind: "text" | "binary" | "too-large";
  name: string;
  size: number;
  /** Only with the kind "text". */
  text?: string;
}

export interface CodeSessionStartResult {
  sessionId: string;
  mode: string;
}

/** `seq` counts from 1 in each session. */
export type CodeSessionEvent = { sessionId: string; seq: number; type: string; [field: string]: unknown };

export type ComputerInputMessage = Record<string, unknown>;

export interface ComputerFrame {
  leaseId: string;
  ts: number;
  jpeg: Uint8Array;
}

export interface ComputerControlState {
  leaseId: string;
  owner: "agent" | "human";
  epoch: number;
}

export type ComputerViewStatus = { leaseId: string } & (
  | { state: "open" | "error" }
  | { state: "rejected"; why: string; epoch?: number }
  | { state: "closed"; code: number; reason: string }
);

export interface LoomcartLogin {
  id: string;
  password: string;
}

export type ThemeMode = "light" | "dark" | "system";
export type UiMode = "classic" | "new";

export type Refusal = { ok: false; code?: string; error?: string };
export type CodeAnswer<T = object> = ({ ok: true } & T) | { ok: false; code: string };
export type ViewMountResult = { ok: true; sso?: boolean; reason?: string } | Refusal;
export type ViewAnswer = { ok: true } | Refusal;

export interface CodeRoot {
  rootId: string;
  label: string;
  isolated?: boolean;
  trusted?: boolean;
  projectId?: string;
}

type Subscribe<T> = (callback: (payload: T) => void) => () => void;

/** What a callback gets. `QorBridge` adds what is missing, so a new channel is never absent. */
interface Subscriptions {
  onAuthExpired: Subscribe<AuthExpired>;
  onTokenRefreshed: Subscribe<TokenRefreshed>;
  onChannelEvent: Subscribe<ChannelEvent>;
  onConnectionChange: Subscribe<ConnectionChange>;
  onKeptText: Subscribe<KeptText>;
  onNavigateRuns: Subscribe<string>;
  onNavigateScheduled: Subscribe<string>;
  onNavigateMission: Subscribe<string>;
  onNavigateWorkObject: Subscribe<WorkObjectRef>;
  onNavigateAgentDraft: Subscribe<string>;
  onNavigateCrewlineTask: Subscribe<string>;
  onNavigateChannel(callback: (slug: string, target: ChannelTarget | null) => void): () => void;
  onNavigateAgentConversation: Subscribe<Partial<AgentConversationRef>>;
  onNavigateApprovals: Subscribe<{ approvalId?: string }>;
  onConnectApp: Subscribe<ConnectAppRequest>;
  onExecutionEvent: Subscribe<ExecutionEvent>;
  onApprovalEvent: Subscribe<ApprovalEvent>;
  onConnectionsEvent: Subscribe<Partial<ConnectionEvent>>;
  onCodeSessionEvent: Subscribe<CodeSessionEvent>;
  onComputerFrame: Subscribe<ComputerFrame>;
  onComputerState: Subscribe<ComputerControlState>;
  onComputerStatus: Subscribe<ComputerViewStatus>;
  onUpdaterState: Subscribe<UpdaterState>;
  onHestomarTunnelDown: Subscribe<HestomarTunnelDown>;
  onSkarvelViewState: Subscribe<EmbeddedViewState>;
  onLoomcartViewState: Subscribe<EmbeddedViewState>;
  onWikiViewState: Subscribe<EmbeddedViewState>;
}

/** The object `qor` on a page's global scope. */
export type QorBridge = RequestMembers &
  Subscriptions & {
    [Member in Exclude<SubscriptionMember, keyof Subscriptions>]: Subscribe<unknown>;
  };
