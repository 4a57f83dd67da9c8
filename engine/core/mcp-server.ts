import type { FastifyReply, FastifyRequest } from "fastify";
import { z } from "zod";

/** A tool as an outside program sees and calls it. */
export interface ServedTool {
  name: string;
  description: string;
  inputSchema: object;
  call(args: unknown): unknown;
}

/** What a tool answers when it could not do what it was asked; anything else that it throws is a fault. */
export class ToolFailure extends Error {}

const request = z.object({
  id: z.union([z.string(), z.number()]).optional(),
  method: z.string(),
  params: z.looseObject({}).default({}),
});

/** Answers one request of the Model Context Protocol over HTTP. */
export async function serveTools(http: FastifyRequest, reply: FastifyReply, serverName: string, tools: ServedTool[]) {
  const { success, data: call } = request.safeParse(http.body);
  if (!success) return { jsonrpc: "2.0", id: null, error: { code: -32600, message: "This is no request." } };
  if (call.id === undefined) return reply.code(202).send();
  const answer = (result: object) => ({ jsonrpc: "2.0", id: call.id, result });
  const refuse = (code: number, message: string) => ({ jsonrpc: "2.0", id: call.id, error: { code, message } });
  switch (call.method) {
    case "initialize":
      return answer({
        protocolVersion: z.string().catch("2025-06-18").parse(call.params.protocolVersion),
        capabilities: { tools: {} },
        serverInfo: { name: serverName, version: "1.0.0" },
      });
    case "ping":
      return answer({});
    case "tools/list":
      return answer({ tools: tools.map(({ call: _, ...tool }) => tool) });
    case "tools/call": {
      const tool = tools.find(({ name }) => name === call.params.name);
      if (!tool) return refuse(-32602, "There is no such tool.");
      try {
        const result = await tool.call(call.params.arguments);
        return answer({ content: [{ type: "text", text: JSON.stringify(result, null, 2) ?? "" }] });
      } catch (error) {
        if (!(error instanceof ToolFailure)) throw error;
        return answer({ content: [{ type: "text", text: error.message }], isError: true });
      }
    }
    default:
      return refuse(-32601, `There is no method ${call.method}.`);
  }
}
