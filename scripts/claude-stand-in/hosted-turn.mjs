// What a turn of a hosted agent needs: its conversation's file, and the workspace tools behind the engine.
import { appendFileSync, existsSync, mkdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";

/** Without a folder of its own it remembers nothing: the real tool's conversations are not its to touch. */
export function openTranscript(session) {
  const folder = process.env.CLAUDE_CONFIG_DIR;
  const file =
    folder && session && join(folder, "projects", process.cwd().replace(/[^A-Za-z0-9]/g, "-"), `${session}.jsonl`);
  const exists = () => Boolean(file) && existsSync(file);
  return {
    exists,
    turns: () => (exists() ? readFileSync(file, "utf8").split("\n").length - 1 : 0),
    add(turn) {
      if (!file) return;
      mkdirSync(dirname(file), { recursive: true });
      appendFileSync(file, `${JSON.stringify(turn)}\n`);
    },
  };
}

/** One call of a tool server over HTTP, whose name stands in the tool's: "mcp__<server>__<tool>". */
export async function callWorkspaceTool({ mcpServers }, tool, input) {
  const [, alias, name] = /^mcp__(.+?)__(.+)$/.exec(tool) ?? [];
  const server = mcpServers[alias];
  if (!server) return `There is no server for ${tool}. `;
  const call = async (id, method, params) => {
    const response = await fetch(server.url, {
      method: "POST",
      headers: { ...server.headers, "content-type": "application/json", accept: "application/json, text/event-stream" },
      body: JSON.stringify({ jsonrpc: "2.0", id, method, params }),
    });
    if (!response.ok) throw new Error(`the tool server answered ${response.status}`);
    return (await response.json()).result;
  };
  const client = { protocolVersion: "2025-06-18", capabilities: {}, clientInfo: { name: "stand-in", version: "0" } };
  await call(1, "initialize", client);
  const { content } = await call(2, "tools/call", { name, arguments: input });
  return content.map((block) => block.text ?? "").join("\n");
}
