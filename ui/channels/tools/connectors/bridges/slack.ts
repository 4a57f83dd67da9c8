/*
 * Turns untyped Slack bridge answers into rows the panels can show, and reads a channel id from
 * pasted text. Entries without an id are dropped, while other gaps are filled with null or a
 * default. The list of sync modes gives both the choices on screen and the type of what may be
 * sent.
 */
import { listOf, recordOf, textOf } from "@core";

export interface SlackBot {
  id: string;
  workspace: string;
  status: string;
  agentName: string | null;
}

export function parseSlackBots(answer: unknown): SlackBot[] {
  return listOf(recordOf(answer)["bots"]).flatMap((entry) => {
    const { id: given, workspace_name, workspace_id, status: state, agent_name } = recordOf(entry);
    const id = textOf(given);
    const status = textOf(state) ?? "active";
    // The empty array makes flatMap leave the entry out. A missing status has already become
    // "active" and so stays.
    if (!id || status === "revoked") return [];
    const workspace = textOf(workspace_name) ?? textOf(workspace_id) ?? "Slack workspace";
    return { id, workspace, status, agentName: textOf(agent_name) ?? null };
  });
}

export interface SlackChannelMapping {
  id: string;
  slackChannelId: string;
  slackChannelName: string | null;
  agentId: string | null;
  /**
   * A plain string and not SlackSyncMode, because the parser lets modes through that the list does
   * not know.
   */
  syncMode: string;
}

/** A bot has channels in many of ours: only this one's stay. */
export function parseSlackChannelMappings(answer: unknown, channelId: string): SlackChannelMapping[] {
  return listOf(recordOf(answer)["channels"]).flatMap((entry) => {
    const mapping = recordOf(entry);
    const id = textOf(mapping["id"]);
    if (!id || mapping["qor_channel_id"] !== channelId) return [];
    return {
      id,
      slackChannelId: textOf(mapping["slack_channel_id"]) ?? "",
      slackChannelName: textOf(mapping["slack_channel_name"]) ?? null,
      agentId: textOf(mapping["agent_id"]) ?? null,
      syncMode: textOf(mapping["sync_mode"]) ?? "bidirectional",
    };
  });
}

export const SLACK_SYNC_MODES = [
  { value: "bidirectional", label: "Both ways" },
  { value: "slack_to_qor", label: "Slack → this channel" },
  { value: "qor_to_slack", label: "This channel → Slack" },
] as const;
export type SlackSyncMode = (typeof SLACK_SYNC_MODES)[number]["value"];

/** The id in a pasted link of a channel or message, or the id alone. */
export function parseSlackChannelId(text: string): string | null {
  const given = text.trim();
  // "…/archives/C0123ABCD/p17" yields C0123ABCD. Without such a path the whole text is taken as
  // the id, so the test below must check it from end to end: "#ops" and "c0123abcd" both give
  // null.
  const id = /\/archives\/([CG][A-Z0-9]{6,})/.exec(given)?.[1] ?? given;
  return /^[CG][A-Z0-9]{6,}$/.test(id) ? id : null;
}
