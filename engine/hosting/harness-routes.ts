/*
 * Connects the programs on agents' own machines to the engine. An administrator's launch yields a
 * credential, which agentOf checks on each harness route; with it a program claims a turn, asks
 * for a relay ticket and completes the turn. The ticket opens the relay for that one turn, where
 * turnOf checks it and the tool calls run on the turn's stage. Settling a turn removes it, which
 * also ends the use of its ticket.
 */
import { z } from "zod";
import { tools } from "../agents/tools";
import { type Api, type Asked, bearerOf } from "../core/api";
import { unitsIn } from "../core/limits/person-allowances";
import { serveTools, ToolFailure } from "../core/mcp-server";
import { notAllowed, notFound, Refusal, signedOut } from "../core/refusal";
import { isExpired } from "../core/tokens";
import type { Engine } from "../engine";
import { HostFailure } from "./host-failure";
import type { Launch } from "./launches";

/**
 * Stands both in server_alias and in the prefix of each allowed tool, as in
 * mcp__workspace__read_station; the two have to agree.
 */
const serverAlias = "workspace";
const relaySeconds = 5 * 60;
const longestReply = 16_000;
/** In letters, answers included: whoever looks at the run gets all of them at once. */
const longestCalls = 4_000_000;
/** What a call without any words takes. */
const leastOfCall = 1_000;

/**
 * JSON.stringify gives undefined for undefined, which counts as 0 here. The arguments
 * {"station":4} count as 13 letters, so with leastOfCall that call weighs 1,013 before its answer.
 */
const lettersOf = (value: unknown): number => JSON.stringify(value)?.length ?? 0;

/** The tools of this workspace; what belongs to one machine is no use on another. */
const relayedTools = Object.entries(tools).filter(([name]) => name !== "Bash");

