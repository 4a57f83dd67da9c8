/*
 * Defines, in one table, each request that a page can make of the host: its channel, how its
 * arguments are read, and what the page is told when they cannot be. `ask` builds an entry from
 * one reader for each argument, and `onPress` wraps those that also need a press by the user.
 * Arguments pass through `read` first, and only what it returns is fit for `isNeeded` and the
 * handler. The types at the end are all derived from the table, so a changed signature there
 * reaches both the handlers' and the pages' side.
 */
import type {
  AdminFetchRequest,
  AdminTokenStatus,
  AgentLaunchResult,
  ApprovalGateRequest,
  AuthResult,
  ChannelCommand,
  ChannelListEntry,
  CodeAnswer,
  CodeDirListing,
  CodeFileReadResult,
  CodeRoot,
  CodeSessionStartResult,
  ComputerInputMessage,
  ConnectionStates,
  ConnectStartResult,
  CrewlineNotifyRequest,
  DndSchedule,
  EmbeddedViewMountOptions,
  HestomarConnectRequest,
  HestomarConnectResult,
  HostReadiness,
  HostSessionSummary,
  KeptAnswer,
  KeptText,
  LocalLaunchStatus,
  LocalRestRequest,
  LocalRestResult,
  LogoutResult,
  LongAnswerHead,
  LongAnswerRequest,
  LoomcartLogin,
  MailboxRequest,
  MessagePicture,
  NotifPrefRow,
  OkOrError,
  RefreshResult,
  Refusal,
  RendererAuth,
  RunNotifyRequest,
  ScheduledNotifyRequest,
  SendResult,
  SerializedAdminResponse,
  ThemeMode,
  UnreadCounts,
  UnsentMessage,
  UpdaterState,
  ViewAnswer,
  ViewBounds,
  ViewMountResult,
} from "./bridge";
import {
  anyRecord,
  anything,
  bounds,
  bytes,
  cutText,
  either,
  filled,
  flag,
  id,
  list,
  mapOf,
  matching,
  nullable,
  number,
  oneOf,
  optional,
  orElse,
  type Reader,
  record,
  shallowRecord,
  text,
} from "./readers";

/**
 * `Args` is the tuple after reading and `Answer` what the page gets back. `isNeeded` takes `Args`,
 * so `read` has to succeed before anybody can ask whether a press is needed. That matters for
 * `hestomarTunnelConfigure`: `{ clear: true, token: "t" }` matches the `clear` record first and
 * loses its token, so the check sees a plain removal, which needs no press. `isNeeded` is written
 * as a method because TypeScript compares the parameters of methods loosely; a request with
 * specific arguments thus still fits where a `BridgeRequest<unknown[], unknown>` is wanted.
 */
export interface BridgeRequest<Args extends unknown[], Answer> {
  /**
   * Written out for each member, since it cannot be derived from the member's name: `codeFsList`
   * is "code:fs-list", `getAppVersion` is plain "app-version", and `hestomarAutoConnect` and
   * `hestomarAutoConnectStatus` even hyphenate the same words differently. "updater-state" is also
   * the name of a push in `BRIDGE_SUBSCRIPTIONS`, so a search for a channel can find both
   * directions.
   */
  channel: string;
  /** Gives what a page sent as the handler may use it, or raises. */
  read: (given: readonly unknown[]) => Args;
  /** What a page is told whose arguments cannot be read. An error is raised there. */
  refused: Answer | Error;
  /** For what only the page's user may say: when that is so, and what a page is told that says it without them. */
  press?: { isNeeded(...args: Args): boolean; refused: Answer | Error };
}

/**
 * The loosest function type that every signature fits. Parameters are compared the other way
 * round, so with `unknown[]` in place of `never[]` a member such as `(slug: string) => OkOrError`
 * would be turned down under strict function types.
 */
type Ask = (...args: never[]) => unknown;
/**
 * Maps the tuple of parameters to a tuple of readers, position by position. `-?` makes the entry
 * of an optional parameter compulsory: `codeFsList` may be called without `entryId`, yet it has to
 * list a third reader, or that argument would be dropped without notice. A reader is just a
 * function, so one can be written in place. `sendWsEvent` does so to keep fields that it doesn't
 * know, and spreads the checked `type` last so that it wins over the raw one.
 */
type Readers<Args extends unknown[]> = { [At in keyof Args]-?: Reader<Args[At]> };

