/*
 * Turns untyped server answers about external agents into typed rows, check results and creation
 * results. Descriptive fields fall back to a default when they are missing or of the wrong type,
 * while ids and new credentials are required: without them a list entry is dropped and a creation
 * answer becomes null. The schemas share the normalisers and `words`, and the exported parse
 * functions are the way in.
 */
import { listOf, numberOf, recordOf, textOf } from "@core";
import { z } from "zod";

export const EXTERNAL_AGENT_READINESS_VALUES = [
  "connected",
  "needs_auth",
  "degraded",
  "offline",
  "disabled",
  "unknown",
] as const;
export type Readiness = (typeof EXTERNAL_AGENT_READINESS_VALUES)[number];

export const DELIVERY_STATUS_VALUES = [
  "dispatching",
  "accepted",
  "acceptance_unknown",
  "rejected",
  "completed",
  "failed",
  "expired",
] as const;
/**
 * `"unknown"` is added to the type only, as the fallback of `normaliseDeliveryStatus`; the
 * readiness list holds its own.
 */
export type DeliveryStatus = (typeof DELIVERY_STATUS_VALUES)[number] | "unknown";

export type Transport = "signed_webhook" | "grok_routine";

export interface LastRun {
  id: string;
  status: DeliveryStatus;
  at: string;
  updatedAt: string;
}

/** An agent that runs outside, in one channel. */
export interface ExternalAgentRow {
  agentId: string;
  slug: string;
  name: string;
  provider: string;
  protocol: string;
  transport: Transport;
  /** When the engine saw a routine use its connector. */
  connectorSeenAt: string | null;
  readiness: Readiness;
  readinessDetail: string;
  lastRun: LastRun | null;
}

/** What a test of an agent has shown. */
export interface ReadinessCheck {
  readiness: Readiness;
  detail: string;
  httpStatus?: number;
  /** Each check of a pre-flight, and whether it passed. */
  preflight?: Record<string, boolean>;
  connectorSeenAt?: string | null;
}

/**
 * Compares strictly, so `"Connected"` or a value that this list does not have ends as `"unknown"`
 * instead of passing through unchecked.
 */
export const normaliseReadiness = (value: unknown): Readiness =>
  EXTERNAL_AGENT_READINESS_VALUES.find((known) => known === value) ?? "unknown";

export const normaliseDeliveryStatus = (value: unknown): DeliveryStatus =>
  DELIVERY_STATUS_VALUES.find((known) => known === value) ?? "unknown";

/**
 * Anything but the exact string `"grok_routine"` counts as a webhook, a missing value included.
 */
export const normaliseTransport = (value: unknown): Transport =>
  value === "grok_routine" ? "grok_routine" : "signed_webhook";

/** Revoked agents stay among the others, greyed out. */
export const isRevoked = ({ readiness }: ExternalAgentRow): boolean => readiness === "disabled";

/**
 * A field built on this cannot fail its object: a number, null or a missing key gives the empty
 * string.
 */
const words = z.string().catch("");

/**
 * Only the id is required; a run without one becomes null in its row, and the row survives. An
 * empty `updatedAt` takes over `at`, so a run with `at: "T1"` alone gets `updatedAt: "T1"`.
 */
const lastRun = z
  .object({
    id: z.string().min(1),
    status: z.unknown().transform(normaliseDeliveryStatus).catch("unknown"),
    at: words,
    updatedAt: words,
  })
  .transform((run): LastRun => ({ ...run, updatedAt: run.updatedAt || run.at }));

const readiness = z.unknown().transform(normaliseReadiness).catch("unknown");
const seenAt = words.transform((at) => at || null);

/**
 * For an object, only a missing or empty `agentId` makes the parse fail; every other field has its
 * own fallback.
 */
const row = z.object({
  agentId: z.string().min(1),
  slug: words,
  name: words,
  provider: words,
  protocol: words.transform((protocol) => protocol || "webhook"),
  transport: z.unknown().transform(normaliseTransport).catch("signed_webhook"),
  connectorSeenAt: seenAt,
  readiness,
  readinessDetail: words,
  lastRun: lastRun.nullable().catch(null),
});

/**
 * A failed parse has no `data`, and `flatMap` flattens the empty array put in its place: three
 * entries of which one lacks its `agentId` give two rows, in their old order.
 */
export const parseExternalAgents = (answer: unknown): ExternalAgentRow[] =>
  listOf(recordOf(answer)["agents"]).flatMap((entry) => row.safeParse(entry).data ?? []);

/**
 * Drops what is no boolean entry by entry, so `{ a: true, b: "no" }` gives `{ a: true }`. A value
 * that is no record fails as a whole, and `parseReadinessCheck` then leaves the field out.
 */
const preflight = z
  .record(z.string(), z.unknown())
  .transform((checks) =>
    Object.fromEntries(
      Object.entries(checks).filter((entry): entry is [string, boolean] => typeof entry[1] === "boolean"),
    ),
  );

/**
 * Optional fields are spread in only when the answer has them. For `connectorSeenAt` the key
 * itself counts: present with null it yields null, absent it leaves the field out, so a caller can
 * tell "not seen" from "not told".
 */
export function parseReadinessCheck(answer: unknown): ReadinessCheck {
  const check = recordOf(answer);
  const httpStatus = numberOf(check["httpStatus"]);
  const checks = preflight.safeParse(check["preflight"]).data;
  return {
    readiness: normaliseReadiness(check["readiness"]),
    detail: textOf(check["detail"]) ?? "",
    ...(httpStatus !== undefined && { httpStatus }),
    ...(checks && { preflight: checks }),
    ...("connectorSeenAt" in check && { connectorSeenAt: textOf(check["connectorSeenAt"]) ?? null }),
  };
}

const agent = z.object({ id: z.string().min(1), slug: words, name: words });

/**
 * `binding` must be an object, but an empty one will do, since its fields have fallbacks. An empty
 * `secret` fails the whole answer.
 */
const webhookCreated = z.object({
  agent: agent.extend({ provider: words }),
  binding: z.object({ id: words, protocol: z.literal("webhook").catch("webhook"), readiness }),
  secret: z.string().min(1),
});
const grokCreated = z.object({
  agent,
  binding: z.object({ id: words, transport: z.literal("grok_routine").catch("grok_routine"), readiness }),
  replyToken: z.string().min(1),
});

export type WebhookAgentCreated = z.output<typeof webhookCreated>;
export type GrokAgentCreated = z.output<typeof grokCreated>;
/** A new agent with its credential, which no other answer holds. */
export type ExternalAgentCreated = WebhookAgentCreated | GrokAgentCreated;

/** Null for an answer without the credential: the agent may exist, but nobody can set it up. */
export const parseWebhookAgentCreated = (answer: unknown): WebhookAgentCreated | null =>
  webhookCreated.safeParse(answer).data ?? null;
export const parseGrokAgentCreated = (answer: unknown): GrokAgentCreated | null =>
  grokCreated.safeParse(answer).data ?? null;

export const parseRotatedToken = (answer: unknown): string | undefined => textOf(recordOf(answer)["replyToken"]);

/** The later of two with one slug wins. */
export const externalAgentsBySlug = (rows: readonly ExternalAgentRow[]): ReadonlyMap<string, ExternalAgentRow> =>
  new Map(rows.flatMap((agent) => (agent.slug ? [[agent.slug, agent] as const] : [])));

/** Whether a message was posted by the run of an agent that lives outside. */
export const isExternalAgentMessage = (metadata: unknown): boolean =>
  textOf(recordOf(metadata)["external_agent_run"]) !== undefined;