/** What the programs ask that agents live in, on machines of their own. */
export function registerHarness(api: Api, engine: Engine): void {
  const { agents, hosted, tokens } = engine;

  api.admin("POST /api/admin/agents/:id/launch-credential", ({ params, person, reply }) => {
    const agent = agents.findUsable(params.id);
    if (!agent) throw notFound("agent");
    // Launching also frees the turns that the machine before had claimed, so the new one can take
    // them over.
    return reply.code(201).send({ credential: hosted.launch(agent.id, person?.id ?? null) });
  });

  api.admin("GET /api/admin/agents/:id/presence", ({ params }) => {
    const agent = agents.find(params.id);
    if (!agent) throw notFound("agent");
    return hosted.launches.presence(agent.id);
  });

  /** The agent that a program proves to be. One that has been put to rest ends it. */
  const agentOf = ({ params, request }: Asked<"/:agent">) => {
    const launch: Launch = hosted.launches.check(params.agent, bearerOf(request));
    const agent = agents.findUsable(params.agent);
    if (!agent) throw notAllowed("This agent is not active.");
    return { id: agent.id, agent, launch };
  };

  api.program("POST /api/harness/agents/:agent/run", agentOf, ({ body }, { agent, launch }) => {
    const { message } = body({ message: z.string().trim().min(1).max(100_000) });
    return { executionId: hosted.runOnce(agent, launch.startedBy, message) };
  });

  api.program("POST /api/harness/agents/:agent/presence", agentOf, (_, { agent }) => {
    // Refused only once a run begun through /run has ended; without such a run the program may go
    // on reporting itself.
    if (!hosted.keepPresent(agent.id)) throw notAllowed("The run has ended.");
    return {};
  });

  api.program("POST /api/harness/agents/:agent/turns/next", agentOf, (_, { agent }) => {
    // Asking has effects: it marks the machine as live, and a turn it still holds counts as lost
    // and is taken back. A program must therefore not ask again while it works.
    const turn = hosted.claim(agent.id);
    if (!turn) return { turn: null };
    const { id, prompt, place } = turn;
    const system_prompt = agent.system_prompt.replaceAll("{{agent_name}}", agent.name);
    return {
      turn: { id, prompt, system_prompt, ...(place && { channel_id: place.channelId, parent_id: place.parentId }) },
    };
  });

  api.program("POST /api/harness/agents/:agent/turns/:turn/relay", agentOf, ({ params, request }, { agent }) => {
    const turn = hosted.find(agent.id, params.turn);
    if (!turn) throw notFound("turn");
    return {
      relay: {
        ticket: tokens.make({ kind: "relay", sub: turn.id }, relaySeconds),
        expires_at: new Date(Date.now() + relaySeconds * 1000).toISOString(),
        // The program accepts no other address than the one by which it knows the engine.
        url: `${request.protocol}://${request.host}/api/mcp-relay/${encodeURIComponent(turn.id)}`,
        server_alias: serverAlias,
        allowed_tools: relayedTools.map(([name]) => `mcp__${serverAlias}__${name}`),
      },
    };
  });

  api.program("POST /api/harness/agents/:agent/turns/:turn/complete", agentOf, ({ params, body }, { agent }) => {
    const { content, failed } = body({
      content: z.string().max(longestReply).optional(),
      failed: z.string().max(longestReply).optional(),
    });
    // Comes before the lookup, so that even a completion nobody waits for shows that the machine
    // is alive.
    hosted.launches.hear(agent.id, "hosting");
    const turn = hosted.find(agent.id, params.turn);
    // Stopped, or given to another meanwhile. Any refusal below 410 would end the program.
    if (!turn) throw new Refusal(410, "Nobody waits for this any more.");
    // Content wins when both are sent. Blank content counts as a failure, and an empty failed
    // becomes undefined so that HostFailure falls back to its own sentence.
    turn.settle(
      content?.trim() ? content : new HostFailure("dedicated_host_failed", "host_failed", failed || undefined),
    );
    return {};
  });

  const turnOf = ({ params, request }: Asked<"/:turn">) => {
    const ticket = tokens.read(bearerOf(request));
    // The ticket must name the very turn in the path, so it can't be used for another one.
    const isGood = ticket?.kind === "relay" && ticket.sub === params.turn && !isExpired(ticket);
    const turn = isGood ? hosted.byId(params.turn) : null;
    if (!turn || !hosted.launches.isWanted(turn.agent.id)) throw signedOut();
    return turn;
  };

  api.program("POST /api/mcp-relay/:turn", turnOf, ({ request, reply }, turn) => {
    return serveTools(
      request,
      reply,
      "tamberlyn-agent",
      relayedTools.map(([name, { scope }]) => ({
        name,
        description: `${name.replaceAll("_", " ")} (${scope})`,
        inputSchema: { type: "object" },
        async call(args) {
          const letters = leastOfCall + lettersOf(args);
          const units = unitsIn(letters);
          // Before the stage shows and keeps it; some calls outlive their turn.
          if (turn.calls + letters > longestCalls || engine.sending.waitOf(turn.agent.id, units))
            throw new ToolFailure("This was too much for one turn. Finish it.");
          // Counted before the await, so that calls running side by side see each other's weight.
          // The answer is added only afterwards and may carry the total past longestCalls; the
          // next call is then refused. A refused call adds nothing, so a smaller one may still
          // fit.
          turn.calls += letters;
          engine.sending.take(turn.agent.id, units);
          // Arguments that are no object become an empty one, and the tool itself has to deal with
          // what is missing.
          const outcome = await turn.stage.callTool(name, z.record(z.string(), z.unknown()).catch({}).parse(args));
          turn.calls += lettersOf(outcome.result);
          if (outcome.isError) throw new ToolFailure(String(outcome.result));
          return outcome.result;
        },
      })),
    );
  });
  api.open("GET /api/mcp-relay/:turn", ({ reply }) =>
    reply.code(405).header("Allow", "POST").send({ error: "Use POST." }),
  );
}