/** One member: what pages call it with and get, its channel, a reader for each argument, and the answer to any other. */
function ask<Member extends () => unknown>(channel: string): BridgeRequest<[], ReturnType<Member>>;
/**
 * For members with arguments. `refused` is compulsory here because a reader can raise; the
 * overload above has none, as a member without readers has nothing that could fail. `openExternal`
 * therefore passes a literal `undefined`: its answer is void, but the third argument must still be
 * there. A signature with a required parameter does not fit the overload above, so its readers
 * cannot be forgotten.
 */
function ask<Member extends Ask>(
  channel: string,
  readers: Readers<Parameters<Member>>,
  refused: ReturnType<Member> | Error,
): BridgeRequest<Parameters<Member>, ReturnType<Member>>;
/**
 * The shared body, which callers cannot see. Its types are loose, and it checks nothing itself:
 * that readers and signature agree is settled by the two overloads, so a change to one of them
 * needs a look at this line too.
 */
function ask(channel: string, readers: Reader<unknown>[] = [], refused?: unknown): BridgeRequest<unknown[], unknown> {
  // Goes through the readers and not through what was sent, so the result has one entry for each
  // reader. Missing arguments are read as undefined and surplus ones are dropped:
  // `sendMessage("general", "hi")` gives six entries, the last four undefined. The first reader
  // that raises ends the whole request, so a handler never gets half of its arguments;
  // `setChannelMuted("general", 1)` fails at its second reader although the slug was fine.
  return { channel, read: (given) => readers.map((read, at) => read(given[at])), refused };
}

/**
 * A page says this for its user, and an agent then works on this computer, or others reach it from outside. So it counts only
 * right after a press of theirs: a page that was taken over could say it as well.
 */
const onPress = <Args extends unknown[], Answer>(
  refused: Answer | Error,
  request: BridgeRequest<Args, Answer>,
  isNeeded: (...args: Args) => boolean = () => true,
): BridgeRequest<Args, Answer> => ({ ...request, press: { isNeeded, refused } });

/** As a data URL: a third longer than the 2 MB that a composer takes. */
const LONGEST_PICTURE = 3_000_000;
/**
 * The limit for the value in `keepText`. It stands inside `nullable`, so null is read as well and
 * has no length to check. Compare `writeClipboard` and the bodies of `adminFetch` and
 * `openAnswer`, which pass infinity as their limit.
 */
const LONGEST_KEPT_TEXT = 5_000_000;

/**
 * As a `refused` answer this tells the page that all went well although its arguments could not be
 * read. Members such as `leaveChannel`, `bootMark` and the views' bounds use it, so an `ok` from
 * them does not prove that the host acted. `as const` keeps `ok` the literal `true`, which
 * `bootMark` demands; otherwise it would widen to boolean.
 */
const OK = { ok: true } as const;
/**
 * The general refusal for members whose answer carries an `error` text, from reactions to mounting
 * a view. One object serves them all, so code that answers with it must not change it.
 */
const UNREADABLE = { ok: false, error: "invalid arguments" } as const;
/**
 * For the four `notify…` requests. Their texts are lenient: `cutText` shortens what is too long
 * and doesn't raise on a wrong type, so `status: 7` still gets through in `notifyRun`. Only the
 * fields inside `filled` or `matching` can bring a page here: `traceId: 7` does, while a `traceId`
 * of 500 characters is cut to 80 and accepted. In `notifyScheduled` the cut comes before the
 * pattern, so a long `taskId` passes and "a b" fails for its space.
 */
const INVALID_PAYLOAD = { ok: false, error: "invalid payload" } as const;
/**
 * The code workspace answers with a `code` and no `error` text, so a page has to branch on the
 * code. An unlisted choice ends here too, such as "shell" as the target of `codeOpenExternal`.
 */
const BAD_CODE_REQUEST = { ok: false, code: "bad-request" } as const;
/**
 * What the code session members tell a page when the press is missing. Each of them thus has two
 * refusals: this one under `press`, and `BAD_CODE_REQUEST` for unreadable arguments, which
 * `onPress` carries over by spreading the request. `codeSessionAnswer` needs the press only for
 * "allow"; a "deny" goes through without one.
 */
const NOT_ITS_USER = { ok: false, code: "forbidden" } as const;
/** For who pressed, and then had to wait for something else first. */
const NO_PRESS = "That took too long. Press once more to confirm it.";
/**
 * For the two local REST proxies, `hestomarRest` and `mailboxRest`. It has both a `code` and an
 * `error`, unlike the refusals above, which have one or the other.
 */
