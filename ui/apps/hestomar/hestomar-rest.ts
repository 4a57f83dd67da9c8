import { bridge, listOf, numberOf, recordOf, sanitizeText, sharedQuery, textOf } from "@core";
import type { LocalRestRequest } from "@shared/bridge";

/** Asks Hestomar on this computer. The host adds the key, and lets through only what its dashboard needs. */
export async function askHestomar(request: LocalRestRequest): Promise<unknown> {
  const answer = await bridge()?.hestomarRest?.(request);
  if (!answer) throw new Error("Open the desktop app to use this tool.");
  if (!answer.ok) throw new Error(answer.error);
  return answer.data;
}

export interface BrowserProfile {
  id: string;
  name: string;
  status: string;
}

export interface ProxyServer {
  id: string;
  name: string;
  type: string;
  host: string;
  port: number | null;
  status: string;
}

const wordsOf = (value: unknown) => sanitizeText(value, 200);

/** Entries without an id could not be acted upon. */
const entriesOf = <T>(answer: unknown, read: (id: string, fields: Record<string, unknown>) => T): T[] =>
  listOf(answer).flatMap((entry) => {
    const fields = recordOf(entry);
    const id = textOf(fields["id"]);
    return id ? [read(id, fields)] : [];
  });

export const PROFILES = sharedQuery("hestomar profiles", async (_: "all") =>
  entriesOf(await askHestomar({ path: "/api/v1/profiles" }), (id, { name, status }): BrowserProfile => {
    return { id, name: wordsOf(name) || id, status: wordsOf(status) };
  }),
);

export const PROXIES = sharedQuery("hestomar proxies", async (_: "all") =>
  entriesOf(await askHestomar({ path: "/api/v1/proxies" }), (id, { name, type, host, port, status }): ProxyServer => {
    return {
      ...{ id, name: wordsOf(name) || id, type: wordsOf(type), host: wordsOf(host), status: wordsOf(status) },
      port: numberOf(port) ?? null,
    };
  }),
);
