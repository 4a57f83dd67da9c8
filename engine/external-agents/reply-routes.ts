/*
 * Lets agents outside answer the requests they were sent, through a signed POST for webhooks or an
 * MCP endpoint with a bearer token for routines. On both ways a first function finds out which
 * agent is calling and refuses strangers, and its result is handed to the handler. Both then end
 * in the same answer call of the deliveries, with the agent, the run id and the reply. No state is
 * kept here; agents and their credentials are looked up anew on each request.
 */
import { z } from "zod";
import { type Api, type Asked, bearerOf } from "../core/api";
import { type ServedTool, serveTools, ToolFailure } from "../core/mcp-server";
import { hashOfKey } from "../core/passwords";
import { Refusal } from "../core/refusal";
import { sentText } from "../core/server";
import type { Engine } from "../engine";
import type { Reply } from "./deliveries";
import { type ExternalAgent, refuse } from "./external-agent";
import { checkSigned } from "./signature";

const longestRoutineReply = 4000;

/**
 * Null counts as absent for text and error, but a blank string fails the whole shape, even if the
 * other field is good.
 */
const callback = z.object({
  run_id: z.string(),
  text: z.string().trim().min(1).nullish(),
  error: z.string().trim().min(1).nullish(),
});

/** The doors through which agents from outside answer. */
export function registerReplies(api: Api, engine: Engine): void {
  const { externalAgents, agents } = engine;

  const signerOf = ({ params }: Asked<"/:agent">) => {
    const external = externalAgents.all.get(params.agent);
    // Its members' list says the same, and whoever runs the agent wants to know why nothing arrives any more.
    if (external?.status === "revoked") throw refuse("binding_revoked");
    const secret = externalAgents.secretOf(params.agent);
    // An id that doesn't exist gets the same refusal as a wrong signature, so the answer doesn't
    // tell the two apart.
    if (!external || secret === null) throw refuse("invalid_signature");
    return { id: external.id, external, secret };
  };

  api.program("POST /external-agents/:agent/replies", signerOf, ({ request }, { external, secret }) => {
    // The signature covers the exact text, so it is checked against that and not the parsed body:
    // writing the JSON out again could change its spacing and so the digest.
    const check = checkSigned(secret, request.headers, sentText(request));
    if (check !== "signed") throw refuse(check === "stale" ? "stale_timestamp" : "invalid_signature");
    const { data } = callback.safeParse(request.body);
    // Text wins where a body holds both. A body with a run_id but neither of them leaves null and
    // is refused below.
    const reply: Reply | null = data?.text ? { text: data.text } : data?.error ? { error: data.error } : null;
    if (!data || !reply) throw refuse("invalid_reply");
    return externalAgents.deliveries.answer(external, data.run_id, reply);
  });

  // The tools are built around the agent that the token belongs to, so a caller names only the run
  // and can't answer as another agent.
  const toolsOf = (external: ExternalAgent): ServedTool[] => [
    {
      name: "qor_whoami",
      description: "Tells which bot this connector answers for",
      inputSchema: z.toJSONSchema(z.object({})),
      call() {
        const agent = agents.find(external.id);
        return { agent_id: external.id, slug: agent?.slug, name: agent?.name };
      },
    },
    {
      name: "qor_reply",
      description: "Answers a request in the channel that it came from. Once for each run.",
      inputSchema: z.toJSONSchema(routineReply),
      call(args) {
        const { success, data } = routineReply.safeParse(args);
        if (!success)
          throw new ToolFailure(`Give run_id, and the answer as text of up to ${longestRoutineReply} characters.`);
        try {
          return externalAgents.deliveries.answer(external, data.run_id, { text: data.text });
        } catch (error) {
          // A Refusal thrown by the answer becomes a ToolFailure with the same message; other
          // errors go on unchanged.
          throw error instanceof Refusal ? new ToolFailure(error.message) : error;
        }
      },
    },
  ];

  const routineOf = ({ request }: Asked): ExternalAgent => {
    // Only the hash of a token is stored, so the one presented is hashed and looked up. Rotating
    // replaces the hash, which ends the old token at once; revoking sets it to null, which no SQL
    // comparison with = matches.
    const tokenHash = hashOfKey(bearerOf(request));
    const [external] = externalAgents.all.find(
      "external_agents_by_token",
      "data ->> 'reply_token_hash' = ?",
      tokenHash,
    );
    if (!external) throw refuse("invalid_token");
    return external;
  };

  api.program("POST /external-agents/mcp", routineOf, ({ request, reply }, external) => {
    // Noted before the tools run, so a request counts as a sign of life even if its reply is then
    // refused. ExternalAgents.check shows this time. As status and readiness stay the same, change
    // publishes nothing to the channels.
    externalAgents.change(external.id, { connector_seen_at: new Date().toISOString() });
    return serveTools(request, reply, "tamberlyn-external-agents", toolsOf(external));
  });

  // No stream of the server's own is offered.
  api.open("GET /external-agents/mcp", ({ reply }) =>
    reply.code(405).header("Allow", "POST").send({ error: "Use POST." }),
  );
}

/**
 * Stands below the function that uses it, which works because it is read only while a request is
 * served, after the module has loaded.
 */
const routineReply = z.object({
  run_id: z.string().describe("body.reply.run_id of the request"),
  text: z.string().trim().min(1).max(longestRoutineReply).describe("The answer"),
});
