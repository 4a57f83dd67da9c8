/*
 * Sends the administrators' Slack bridge requests and gives back a BridgeResult for each. The
 * calls share slackBridgeRequest, which turns a refusal inside a good answer into a failed result.
 * Callers therefore need to look at the result's ok and not at the body's.
 */
import { recordOf, safePath, textOf } from "@core";
import { type BridgeDeps, type BridgeRequest, type BridgeResult, bridgeRequest } from "./bridge-request";
import type { SlackSyncMode } from "./slack";

export interface NewSlackMapping {
  slackChannelId: string;
  slackChannelName?: string;
  qorChannelId: string;
  syncMode: SlackSyncMode;
}

/** What comes from Slack itself can be a refusal under a good status. */
async function slackBridgeRequest(deps: BridgeDeps, path: string, request: BridgeRequest = {}): Promise<BridgeResult> {
  const result = await bridgeRequest(deps, path, { notFound: "Not found.", ...request });
  if (!result.ok) return result;
  const { ok, error } = recordOf(result.body);
  // An explicit false is needed: a body without ok, such as a plain list, passes unchanged. { ok:
  // false, error: "not_in_channel" } becomes a failure with that error, and one without a text
  // gets the general message.
  return ok === false ? { ok, status: 200, error: textOf(error) ?? "Request failed (200)" } : result;
}

export const slackBotsClient = {
  list: (deps: BridgeDeps) => slackBridgeRequest(deps, "/api/admin/slack-bots"),
  mappings: (deps: BridgeDeps, bot: string) =>
    slackBridgeRequest(deps, safePath`/api/admin/slack-bots/${bot}/channels`),
  map: (deps: BridgeDeps, bot: string, json: NewSlackMapping) =>
    slackBridgeRequest(deps, safePath`/api/admin/slack-bots/${bot}/channels`, { method: "POST", json }),
  unmap: (deps: BridgeDeps, bot: string, mapping: string) =>
    slackBridgeRequest(deps, safePath`/api/admin/slack-bots/${bot}/channels/${mapping}`, { method: "DELETE" }),
  test: (deps: BridgeDeps, bot: string, channelId: string) =>
    slackBridgeRequest(deps, safePath`/api/admin/slack-bots/${bot}/test`, {
      method: "POST",
      json: { channelId, message: "Tamberlyn is connected to this Slack channel." },
    }),
};
