/*
 * Turns the engine's untyped answers about connectors into typed values, and holds the kinds and
 * events there are to choose from. A list goes entry by entry through a zod schema: many fields
 * fall back when their value has the wrong type, while an entry without a usable id is dropped.
 * The client passes these functions along as parsers, and uses testOutcome for the body of a
 * failed answer as well.
 */
import { API_BASE_FOR_OTHERS, listOf, recordOf, textOf } from "@core";
import { ArrowDownLeft, ArrowUpRight, Cable } from "lucide-react";
import { z } from "zod";

/** What joins a channel to a system outside, in the order in which they are offered. */
export const CONNECTOR_KINDS = [
  { value: "inbound_webhook", label: "Inbound Webhook", icon: ArrowDownLeft },
  { value: "api", label: "API Connector", icon: Cable },
  { value: "outbound_webhook", label: "Outbound Webhook", icon: ArrowUpRight },
] as const;

export type ConnectorType = (typeof CONNECTOR_KINDS)[number]["value"];

/**
 * An unknown type gets the second entry, so a row has an icon and a label in any case: "pigeon"
 * shows as API Connector.
 */
export const connectorKind = (type: string) =>
  CONNECTOR_KINDS.find(({ value }) => value === type) ?? CONNECTOR_KINDS[1];

/** What an outbound webhook can tell of. */
export const OUTBOUND_WEBHOOK_EVENTS = [
  { value: "post_message", label: "New message" },
  { value: "on_agent_respond", label: "Agent responded" },
  { value: "on_task_created", label: "Task created" },
  { value: "on_task_completed", label: "Task completed" },
  { value: "on_task_failed", label: "Task failed" },
] as const;

/** The engine keeps the settings as a text. One that can't be read costs its details, not the whole list. */
function readConfig(text: unknown): Record<string, unknown> {
  try {
    return recordOf(JSON.parse(textOf(text) ?? "{}"));
  } catch {
    return {};
  }
}

/**
 * An entry fails on a missing or empty id, not on a wrong name or count. enabled goes by
 * truthiness, so the engine's 1 and 0 become true and false.
 */
const connector = z.object({
  id: z.string().min(1),
  name: z.string().catch(""),
  type: z.string().catch(""),
  config: z.unknown().transform(readConfig),
  enabled: z.unknown().transform(Boolean),
  channel_id: z.string().catch(""),
  success_count: z.number().catch(0),
  error_count: z.number().catch(0),
  last_used_at: z.string().nullish().catch(null),
});
export type Connector = z.infer<typeof connector>;

/**
 * A failed entry has no data, and flatMap lets the empty array vanish, so one bad entry does not
 * cost the others.
 */
export const parseConnectors = (answer: unknown): Connector[] =>
  listOf(recordOf(answer)["connectors"]).flatMap((entry) => connector.safeParse(entry).data ?? []);

/** Where outside systems send to, without the token that they need besides. */
export const inboundAddress = ({ channel_id, id }: Connector): string =>
  `${API_BASE_FOR_OTHERS}/api/channels/webhook/${channel_id}/${id}`;

const count = z.number().catch(0);
const logEntry = z.object({
  id: z.string(),
  status: z.string().catch(""),
  direction: z.string().catch(""),
  method: z.string().nullish().catch(null),
  status_code: z.number().nullish().catch(null),
  duration_ms: z.number().nullish().catch(null),
  error: z.string().nullish().catch(null),
  created_at: z.string().catch(""),
});
const logStats = z.object({
  total: count,
  success_count: count,
  failed_count: count,
  avg_duration_ms: z.number().nullish().catch(null),
});

export type ConnectorLogEntry = z.infer<typeof logEntry>;

/**
 * The stats are undefined as a whole if they aren't an object; within one, a missing count becomes
 * 0.
 */
export function parseConnectorLogs(answer: unknown) {
  const { logs, stats } = recordOf(answer);
  return {
    logs: listOf(logs).flatMap((entry) => logEntry.safeParse(entry).data ?? []),
    stats: logStats.safeParse(stats).data,
  };
}
export type ConnectorLogs = ReturnType<typeof parseConnectorLogs>;

/** What a new connector is given this one time. */
export function parseCreatedConnector(answer: unknown) {
  // The id may stand at the top or within connector; the top one wins.
  const created = recordOf(answer);
  const path = textOf(created["webhookUrl"]);
  const token = textOf(created["token"]);
  return {
    id: textOf(created["id"]) ?? textOf(recordOf(created["connector"])["id"]),
    secret: textOf(created["secret"]),
    /** The whole address for outside systems, with its token. */
    address: path && token ? `${API_BASE_FOR_OTHERS}${path}?token=${encodeURIComponent(token)}` : undefined,
  };
}
export type CreatedConnector = ReturnType<typeof parseCreatedConnector>;

export interface TestOutcome {
  isGood: boolean;
  text: string;
}

export function testOutcome(answer: unknown): TestOutcome {
  const { ok, status, durationMs, webhookUrl, error } = recordOf(answer);
  // Nothing but a literal true is a success, so { ok: "yes" } gives "Failed: Unknown error".
  if (ok !== true) return { isGood: false, text: `Failed: ${textOf(error) ?? "Unknown error"}` };
  // Each fact brings its own leading space and is left out when falsy: status 200 and 171 ms give
  // "OK (200) 171ms", while a duration of 0 goes unsaid.
  const facts = [
    status ? ` (${status})` : "",
    durationMs ? ` ${durationMs}ms` : "",
    webhookUrl ? ` URL: ${webhookUrl}` : "",
  ];
  return { isGood: true, text: `OK${facts.join("")}` };
}
