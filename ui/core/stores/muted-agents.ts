import { readStoredTexts, writeStoredJson } from "../session";

/** Agents whose runs raise no notice on this device, by id. */
export const MUTED_AGENTS_KEY = "qor.notify.mutedAgents";

export const isAgentNotifyMuted = (agentId: string): boolean => readStoredTexts(MUTED_AGENTS_KEY).includes(agentId);

/** False when the device did not keep it. */
export function setAgentNotifyMuted(agentId: string, muted: boolean): boolean {
  const others = readStoredTexts(MUTED_AGENTS_KEY).filter((id) => id !== agentId);
  return writeStoredJson(MUTED_AGENTS_KEY, muted ? [...others, agentId] : others);
}
