/*
 * Loads, saves and shares the repository of a channel. Answers are kept in one shared query by
 * slug; a save writes its result there, and an event from the host about the channel's code tool
 * makes it load again. Components read it through useChannelWorkspace, which turns value and error
 * into a single state.
 */
import {
  bridge,
  changeShared,
  failureText,
  invalidate,
  RequestError,
  recordOf,
  requestJson,
  safePath,
  sharedQuery,
  textOf,
  useLoaded,
} from "@core";
import { useEffect } from "react";

/** The repository that a channel works on, as all its members see it. */
export interface ChannelWorkspace {
  repoUrl: string;
  /**
   * Null when no branch is named.
   */
  defaultRef: string | null;
}

export type ChannelWorkspaceState =
  | { kind: "loading" }
  | { kind: "unsupported" }
  | { kind: "error" }
  | { kind: "ready"; workspace: ChannelWorkspace | null };

const pathOf = (slug: string) => safePath`/api/channels/${slug}/workspace`;

/**
 * Only an explicit null means that no repository is set. A workspace without a URL throws, so a
 * malformed answer becomes an error and does not pass for an empty setting.
 */
function parseWorkspace(answer: unknown): ChannelWorkspace | null {
  const { workspace } = recordOf(answer);
  if (workspace === null) return null;
  const { repoUrl, defaultRef } = recordOf(workspace);
  const url = textOf(repoUrl);
  if (!url) throw new TypeError("no repository");
  return { repoUrl: url, defaultRef: textOf(defaultRef) ?? null };
}

/**
 * What the shared query can hold. Loading and error are not stored; the hook derives them.
 */
type Known = Exclude<ChannelWorkspaceState, { kind: "loading" } | { kind: "error" }>;

async function fetchWorkspace(slug: string, signal: AbortSignal): Promise<Known> {
  try {
    return { kind: "ready", workspace: await requestJson(pathOf(slug), { signal, parse: parseWorkspace }) };
  } catch (error) {
    // A 404 or 405 is taken as an engine without this endpoint and kept as a lasting answer.
    // Everything else, a broken answer included, is thrown on and shows as an error.
    const status = error instanceof RequestError ? error.status : undefined;
    if (status === 404 || status === 405) return { kind: "unsupported" };
    throw error;
  }
}

/** By the channel that it was asked for, so that no channel ever shows another one's. */
const CHANNEL_WORKSPACES = sharedQuery("channel workspaces", fetchWorkspace);

/**
 * Only a 403 has its own text; undefined leaves other statuses to the general one.
 */
const refusal = (status: number) => (status === 403 ? "Only channel admins can change the repository." : undefined);

/** Null removes it. Gives the text of a failure. */
async function saveWorkspace(slug: string, value: ChannelWorkspace | null): Promise<string | null> {
  try {
    const saved = await requestJson(pathOf(slug), {
      method: value ? "PUT" : "DELETE",
      json: value ?? {},
      refusal,
      otherwise: "Could not save the repository.",
      unanswered: "Could not reach the server. Try again.",
      parse: value ? parseWorkspace : () => null,
    });
    // Stores what the engine answered, not what was typed, so each user of this slug's entry shows
    // the saved form without loading again.
    changeShared(CHANNEL_WORKSPACES, slug, (): Known => ({ kind: "ready", workspace: saved }));
    return null;
  } catch (error) {
    return failureText(error);
  }
}

/**
 * The subscription follows the slug. Without a host, or with one that lacks onChannelEvent,
 * nothing is subscribed and loading and saving still work.
 */
export function useChannelWorkspace(slug: string) {
  const { value, error } = useLoaded(slug, CHANNEL_WORKSPACES);
  useEffect(
    () =>
      bridge()?.onChannelEvent?.((event) => {
        const { type, slug: changed, tool } = recordOf(event);
        if (type === "tool_changed" && tool === "code" && changed === slug) invalidate(CHANNEL_WORKSPACES, slug);
      }),
    [slug],
  );
  // A value goes before an error, so the error state appears only when there is nothing to show.
  const state: ChannelWorkspaceState = value ?? (error ? { kind: "error" } : { kind: "loading" });
  return { state, save: (next: ChannelWorkspace | null) => saveWorkspace(slug, next) };
}

/** Without the host, where the address is in one of the usual forms. */
export const repoShortLabel = (url: string): string => /^(?:https:\/\/[^/]+\/|git@[^:]+:)(.+)$/.exec(url)?.[1] ?? url;
