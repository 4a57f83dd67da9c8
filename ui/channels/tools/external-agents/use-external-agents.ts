import { useLoaded } from "@core";
import { useCallback, useMemo } from "react";
import { credentialChangeError, revokeExternalAgentError, testExternalAgentError } from "./agent-failures";
import { buildRoutineUpdateBody, type RoutineUpdate } from "./agent-rules";
import { askExternalAgents, EXTERNAL_AGENTS, externalAgentsPath } from "./agents-client";
import { type ExternalAgentRow, externalAgentsBySlug, parseRotatedToken } from "./external-agent";

/** A new token, or why there is none. */
export type RotatedToken = { token: string } | { error: string };

export interface ExternalAgents {
  /** Revoked ones too. */
  rows: readonly ExternalAgentRow[];
  bySlug: ReadonlyMap<string, ExternalAgentRow>;
  /** The first load has ended, well or badly. */
  loaded: boolean;
  reload: () => Promise<void>;
  /** These give nothing when it worked, or why it did not. */
  revoke: (agentId: string) => Promise<string | undefined>;
  test: (agentId: string) => Promise<string | undefined>;
  updateRoutine: (agentId: string, values: RoutineUpdate) => Promise<string | undefined>;
  rotateToken: (agentId: string) => Promise<RotatedToken>;
}

const NO_CHANNEL = "No channel.";
const NONE: readonly ExternalAgentRow[] = [];

/** The agents of a channel that live outside, and what can be done with them. */
export function useExternalAgents(slug: string): ExternalAgents {
  const { value, error, reload: load } = useLoaded(slug || null, EXTERNAL_AGENTS);
  const rows = value ?? NONE;
  const bySlug = useMemo(() => externalAgentsBySlug(rows), [rows]);
  const reload = useCallback(() => load(), [load]);

  const acts = useMemo(() => {
    const ask = async (
      method: "POST" | "PUT" | "DELETE",
      [agentId, action]: [string, string?],
      failure: (status: number, body: unknown) => { message: string },
      json?: object,
    ) => {
      if (!slug) return NO_CHANNEL;
      const { ok, status, body } = await askExternalAgents(method, externalAgentsPath(slug, agentId, action), json);
      // Somebody else may have revoked or removed it.
      if (ok || status === 404 || status === 409) await reload();
      if (!ok) return failure(status, body).message;
      return undefined;
    };
    return {
      revoke: (agentId: string) => ask("DELETE", [agentId], revokeExternalAgentError),
      test: (agentId: string) => ask("POST", [agentId, "test"], testExternalAgentError),
      updateRoutine: (agentId: string, values: RoutineUpdate) =>
        ask("PUT", [agentId, "routine"], credentialChangeError, buildRoutineUpdateBody(values)),
      async rotateToken(agentId: string): Promise<RotatedToken> {
        if (!slug) return { error: NO_CHANNEL };
        const path = externalAgentsPath(slug, agentId, "rotate-token");
        const { ok, status, body } = await askExternalAgents("POST", path);
        // Without an answer nobody knows whether the old token is dead already.
        if (!ok && status) {
          if (status === 404 || status === 409) void reload();
          return { error: credentialChangeError(status, body).message };
        }
        const token = parseRotatedToken(body);
        if (!token) return { error: "The server did not return a new token. The old token may still work; try again." };
        // The old token is dead: the new one is shown whatever becomes of the list.
        void reload();
        return { token };
      },
    };
  }, [slug, reload]);

  return { rows, bySlug, loaded: !slug || value !== undefined || error !== null, reload, ...acts };
}
