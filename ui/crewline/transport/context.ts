import { getUserToken, recordOf } from "@core";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";

/** Which workspace an answer belongs to, and who gave it. */
export interface CrewlineContext {
  workspaceId: string | null;
  /** As whom the service acted. */
  principalKind: string;
  source: string;
  schemaVersion: string;
  asOf: string;
  backendVersion: unknown;
  instanceId: unknown;
}

export interface CrewlineContextSnapshot {
  /** Of the last answer that was accepted. */
  context: CrewlineContext | null;
  /** Why no answer is trusted any more, until the next reset. */
  warning: string | null;
}

const VIOLATION = "CREWLINE_CONTEXT_VIOLATION";

/** An answer that may belong to another workspace or another person: nothing of it may be shown. */
export class CrewlineContextError extends Error {
  override readonly name = "CrewlineContextError";
  readonly code = VIOLATION;

  constructor(
    message: string,
    readonly context: CrewlineContext | null = null,
  ) {
    super(message);
  }
}

export const isCrewlineContextError = (error: unknown): boolean => recordOf(error)["code"] === VIOLATION;

const HEADERS = {
  workspaceId: "X-Crewline-Workspace-Id",
  principalKind: "X-Crewline-Principal-Kind",
  source: "X-Crewline-Source",
  schemaVersion: "X-Crewline-Schema-Version",
  asOf: "X-Crewline-As-Of",
} as const;

type Answer = Pick<Response, "headers">;

const textOrNone = (value: unknown): string => (value === null || value === undefined ? "" : String(value));

const contextIn = (body: unknown): Record<string, unknown> | null => {
  const { context } = recordOf(body);
  return typeof context === "object" && context !== null ? recordOf(context) : null;
};

export function readCrewlineContext(body: unknown, response: Answer): CrewlineContext | null {
  const inBody = contextIn(body);
  const read = (field: keyof typeof HEADERS) =>
    inBody ? textOrNone(inBody[field]) : (response.headers.get(HEADERS[field]) ?? "");
  const context = {
    workspaceId: read("workspaceId") || null,
    principalKind: read("principalKind"),
    source: read("source"),
    schemaVersion: read("schemaVersion"),
    asOf: read("asOf"),
    backendVersion: inBody?.["backendVersion"] ?? null,
    instanceId: inBody?.["instanceId"] ?? null,
  };
  const { principalKind, source, schemaVersion, asOf } = context;
  return principalKind && source && schemaVersion && asOf ? context : null;
}

/** The first field in which body and headers disagree. */
export function crewlineContextMismatch(body: unknown, response: Answer): string | null {
  const inBody = contextIn(body);
  if (!inBody) return null;
  const disagrees = ([field, header]: [string, string]) => {
    const [one, other] = [textOrNone(inBody[field]), response.headers.get(header)];
    return one !== "" && other && one !== other;
  };
  return Object.entries(HEADERS).find(disagrees)?.[0] ?? null;
}

/** What the answers to its requests have shown. */
interface CrewlineConnection {
  known: CrewlineContextSnapshot;
}

const newConnection = (): CrewlineConnection => ({ known: { context: null, warning: null } });

let connection = newConnection();
const state = createStore<CrewlineContextSnapshot>(() => connection.known);
let rememberedToken: string | null = null;

export const currentConnection = (): CrewlineConnection => connection;

export const getCrewlineContextSnapshot = (): CrewlineContextSnapshot => ({ ...state.getState() });

/** The listener is told at once how things stand, and then after each answer. */
export function subscribeCrewlineContext(listener: (snapshot: CrewlineContextSnapshot) => void): () => void {
  const tell = () => {
    try {
      listener(getCrewlineContextSnapshot());
    } catch (error) {
      console.error("[crewline]", error);
    }
  };
  tell();
  return state.subscribe(tell);
}

/** Draws anew with each answer, since each has its own time. */
export const useCrewlineContext = (): CrewlineContextSnapshot => useStore(state);

/** Why the service's answers are no longer trusted. */
export const useCrewlineWarning = (): string | null => useStore(state, ({ warning }) => warning);

export function resetCrewlineContext(): void {
  rememberedToken = getUserToken();
  connection = newConnection();
  state.setState(connection.known, true);
}

/** Another user may have another workspace, and a renewed session may have mended what was wrong. */
export function resetContextOfOtherUser(): void {
  if (getUserToken() !== rememberedToken) resetCrewlineContext();
}

function findWarning(
  known: CrewlineContextSnapshot,
  body: unknown,
  response: Answer,
  context: CrewlineContext | null,
  isProxied: boolean,
) {
  if (known.warning) return known.warning;
  const field = crewlineContextMismatch(body, response);
  if (field)
    return `Crewline response body/header context disagreed on ${field}. Reconnect before trusting this projection.`;
  if (!context) return "Crewline response omitted workspace context. Reconnect before trusting this projection.";
  const { schemaVersion, workspaceId, principalKind, source } = context;
  if (schemaVersion !== "crewline.v1")
    return `Unsupported Crewline schema (${schemaVersion}). Reconnect after upgrading the backend/BFF.`;
  if (!workspaceId) return "Crewline could not resolve an authenticated workspace for this response.";
  if (isProxied && principalKind !== "impersonated_user")
    return `Crewline proxy returned principal ${principalKind} instead of impersonated_user.`;
  if (isProxied && source !== "qor-bff") return `Crewline proxy returned source ${source} instead of qor-bff.`;
  const session = known.context?.workspaceId;
  if (session && session !== workspaceId)
    return `Crewline workspace changed during this session (${session} → ${workspaceId}). Reconnect or sign in again.`;
  return null;
}

/**
 * Null when the answer may be trusted; the first that may not spoils all that follow, until a reset.
 * An answer that comes after the reset is judged by the connection that asked for it, and says nothing about the new one.
 */
export function checkCrewlineContext(
  body: unknown,
  response: Answer,
  isProxied: boolean,
  asking: CrewlineConnection,
): CrewlineContextError | null {
  const context = readCrewlineContext(body, response);
  const warning = findWarning(asking.known, body, response, context, isProxied);
  asking.known = warning ? { context: asking.known.context, warning } : { context, warning: null };
  if (asking === connection) state.setState(asking.known, true);
  return warning ? new CrewlineContextError(warning, context) : null;
}
