import { failureText, RequestError, recordOf, requestJson, safePath, sharedQuery, textOf } from "@core";
import {
  type ConnectorType,
  type CreatedConnector,
  parseConnectorLogs,
  parseConnectors,
  parseCreatedConnector,
  type TestOutcome,
  testOutcome,
} from "./connector";

export interface NewConnector {
  name: string;
  type: ConnectorType;
  config: object;
  /** Whether what an outbound webhook sends is signed. */
  sign?: boolean;
}

/** Of a channel, by its slug. */
export const CONNECTORS = sharedQuery("connectors", (slug: string, signal) =>
  requestJson(safePath`/api/channels/${slug}/connectors`, { signal, parse: parseConnectors }),
);

/** `refused` is said of a refusal that gives no reason, with its status. */
export async function createConnector(
  slug: string,
  json: NewConnector,
  refused = "Failed to create connector",
): Promise<CreatedConnector> {
  const answer = await requestJson(safePath`/api/channels/${slug}/connectors`, {
    method: "POST",
    makesOne: true,
    json,
    refusal: (status, body) => textOf(recordOf(body)["error"]) ?? `${refused} (HTTP ${status})`,
  });
  return parseCreatedConnector(answer);
}

export const switchConnector = (slug: string, id: string, enabled: boolean) =>
  requestJson(safePath`/api/channels/${slug}/connectors/${id}`, { method: "PUT", json: { enabled } });

export const deleteConnector = (slug: string, id: string) =>
  requestJson(safePath`/api/channels/${slug}/connectors/${id}`, { method: "DELETE" });

export const fetchConnectorLogs = (slug: string, id: string, signal?: AbortSignal) =>
  requestJson(safePath`/api/channels/${slug}/connectors/${id}/logs?limit=20`, { signal, parse: parseConnectorLogs });

/** Tells how a test went. What the answer says counts, whatever its status. */
export async function testConnector(slug: string, id: string): Promise<TestOutcome> {
  try {
    const path = safePath`/api/channels/${slug}/connectors/${id}/test`;
    return await requestJson(path, { method: "POST", parse: testOutcome });
  } catch (error) {
    if (error instanceof RequestError && error.body) return testOutcome(error.body);
    return { isGood: false, text: failureText(error) };
  }
}