const MALFORMED = { ok: false, code: "bad-request", error: "Malformed request." } as const;

/**
 * Reads one picture of `sendMessage`. Base64 makes 4 characters of 3 bytes, so 2,000,000 bytes
 * become about 2,666,667 characters, which leaves room below `LONGEST_PICTURE` for the data URL's
 * prefix. `fileSize` is only what the page claims; nothing here compares it with `content`. The
 * list of pictures is `optional` and not `orElse`: it may be left out, but when its reader raises
 * the whole message is refused and does not go out without its pictures.
 */
const messagePicture = record<MessagePicture>({
  fileName: text(1000),
  fileType: text(100),
  fileSize: number,
  content: text(LONGEST_PICTURE),
  width: number,
  height: number,
});
/**
 * Bare field readers and not yet a `record`, so that `mailboxRest` can spread them and add
 * `query`. `body` goes through `anything`, which makes no demand on its shape: a handler must
 * treat it as unknown. A new field here reaches both proxies at once.
 */
const localRequest = { method: optional(text(16)), path: text(), body: anything };
/**
 * Spread into the mount request of all four embedded views. `base` is compulsory, `rect` may be
 * missing. `bounds` mends numbers where it can: `{ x: 1.6, y: "2", width: -3, height: 4 }` is read
 * as 2, 0, 0 and 4, so a view may well be given a width of zero.
 */
const viewPlace = { base: text(), rect: optional(bounds) };
/**
 * `orElse` swaps a wrong value for its fallback, where `optional` allows a missing value but still
 * raises on a wrong one. So `route: 7` mounts the view without a route, whereas the `…ViewLoad`
 * members, which have nothing to do without one, refuse it. `refreshChannels` uses the same means:
 * `dedupe: "true"` loses the options as a whole, and the page gets fresh lists. The n8n view takes
 * this reader under the name `path`.
 */
const route = orElse(text(), undefined);

/**
 * What pages can ask of the host, by the names that they use on `qor`. The pages' side of the bridge, its types, the
 * handlers and the check at start all come from here; missing handlers are reported in this order.
 */
