/*
 * Reads a channel's hooks and their recent logs from the server, retries a hook, and switches one
 * on or off. Answers are taken apart field by field and given defaults, so callers get complete
 * records even from a partial answer. Paths are built in one place from slug and id, and the logs
 * are shared through a query that is declared fresh forever.
 */
import { listOf, numberOf, recordOf, requestJson, safePath, sharedQuery, textOf } from "@core";

/** What an event of the channel sets off. */
export interface ChannelHook {
  id: string;
  name: string;
  event: string;
  action_type: string;
  /**
   * Taken from the truthiness of the answer, so 1 counts as on, and 0 or a missing field as off.
   */
  enabled: boolean;
}

export interface HookLogEntry {
  id: string;
  /** "success", "failed" or another. */
  status: string;
  event: string;
  duration_ms: number;
  error?: string;
  created_at: string;
}

export interface ChannelHookLogs {
  logs: HookLogEntry[];
  /**
   * Undefined when the server sends no stats, so that unknown numbers can be told from real zeros.
   */
  stats?: { total: number; succeeded: number; failed: number; skipped: number; averageMs?: number };
}

const LOG_ENTRIES = 20;
export const channelHooksPath = (slug: string): string => safePath`/api/channels/${slug}/hooks`;
/**
 * The tag is given slug and id as separate values, so neither should be encoded beforehand.
 */
const hookPath = (slug: string, id: string) => safePath`/api/channels/${slug}/hooks/${id}`;
const words = (value: unknown) => textOf(value) ?? "";
const count = (value: unknown) => numberOf(value) ?? 0;

export const loadChannelHooks = (slug: string): Promise<ChannelHook[]> =>
  requestJson(channelHooksPath(slug), {
    parse: (answer) =>
      listOf(recordOf(answer)["hooks"]).flatMap((entry) => {
        const { id, name, event, action_type, enabled } = recordOf(entry);
        // Without a string id the hook could be neither switched nor retried, so the entry is left
        // out. Other missing fields become empty text.
        if (typeof id !== "string") return [];
        return {
          id,
          ...{ name: words(name), event: words(event), action_type: words(action_type), enabled: Boolean(enabled) },
        };
      }),
  });

function parseLogs(answer: unknown): ChannelHookLogs {
  const { logs, stats } = recordOf(answer);
  const { total, success_count, failed_count, skipped_count, avg_duration_ms } = recordOf(stats);
  return {
    logs: listOf(logs).map((entry, index) => {
      // An entry without an id is kept, unlike a hook, and named by its position: the first
      // becomes "0". Such an id holds only within this one answer.
      const { id, status, event, duration_ms, error, created_at } = recordOf(entry);
      return {
        ...{ id: textOf(id) ?? String(index), status: words(status), event: words(event) },
        ...{ duration_ms: count(duration_ms), error: textOf(error), created_at: words(created_at) },
      };
    }),
    stats: stats
      ? {
          ...{ total: count(total), succeeded: count(success_count), failed: count(failed_count) },
          ...{ skipped: count(skipped_count), averageMs: numberOf(avg_duration_ms) },
        }
      : undefined,
  };
}

/** Kept while the configuration is open, whichever of its tabs. */
export const HOOK_LOGS = sharedQuery(
  "channel-hook-logs",
  ({ slug, id }: { slug: string; id: string }) =>
    requestJson(`${hookPath(slug, id)}/logs?limit=${LOG_ENTRIES}`, { parse: parseLogs }),
  { freshMs: Number.POSITIVE_INFINITY },
);

/**
 * Nothing here reloads HOOK_LOGS, so a caller that wants to show the new attempt has to see to
 * that.
 */
export const retryHook = (slug: string, id: string): Promise<unknown> =>
  requestJson(`${hookPath(slug, id)}/retry`, { method: "POST" });

const NOT_SET = "Could not update the automation.";

/** Pauses or resumes what an event of the channel sets off. */
export async function setChannelHookEnabled(slug: string, hookId: string, enabled: boolean): Promise<void> {
  await requestJson(hookPath(slug, hookId), {
    method: "PUT",
    json: { enabled },
    // Only a 403 gets its own words; other refusals read the same as no answer at all.
    refusal: (status) => (status === 403 ? "Only channel admins can pause or resume this." : NOT_SET),
    unanswered: NOT_SET,
  });
}
