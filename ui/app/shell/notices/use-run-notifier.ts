/*
 * Polls the engine's latest agent runs and passes the ones worth a notice to the bridge, with the
 * agent's name in place of its id where it is known. The hook starts this on mount through
 * `pollForNotices` and gives what that returns to React as the cleanup. `createRunPoll` builds the
 * function for one round and keeps the agents' names between rounds.
 */
import {
  adminHeaders,
  bridge,
  canActAsAdmin,
  type ExecutionSummary,
  isAgentNotifyMuted,
  listOf,
  pickRunNotices,
  recordOf,
  requestJson,
  textOf,
  updateUnseenRuns,
} from "@core";
import { useEffect } from "react";
import { pollForNotices } from "./poll-for-notices";

const FIRST_MS = 5000;
const EVERY_MS = 30_000;

/**
 * An entry without an id is dropped. One that lacks another field is kept, with an empty string
 * there.
 */
const parseRuns = (answer: unknown): ExecutionSummary[] =>
  listOf(recordOf(answer)["executions"]).flatMap((entry) => {
    const run = recordOf(entry);
    const text = (field: string) => textOf(run[field]) ?? "";
    const id = text("id");
    return id ? [{ id, agent_id: text("agent_id"), status: text("status"), created_at: text("created_at") }] : [];
  });

const parseAgentNames = (answer: unknown): Map<string, string> =>
  new Map(
    listOf(recordOf(answer)["agents"]).flatMap((entry) => {
      const agent = recordOf(entry);
      const id = textOf(agent["id"]);
      // An agent with no name goes by its slug, and one with neither by its id, so a listed agent
      // has some text to show.
      return id ? [[id, textOf(agent["name"]) ?? textOf(agent["slug"]) ?? id]] : [];
    }),
  );

function createRunPoll(isStopped: () => boolean): () => Promise<void> {
  let names: Promise<Map<string, string>> | undefined;
  const askNames = () =>
    requestJson("/api/admin/agents", { headers: adminHeaders(), parse: parseAgentNames }).catch(
      () => new Map<string, string>(),
    );

  return async () => {
    // The administrator's secret may have been entered meanwhile, or have run out.
    if (!canActAsAdmin()) return;
    const runs = await requestJson("/api/admin/executions?limit=40", { headers: adminHeaders(), parse: parseRuns });
    // Checked after each wait: a poll that was stopped meanwhile must neither update the unseen
    // runs nor notify.
    if (isStopped()) return;
    const notices = pickRunNotices(updateUnseenRuns(runs), {
      focused: document.hasFocus(),
      isMuted: isAgentNotifyMuted,
    });
    if (notices.length === 0) return;
    // The promise is kept, so the names are asked for once per poll, and not before there is a
    // notice. If the request fails, the map is empty and the agent's id stands in for the name.
    names ??= askNames();
    const nameOf = await names;
    if (isStopped()) return;
    for (const { id: traceId, agent_id, status } of notices) {
      bridge()
        ?.notifyRun?.({ traceId, agentName: nameOf.get(agent_id) ?? agent_id, status })
        .catch(() => undefined);
    }
  };
}

/** Keeps an administrator up to date on the agents' runs. */
export function useRunNotifier(): void {
  useEffect(() => pollForNotices(createRunPoll, { firstMs: FIRST_MS, everyMs: EVERY_MS }), []);
}
