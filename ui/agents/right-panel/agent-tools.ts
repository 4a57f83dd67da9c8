/*
 * Fetches the tools and servers of an agent, turns the loosely typed answers into plain records,
 * and searches and counts them. Both parsers take their lists through one helper that lets only
 * records pass, so they can read fields without checking each entry. Searching and counting are
 * pure functions on the finished toolbox.
 */
import { type AgentConfig, adminOrUserHeaders, listOf, requestJson, stripControlChars } from "@core";
import { isRecord } from "@shared/is-record";
import { agentPath } from "../agent-header/admin-records";
import { asFields } from "../wire-values";

export interface AgentTool {
  id: string;
  name: string;
  description: string;
  handlerType: string;
  needsApproval: boolean;
  enabled: boolean;
}

export interface McpServer {
  id: string;
  name: string;
  isActive: boolean;
  transport: string;
  /**
   * The number the server reports, or the length of tools when that number is missing, zero or not
   * numeric.
   */
  toolCount: number;
  tools: { name: string; description: string }[];
}

export interface AgentToolbox {
  tools: AgentTool[];
  servers: McpServer[];
}

/**
 * Takes the first of the names whose field is not undefined. A field that is null counts as found,
 * so the names after it are not tried.
 */
const records = (answer: unknown, ...names: string[]) => {
  const fields = asFields(answer) ?? {};
  return listOf(names.map((name) => fields[name]).find((list) => list !== undefined)).filter(isRecord);
};

const parseTools = (answer: unknown): AgentTool[] =>
  records(answer, "tools").map((tool) => ({
    id: stripControlChars(tool["id"]),
    name: stripControlChars(tool["name"]),
    description: stripControlChars(tool["description"]),
    handlerType: stripControlChars(tool["handler_type"]),
    needsApproval: Boolean(tool["approval_required"]),
    enabled: Boolean(tool["enabled"]),
  }));

const parseServers = (answer: unknown): McpServer[] =>
  records(answer, "servers", "mcpServers").map((server) => {
    const { status, enabled } = server;
    const tools = records(server, "tools").map((tool) => ({
      name: stripControlChars(tool["name"]),
      description: stripControlChars(tool["description"]),
    }));
    // A status, when there is one, decides alone: status "error" with enabled true is not active.
    // The enabled flag counts only when status is null or undefined.
    return {
      id: stripControlChars(server["id"]),
      name: stripControlChars(server["name"]),
      isActive: status === undefined || status === null ? Boolean(enabled) : status === "active",
      transport: stripControlChars(server["transport"]),
      toolCount: Number(server["tool_count"]) || tools.length,
      tools,
    };
  });

/** What an agent can use. */
export async function fetchAgentToolbox(agent: Pick<AgentConfig, "id">, signal: AbortSignal): Promise<AgentToolbox> {
  const options = { signal, headers: adminOrUserHeaders(), failure: "Could not load the agent's tools." };
  // Both requests run at once under the same signal. If either fails the whole load fails, so a
  // toolbox with only one half filled is not returned.
  const [tools, servers] = await Promise.all([
    requestJson(`${agentPath(agent)}/tools`, { ...options, parse: parseTools }),
    requestJson(`${agentPath(agent)}/mcp-servers`, { ...options, parse: parseServers }),
  ]);
  return { tools, servers };
}

/** A server stays with all its tools when one of them is found. */
export function searchToolbox({ tools, servers }: AgentToolbox, query: string): AgentToolbox {
  // A query of blanks becomes empty text, which every name includes, so the whole toolbox comes
  // back.
  const wanted = query.trim().toLowerCase();
  const fits = ({ name }: { name: string }) => name.toLowerCase().includes(wanted);
  return { tools: tools.filter(fits), servers: servers.filter((server) => fits(server) || server.tools.some(fits)) };
}

export const toolTotal = ({ tools, servers }: AgentToolbox): number =>
  tools.length + servers.reduce((sum, { toolCount }) => sum + toolCount, 0);
