import { createHmac } from "node:crypto";
import { messageOf } from "../../src/shared/message-of";
import { elapsed } from "../core/clock";
import { callOutside } from "../core/outside-request";
import type { Engine } from "../engine";
import type { Connector, ConnectorConfig, Delivery } from "./connectors";
import { fillTemplate, inJson } from "./fill-template";

interface ConnectorRequest {
  url: string;
  method: "GET" | "POST";
  headers: Record<string, string>;
  body?: string;
}

type Api = Extract<ConnectorConfig, { type: "api" }>;
type OutboundWebhook = Extract<ConnectorConfig, { type: "outbound_webhook" }>;

/** Those of older workspaces are not sealed. */
const open = ({ sealed }: Engine, text: string): string => sealed.open(text) ?? text;

/** Tells what has happened, signed when the other side wants to know from whom it comes. */
export function webhookRequest(
  engine: Engine,
  { url, headers, bodyTemplate }: OutboundWebhook,
  secret: string | null,
  payload: object,
): ConnectorRequest {
  const body = bodyTemplate ? fillTemplate(bodyTemplate, payload, inJson) : JSON.stringify(payload);
  const signature = secret && createHmac("sha256", open(engine, secret)).update(body).digest("hex");
  const signed = signature && { "X-Webhook-Signature": `sha256=${signature}` };
  return { url, method: "POST", headers: { ...headers, ...signed }, body };
}

function credentialHeaders({ authType }: Api, value: string): Record<string, string> {
  if (authType === "none") return {};
  if (authType === "bearer") return { Authorization: `Bearer ${value}` };
  if (authType === "basic") return { Authorization: `Basic ${Buffer.from(value).toString("base64")}` };
  const [name = "", ...rest] = value.split(":");
  return { [name.trim()]: rest.join(":").trim() };
}

/** Asks an interface for something below its address, with the credential that the channel has for it. */
export function apiRequest(engine: Engine, config: Api, path = ""): ConnectorRequest {
  const { baseUrl, defaultHeaders, authValue } = config;
  const credential = authValue ? credentialHeaders(config, open(engine, authValue)) : {};
  const base = `${baseUrl.replace(/\/+$/, "")}/`;
  const url = path ? base + path.replace(/^\/+/, "") : baseUrl;
  // Agents say the path, and ".." would lead out of what was lent to them.
  if (path && !new URL(url).href.startsWith(new URL(base).href))
    throw new Error("This leads out of the connector's address.");
  return { url, method: "GET", headers: { ...defaultHeaders, ...credential } };
}

/** What agents read of an interface's answer. Nobody reads those to webhooks. */
const longestAnswer = 10_000;

export type Attempt = Omit<Delivery, "id" | "created_at">;

/** How it went, for the connector's log, and the beginning of what the other side said. */
export async function sendRequest(
  { letThrough }: Engine,
  { url, ...request }: ConnectorRequest,
): Promise<{ attempt: Attempt; text: string }> {
  const begun = elapsed();
  const told = { direction: "outbound", method: request.method } as const;
  try {
    const { status, text } = await callOutside(url, { ...request, letThrough, enough: longestAnswer });
    const isGood = status >= 200 && status < 300;
    const outcome = { status_code: status, duration_ms: elapsed() - begun };
    const error = { status: "failed", error: `The other side answered ${status}.` } as const;
    return { attempt: { ...told, ...outcome, ...(isGood ? { status: "success" } : error) }, text };
  } catch (error) {
    const reason = messageOf(error).slice(0, 300);
    return { attempt: { ...told, status: "failed", duration_ms: elapsed() - begun, error: reason }, text: "" };
  }
}

export const isApi = (connector: Connector): connector is Connector & { config: Api } =>
  connector.config.type === "api";
