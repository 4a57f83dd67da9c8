import {
  type AgentConfig,
  adminOrUserHeaders,
  fetchWithTimeout,
  listOf,
  safePath,
  stripControlChars,
  useLoaded,
} from "@core";
import { isRecord } from "@shared/is-record";
import { asFields, type Fields } from "../wire-values";

export const adminLoadErrorText = (status: number | undefined, fallback: string): string =>
  status === 401 ? "Your admin session expired — please sign in again." : fallback;

async function fetchAdminRecord(url: string, signal: AbortSignal, fallback: string): Promise<Fields> {
  const response = await fetchWithTimeout(url, { headers: adminOrUserHeaders(), signal }).catch(() => null);
  const record = response?.ok ? asFields(await response.json().catch(() => null)) : null;
  if (!record) throw new Error(adminLoadErrorText(response?.status, fallback));
  return record;
}

export const agentPath = ({ id }: Pick<AgentConfig, "id">): string => safePath`/api/admin/agents/${id}`;

/** The agent's whole record with its prompt blocks. */
export const useAgentSettingsBundle = (agentId: string) =>
  useLoaded(agentId, async (id, signal) => {
    const answer = await fetchAdminRecord(agentPath({ id }), signal, "Failed to load agent settings");
    return { agent: asFields(answer["agent"]) ?? {}, blocks: listOf(answer["blocks"]).filter(isRecord) };
  });

/** A list of what belongs to an agent. The first of the names that the answer has holds it. */
export const useAdminList = (url: string, ...names: string[]) =>
  useLoaded(url, async (path, signal) => {
    const answer = await fetchAdminRecord(path, signal, "Failed to load");
    return listOf(names.map((name) => answer[name]).find((list) => list !== undefined)).filter(isRecord);
  });

/** A field of such a record as it is shown. */
export const shown = (value: unknown): string => stripControlChars(value);