export const BRIDGE_REQUESTS = {
  // Sign-in and session
  login: ask<(email: string, password: string) => AuthResult>("qor:login", [text(), text()], {
    success: false,
    error: "Login failed",
  }),
  logout: ask<() => LogoutResult>("qor:logout"),
  getAuth: ask<() => RendererAuth | null>("qor:get-auth"),
  refreshToken: ask<() => RefreshResult>("qor:refresh-token"),
  slackLogin: ask<() => AuthResult>("qor:slack-login"),
  // Application version
  getAppVersion: ask<() => string>("app-version"),
  // Administration
  adminLogin: ask<(secret: string) => { success: true } | { success: false; error: string }>(
    "qor:admin-login",
    [text()],
    { success: false, error: "Invalid admin secret" },
  ),
  adminFetch: ask<(request: AdminFetchRequest) => SerializedAdminResponse>(
    "qor:admin-fetch",
    [
      record({
        path: text(),
        method: optional(text(16)),
        headers: optional(mapOf(text())),
        body: optional(either(text(Number.POSITIVE_INFINITY), bytes)),
        timeout: orElse(number, undefined),
      }),
    ],
    new Error("admin proxy: the request cannot be read"),
  ),
  clearAdminToken: ask<() => OkOrError>("qor:clear-admin-token"),
  adminTokenStatus: ask<() => AdminTokenStatus>("qor:admin-token-status"),
  // App secrets
  appSecretSet: ask<(appId: string, serverId: string, token: string) => OkOrError>(
    "qor:app-secret-set",
    [id, id, text()],
    { ok: false, error: "invalid app/server id" },
  ),
  appSecretClear: ask<(appId: string, serverId: string) => OkOrError>("qor:app-secret-clear", [id, id], { ok: false }),
  appSecretHas: ask<(appId: string, serverId: string) => boolean>("qor:app-secret-has", [id, id], false),
  appSecretClearApp: ask<(appId: string) => { ok: boolean; cleared: number }>("qor:app-secret-clear-app", [id], {
    ok: false,
    cleared: 0,
  }),
  appMaterialize: ask<(appId: string) => OkOrError>("qor:app-materialize", [id], {
    ok: false,
    error: "invalid materialize request",
  }),
  // Local agent hosting
  agentLaunchHere: onPress(
    { ok: false, error: NO_PRESS },
    ask<(agentId: string, message: string, opts?: { persistSessions?: boolean }) => AgentLaunchResult>(
      "qor:agent-launch-here",
      [id, text(), orElse(record({ persistSessions: optional(flag) }), undefined)],
      { ok: false, error: "agentId is required" },
    ),
  ),
  agentLaunchStatus: ask<(agentId: string) => LocalLaunchStatus>("qor:agent-launch-status", [id], { running: false }),
  agentLaunchStop: ask<(agentId: string) => { ok: boolean; stopped: boolean }>("qor:agent-launch-stop", [id], {
    ok: false,
    stopped: false,
  }),
  agentHostReadiness: ask<() => HostReadiness>("qor:agent-host-readiness"),
  agentHostSessions: ask<
    (agentId: string, action?: "reset" | "sweep") => { ok: boolean; swept?: number } & Partial<HostSessionSummary>
  >("qor:agent-host-sessions", [id, orElse(oneOf("reset", "sweep"), undefined)], { ok: false }),
  // Code workspace
  codeStatus: ask<() => { enabled: boolean } | { ok: false; code: string }>("code:status"),
  codeRootPick: ask<(projectId: string) => CodeAnswer<{ root?: CodeRoot; cancelled?: true }>>(
    "code:root-pick",
    [id],
    BAD_CODE_REQUEST,
  ),
  codeRootList: ask<(projectId: string) => CodeAnswer<{ roots: CodeRoot[] }>>("code:root-list", [id], BAD_CODE_REQUEST),
  codeRootListAll: ask<() => CodeAnswer<{ roots: CodeRoot[] }>>("code:root-list-all"),
  codeRootForget: ask<(projectId: string, rootId: string) => CodeAnswer>(
    "code:root-forget",
    [id, id],
    BAD_CODE_REQUEST,
  ),
  /** Without an entry, the folder's top. */
  codeFsList: ask<(projectId: string, rootId: string, entryId?: string | null) => CodeAnswer<CodeDirListing>>(
    "code:fs-list",
    [id, id, optional(nullable(id))],
    BAD_CODE_REQUEST,
  ),
  codeFsRead: ask<(projectId: string, rootId: string, entryId: string) => CodeAnswer<CodeFileReadResult>>(
    "code:fs-read",
    [id, id, id],
    BAD_CODE_REQUEST,
  ),
  codeOpenExternal: ask<(projectId: string, rootId: string, target: "vscode" | "folder" | "terminal") => CodeAnswer>(
    "code:open-external",
    [id, id, oneOf("vscode", "folder", "terminal")],
    BAD_CODE_REQUEST,
  ),
  codeRootIsolation: ask<(projectId: string, rootId: string, on: boolean) => CodeAnswer<{ isolated: boolean }>>(
    "code:root-isolation",
    [id, id, flag],
    BAD_CODE_REQUEST,
  ),
  codeRootTrust: ask<(projectId: string, rootId: string, on: boolean) => CodeAnswer<{ trusted: boolean }>>(
    "code:root-trust",
    [id, id, flag],
    BAD_CODE_REQUEST,
  ),
  // Local code session
  codeSessionStart: onPress(
    NOT_ITS_USER,
    ask<(projectId: string, rootId: string, text: string) => CodeAnswer<CodeSessionStartResult>>(
      "code:session-start",
      [id, id, text()],
      BAD_CODE_REQUEST,
    ),
  ),
  codeSessionPrompt: onPress(
    NOT_ITS_USER,
    ask<(sessionId: string, text: string) => CodeAnswer>("code:session-prompt", [id, text()], BAD_CODE_REQUEST),
  ),
  codeSessionAnswer: onPress(
    NOT_ITS_USER,
    ask<(sessionId: string, requestId: string, decision: "allow" | "deny") => CodeAnswer<{ outcome?: "auto-denied" }>>(
      "code:session-answer",
      [id, id, oneOf("allow", "deny")],
      BAD_CODE_REQUEST,
    ),
    (_session, _request, decision) => decision === "allow",
  ),
  codeSessionCancel: ask<(sessionId: string) => CodeAnswer>("code:session-cancel", [id], BAD_CODE_REQUEST),
  // Channels
  getChannels: ask<() => ChannelListEntry[]>("qor:get-channels"),
  getUnreadCounts: ask<() => UnreadCounts>("qor:get-unread-counts"),
  /** A channel view that mounts names itself and may share a run that is under way; everybody else gets fresh lists. */
  refreshChannels: ask<(opts?: { slug: string; dedupe: true }) => { ok: boolean }>(
    "qor:refresh-channels",
    [orElse(record({ slug: text(), dedupe: oneOf(true) }), undefined)],
    { ok: false },
  ),
  // Messaging
  sendMessage: ask<
    (
      slug: string,
      content: string,
      parentId?: string | null,
      alsoSendToChannel?: boolean,
      clientRequestId?: string,
      pictures?: MessagePicture[],
    ) => SendResult
  >(
    "qor:send-message",
    [
      id,
      text(),
      optional(nullable(text())),
      orElse(flag, undefined),
      orElse(text(), undefined),
      optional(list(messagePicture)),
    ],
    { ok: false, queued: false },
  ),
  /** Those of the signed-in user in one channel, in the order of writing. `shown` come without their pictures, which may be large. */
  getUnsentMessages: ask<(slug: string, shown?: string[]) => UnsentMessage[]>(
    "qor:get-unsent-messages",
    [id, optional(list(text()))],
    [],
  ),
  /** Its author was told that it was not sent: it waits until they send it again. */
  holdMessage: ask<(slug: string, clientRequestId: string) => OkOrError>("qor:hold-message", [id, id], UNREADABLE),
  discardMessage: ask<(slug: string, clientRequestId: string) => OkOrError>(
    "qor:discard-message",
    [id, id],
    UNREADABLE,
  ),
  sendWsEvent: ask<
    (slug: string, event: ChannelCommand) => { ok: true; sent: boolean } | { ok: false; error?: string }
  >("qor:send-ws-event", [id, (event) => ({ ...shallowRecord(event), ...record({ type: id })(event) })], { ok: false }),
  sendTyping: ask<(slug: string) => OkOrError>("qor:send-typing", [id], UNREADABLE),
  sendReaction: ask<(slug: string, messageId: string, emoji: string) => OkOrError>(
    "qor:send-reaction",
    [id, id, id],
    UNREADABLE,
  ),
  removeReaction: ask<(slug: string, messageId: string, emoji: string) => OkOrError>(
    "qor:remove-reaction",
    [id, id, id],
    UNREADABLE,
  ),
  markRead: ask<(slug: string) => OkOrError>("qor:mark-read", [id], UNREADABLE),
  // What the pages keep: each user reads only their own, and each change is on the disk when it is answered
  getKeptTexts: ask<() => KeptText[]>("qor:get-kept-texts"),
  /** A picture of a draft, which doesn't come with the others. */
  getDraftPicture: ask<(name: string) => string | null>("qor:get-draft-picture", [id], null),
  keepText: ask<(userId: string, name: string, value: string | null) => KeptAnswer>(
    "qor:keep-text",
    [id, id, nullable(text(LONGEST_KEPT_TEXT))],
    UNREADABLE,
  ),
  // Notification preferences and requests
  getNotifPrefs: ask<() => NotifPrefRow[]>("qor:get-notif-prefs"),
  setChannelMuted: ask<(slug: string, muted: boolean) => OkOrError>("qor:set-channel-muted", [id, flag], UNREADABLE),
  setChannelMentionOnly: ask<(slug: string, mentionOnly: boolean) => OkOrError>(
    "qor:set-channel-mention-only",
    [id, flag],
    UNREADABLE,
  ),
  getDndSchedule: ask<() => DndSchedule>("qor:get-dnd-schedule"),
  setDndSchedule: ask<(schedule: Omit<DndSchedule, "id">) => OkOrError>(
    "qor:set-dnd-schedule",
    [record({ enabled: either(flag, number), start_time: text(16), end_time: text(16), days: text(64) })],
    UNREADABLE,
  ),
  getNotificationsEnabled: ask<() => boolean>("qor:get-notifications-enabled"),
  setNotificationsEnabled: ask<(enabled: boolean) => OkOrError>("qor:set-notifications-enabled", [flag], UNREADABLE),
  notifyApprovalGate: ask<(request: ApprovalGateRequest) => OkOrError>(
    "qor:notify-approval-gate",
    [record({ approvalId: filled(cutText()), toolName: filled(cutText()), message: cutText(300) })],
    INVALID_PAYLOAD,
  ),
  notifyCrewline: ask<(request: CrewlineNotifyRequest) => OkOrError>(
    "qor:notify-crewline",
    [
      record({
        taskId: filled(cutText()),
        taskKey: cutText(40),
        title: cutText(160),
        kind: orElse(oneOf("status", "inbox"), "agent_comment"),
        agentName: cutText(80),
        snippet: cutText(200),
        status: cutText(40),
      }),
    ],
    INVALID_PAYLOAD,
  ),
  notifyRun: ask<(request: RunNotifyRequest) => OkOrError>(
    "qor:notify-run",
    [record({ traceId: filled(cutText(80)), agentName: cutText(80), status: cutText(40) })],
    INVALID_PAYLOAD,
  ),
  notifyScheduled: ask<(request: ScheduledNotifyRequest) => OkOrError>(
    "qor:notify-scheduled",
    [
      record({
        runId: filled(cutText(80)),
        taskId: matching(/^[A-Za-z0-9_-]{1,80}$/, cutText(80)),
        title: cutText(120),
        outcome: cutText(40),
        snippet: cutText(200),
      }),
    ],
    INVALID_PAYLOAD,
  ),
  setAgentDemoted: ask<(slug: string, demoted: boolean) => { ok: boolean }>("qor:set-agent-demoted", [id, flag], {
    ok: false,
  }),
  getDemotedAgents: ask<() => string[]>("qor:get-demoted-agents"),
  // Connection state and navigation
  getConnectionStates: ask<() => ConnectionStates>("qor:get-connection-states"),
  setActiveChannel: ask<(slug: string | null) => OkOrError>("qor:set-active-channel", [orElse(text(), null)], OK),
  closePopover: ask<() => OkOrError>("qor:close-popover"),
  navigateToChannel: ask<(slug: string) => OkOrError>("qor:navigate-to-channel", [id], UNREADABLE),
  leaveChannel: ask<(slug: string) => OkOrError>("qor:leave-channel", [id], OK),
  deepLinkReady: ask<() => { ok: true; drained: boolean }>("qor:deep-link-ready"),
  // OAuth connections
  connectionsStart: ask<(providerSlug: string) => ConnectStartResult>("qor:connections-start", [id], {
    ok: false,
    code: "invalid_provider",
  }),
  // Hestomar auto-connect
  hestomarAutoConnect: ask<(request: HestomarConnectRequest) => HestomarConnectResult>(
    "qor:hestomar-auto-connect",
    [
      record({
        adminApiKey: orElse(text(), undefined),
        allowedTools: orElse(list(text()), undefined),
        remember: orElse(flag, undefined),
        appId: id,
        serverId: id,
      }),
    ],
    { ok: false, error: "appId and serverId are required to store the minted token." },
  ),
  hestomarTunnelStop: ask<() => OkOrError>("qor:hestomar-tunnel-stop"),
  hestomarAutoConnectStatus: ask<() => { enabled: boolean; durable: boolean }>("qor:hestomar-autoconnect-status"),
  hestomarAutoConnectDisable: ask<() => OkOrError>("qor:hestomar-autoconnect-disable"),
  hestomarTunnelConfigure: onPress(
    { ok: false, error: NO_PRESS },
    ask<
      (
        opts: { token: string; hostname: string } | { clear: true },
      ) => { ok: true; hasDurable: boolean } | { ok: false; error: string }
    >(
      "qor:hestomar-tunnel-configure",
      [either(record({ clear: oneOf(true) }), record({ token: text(), hostname: text() }))],
      { ok: false, error: "Both a connector token and a hostname are required." },
    ),
    (options) => !("clear" in options),
  ),
  // Hestomar REST proxy
  hestomarRest: ask<(request: LocalRestRequest) => LocalRestResult>(
    "qor:hestomar-rest",
    [record(localRequest)],
    MALFORMED,
  ),
  // Mailbox bridge
  mailboxRest: ask<(request: MailboxRequest) => LocalRestResult>(
    "qor:mailbox-rest",
    [record({ ...localRequest, query: optional(anyRecord) })],
    MALFORMED,
  ),
  mailboxSetToken: ask<
    (opts: { token: string } | { clear: true }) => { ok: true; hasToken: boolean } | { ok: false; error: string }
  >("qor:mailbox-set-token", [either(record({ clear: oneOf(true) }), record({ token: text() }))], {
    ok: false,
    error: "Empty token.",
  }),
  mailboxTokenStatus: ask<() => { hasToken: boolean }>("qor:mailbox-token-status"),
  // Cloud browser viewer
  computerViewOpen: ask<(leaseId: string) => { ok: true } | { ok: false; error: string; status?: number }>(
    "qor:computer-view-open",
    [id],
    { ok: false, error: "invalid lease" },
  ),
  computerViewInput: ask<(leaseId: string, msg: ComputerInputMessage) => { ok: true } | { ok: false; error: string }>(
    "qor:computer-view-input",
    [id, anyRecord],
    { ok: false, error: "invalid input" },
  ),
  computerViewClose: ask<(leaseId: string) => ViewAnswer>("qor:computer-view-close", [id], OK),
  // Execution traces
  openTraceStream: ask<(traceId: string) => OkOrError>("qor:open-trace-stream", [id], {
    ok: false,
    error: "invalid traceId",
  }),
  closeTraceStream: ask<(traceId: string) => OkOrError>("qor:close-trace-stream", [id], UNREADABLE),
  // Answers that may take minutes: the page names each, and takes it piece by piece until null comes
  openAnswer: ask<(answerId: string, request: LongAnswerRequest) => LongAnswerHead | null>(
    "qor:open-answer",
    [
      id,
      record({
        path: matching(/^\/api\//, text()),
        method: oneOf("GET", "POST", "HEAD"),
        headers: mapOf(text()),
        body: optional(text(Number.POSITIVE_INFINITY)),
      }),
    ],
    null,
  ),
  readAnswer: ask<(answerId: string) => string | null>("qor:read-answer", [id], new Error("invalid answer id")),
  leaveAnswer: ask<(answerId: string) => OkOrError>("qor:leave-answer", [id], UNREADABLE),
  // Approvals stream
  openApprovalsStream: ask<() => OkOrError>("qor:open-approvals-stream"),
  closeApprovalsStream: ask<() => { ok: true }>("qor:close-approvals-stream"),
  // Updater
  updaterState: ask<() => UpdaterState>("updater-state"),
  updaterCheck: ask<() => { ok: true }>("updater-check"),
  updaterDownload: ask<() => { ok: true }>("updater-download"),
  updaterInstall: ask<() => { ok: true }>("updater-install"),
  // Shell utilities
  openExternal: ask<(url: string) => void>("qor:open-external", [text()], undefined),
  openExternalLink: ask<(url: string, linkText?: string) => { opened: boolean }>(
    "qor:open-external-link",
    [text(), orElse(text(), undefined)],
    { opened: false },
  ),
  writeClipboard: ask<(text: string) => { ok: boolean }>("qor:write-clipboard", [text(Number.POSITIVE_INFINITY)], {
    ok: false,
  }),
  // Theme
  setThemeMode: ask<(mode: ThemeMode) => { ok: boolean }>("qor:set-theme-mode", [oneOf("light", "dark", "system")], {
    ok: false,
  }),
  // Boot marks
  bootMark: ask<(name: "first-paint" | "first-interactive") => { ok: true }>(
    "qor:boot-mark",
    [oneOf("first-paint", "first-interactive")],
    OK,
  ),
  // N8n view
  n8nViewMount: ask<(opts: Omit<EmbeddedViewMountOptions, "route"> & { path?: string }) => ViewMountResult>(
    "qor:n8n-view-mount",
    [record({ ...viewPlace, path: route })],
    UNREADABLE,
  ),
  n8nViewBounds: ask<(rect: ViewBounds) => ViewAnswer>("qor:n8n-view-bounds", [bounds], OK),
  n8nViewHide: ask<() => ViewAnswer>("qor:n8n-view-hide"),
  n8nViewLoad: ask<(path: string) => ViewAnswer>("qor:n8n-view-load", [text()], UNREADABLE),
  n8nViewReload: ask<() => ViewAnswer>("qor:n8n-view-reload"),
  n8nChatShow: ask<() => ViewAnswer>("qor:n8n-chat-show"),
  n8nChatHide: ask<() => ViewAnswer>("qor:n8n-chat-hide"),
  // Skarvel view
  skarvelViewMount: ask<(opts: EmbeddedViewMountOptions) => ViewMountResult>(
    "qor:skarvel-view-mount",
    [record({ ...viewPlace, route })],
    UNREADABLE,
  ),
  skarvelViewBounds: ask<(rect: ViewBounds) => ViewAnswer>("qor:skarvel-view-bounds", [bounds], OK),
  skarvelViewHide: ask<() => ViewAnswer>("qor:skarvel-view-hide"),
  skarvelViewLoad: ask<(route: string) => ViewAnswer>("qor:skarvel-view-load", [text()], UNREADABLE),
  skarvelViewReload: ask<() => ViewMountResult>("qor:skarvel-view-reload"),
  /** The user's own gateway token; an empty one removes it. */
  skarvelSetSeed: ask<(token: string) => ViewAnswer>("qor:skarvel-set-seed", [text()], UNREADABLE),
  skarvelGetSeed: ask<() => string>("qor:skarvel-get-seed"),
  skarvelChatShow: ask<() => ViewAnswer>("qor:skarvel-chat-show"),
  skarvelChatHide: ask<() => ViewAnswer>("qor:skarvel-chat-hide"),
  // Loomcart view
  loomcartViewMount: ask<(opts: EmbeddedViewMountOptions & { secret?: string }) => ViewMountResult>(
    "qor:loomcart-view-mount",
    [record({ ...viewPlace, route, secret: orElse(text(), undefined) })],
    UNREADABLE,
  ),
  loomcartViewBounds: ask<(rect: ViewBounds) => ViewAnswer>("qor:loomcart-view-bounds", [bounds], OK),
  loomcartViewHide: ask<() => ViewAnswer>("qor:loomcart-view-hide"),
  loomcartViewLoad: ask<(route: string) => ViewAnswer>("qor:loomcart-view-load", [text()], UNREADABLE),
  loomcartViewReload: ask<() => ViewAnswer>("qor:loomcart-view-reload"),
  loomcartChatShow: ask<() => ViewAnswer>("qor:loomcart-chat-show"),
  loomcartChatHide: ask<() => ViewAnswer>("qor:loomcart-chat-hide"),
  loomcartSetLogin: ask<(creds: LoomcartLogin) => { ok: true; hasLogin: boolean } | Refusal>(
    "qor:loomcart-set-login",
    [record({ id: text(), password: text() })],
    UNREADABLE,
  ),
  loomcartLoginStatus: ask<() => { hasLogin: boolean; hasSecret: boolean }>("qor:loomcart-login-status"),
  // Wiki view
  wikiViewMount: ask<(opts: EmbeddedViewMountOptions) => ViewMountResult>(
    "qor:wiki-view-mount",
    [record({ ...viewPlace, route })],
    UNREADABLE,
  ),
  wikiViewBounds: ask<(rect: ViewBounds) => ViewAnswer>("qor:wiki-view-bounds", [bounds], OK),
  wikiViewHide: ask<() => ViewAnswer>("qor:wiki-view-hide"),
  wikiViewLoad: ask<(route: string) => ViewAnswer>("qor:wiki-view-load", [text()], UNREADABLE),
  wikiViewReload: ask<() => ViewMountResult>("qor:wiki-view-reload"),
};

/** By member. */
export const REQUEST_CHANNELS: ReadonlyMap<string, string> = new Map(
  Object.entries(BRIDGE_REQUESTS).map(([member, { channel }]) => [member, channel]),
);

/**
 * Works because the table has no type annotation: each entry keeps its own arguments and answer.
 * Annotated as a record of general requests, all members would share one type and those below
 * would say nothing.
 */
type Requests = typeof BRIDGE_REQUESTS;
/**
 * The keys of the table, not the channels: "markRead" and not "qor:mark-read". Pages call these
 * names on `qor`, so renaming a key changes what pages must write, while changing a channel does
 * not.
 */
export type RequestMember = keyof Requests;

/**
 * Taken from what `read` returns, so these are the arguments after reading, as a handler gets
 * them. For `markRead` that is `[slug: string]`. Optional parameters stay optional in the type,
 * although at run time `read` fills their places with undefined.
 */
export type RequestArguments = { [Member in RequestMember]: ReturnType<Requests[Member]["read"]> };
/**
 * Both parameters of `BridgeRequest` must be named to infer the second; the underscore marks the
 * one that goes unused. The `Error` that `refused` may hold is no part of the answer: `adminFetch`
 * and `readAnswer` raise in the page, so their callers need a catch and not a check of the result.
 * The `never` branch would show up only if an entry were no `BridgeRequest`.
 */
export type RequestAnswers = {
  [Member in RequestMember]: Requests[Member] extends BridgeRequest<infer _Args, infer Answer> ? Answer : never;
};

/** The members of `qor` that ask, as a page sees them. */
export type RequestMembers = {
  /**
   * Each answer is wrapped in a promise, even one that the host has at hand, since it has to cross
   * between processes. These types hold only while the pages are compiled; at run time a page can
   * send whatever it likes, and so `read` checks the arguments again on arrival.
   */
  [Member in RequestMember]: (...args: RequestArguments[Member]) => Promise<RequestAnswers[Member]>;
};
