import { cutText, listOf, recordOf, textOf } from "@core";
import type { FlowNode } from "../model";

/** What a workflow does when nobody watches: one line for each kind of writing, one for each address. */
export interface FlowDisclosure {
  writes: readonly string[];
  egress: readonly string[];
}

export const DISCLOSURE_LINE_MAX = 200;
export const DISCLOSURE_LINES_MAX = 50;

type Data = Readonly<Record<string, unknown>>;

const POSTS = "Posts a message to a channel";

function egressLine(data: Data): string {
  const method = (textOf(data["method"]) || "GET").toUpperCase();
  return `${method} ${textOf(data["url"])?.trim() || "(URL set at run time)"}`;
}

/** The line with what the node names, or the one for a node that names nothing. */
const named = (data: Data, key: string, line: string, otherwise: string) => {
  const name = textOf(data[key]);
  return name ? `${line}${name}` : otherwise;
};

const WRITES: Readonly<Record<string, (data: Data) => string | null>> = {
  post_message: () => POSTS,
  ask_user: (data) => (textOf(data["channel_id"])?.trim() ? POSTS : null),
  create_task: (data) => named(data, "title", "Creates a task: ", "Creates a task"),
  delegate: (data) => named(data, "child_agent_id", "Delegates to agent ", "Delegates to another agent"),
  tool_call: (data) => named(data, "tool_name", "Calls tool ", "Calls a tool"),
  claude_code: () => "Starts a Claude Code session",
  run_loop: () => "Runs a Wendrel",
  handoff: () => "Hands the conversation off to a human (records a message and may notify Slack)",
};

const requestsOf = ({ type, data }: FlowNode): Data[] => {
  if (type === "http_request") return [recordOf(data)];
  if (type !== "parallel") return [];
  return listOf(recordOf(data)["branches"])
    .map(recordOf)
    .filter((branch) => branch["type"] === "http_request");
};

/** All that a workflow does to others, whole: whoever agrees to it must be able to read it. */
export function buildFlowDisclosure(nodes: readonly FlowNode[] = []): FlowDisclosure {
  const writes = nodes.flatMap(({ type, data }) =>
    Object.hasOwn(WRITES, type) ? (WRITES[type]?.(recordOf(data)) ?? []) : [],
  );
  return { writes: [...new Set(writes)], egress: [...new Set(nodes.flatMap(requestsOf).map(egressLine))] };
}

const cutLine = (line: string) =>
  line.length > DISCLOSURE_LINE_MAX ? `${cutText(line, DISCLOSURE_LINE_MAX - 1)}…` : line;

const cutLines = (lines: readonly string[]) => [...new Set(lines.map(cutLine))].slice(0, DISCLOSURE_LINES_MAX);

/** As the engine keeps it with the consent. */
export const sentDisclosure = ({ writes, egress }: FlowDisclosure): FlowDisclosure => ({
  writes: cutLines(writes),
  egress: cutLines(egress),
});
