import {
  ADMIN_AGENTS,
  type AdminAgent,
  fetchShared,
  isRunWaiting,
  listOf,
  numberOf,
  recordOf,
  requestAsAdmin,
  requestJson,
  safePath,
  textOf,
} from "@core";
import { z } from "zod";
import { channelHooksPath } from "../../../channels";
import { AGENT_FLOWS, flowPath, readFlow } from "../model";
import { type HookRun, isHookExecution, parseHookRun } from "./automation-runs";
import { type ParsedChannelHook, parseChannelHook } from "./channel-hook";
import { buildFlowDisclosure, type FlowDisclosure } from "./flow-disclosure";
import { inTriggerWords } from "./trigger-errors";
import { type AutomationInput, buildTriggerRequest } from "./trigger-request";

/** Agents whose workflows are looked through. */
const AUTOMATION_AGENT_LIMIT = 60;

const optionalText = z.string().nullish().catch(null);

const flowTrigger = z.object({
  /** Also that of the channel's hook. */
  id: z.string(),
  event: z.string().catch(""),
  channel_id: z.string().catch(""),
  channel_slug: optionalText,
  channel_name: optionalText,
  enabled: z.boolean().catch(false),
  name: z.string().catch(""),
});

export type FlowTrigger = z.infer<typeof flowTrigger>;

export interface AutomatableFlow {
  id: string;
  name: string;
  agentName: string;
}

/** What somebody agrees to: this version of a workflow, and what it does. */
export interface FlowConsentInfo {
  specHash: string;
  disclosure: FlowDisclosure;
}

export interface HookStats {
  dispatched: number;
  deduped: number;
  blocked: number;
}

const triggersPath = (flowId: string) => `${flowPath(flowId)}/triggers`;
const triggerPath = (flowId: string, id: string) => `${triggersPath(flowId)}/${encodeURIComponent(id)}`;

const triggerIn = (answer: unknown): FlowTrigger => flowTrigger.parse(recordOf(answer)["trigger"]);

/** A workflow's triggers, and the events on offer for new ones. */
export const listFlowTriggers = (flowId: string, signal?: AbortSignal) =>
  requestAsAdmin(triggersPath(flowId), {
    signal,
    parse(answer) {
      const { triggers, events } = recordOf(answer);
      return {
        triggers: z.array(flowTrigger).parse(listOf(triggers)),
        events: z.array(z.string()).parse(listOf(events)),
      };
    },
  });

/** Adds a trigger to which nobody has agreed. */
export const addFlowTrigger = (
  flowId: string,
  json: { channel_id: string; event: string; message?: string },
): Promise<FlowTrigger> =>
  requestAsAdmin(triggersPath(flowId), { method: "POST", makesOne: true, json, parse: triggerIn });

export const deleteFlowTrigger = (flowId: string, triggerId: string): Promise<unknown> =>
  requestAsAdmin(triggerPath(flowId, triggerId), { method: "DELETE" });

/** Agents of apps and agents that work for their owner alone never run by an event. */
export const isAutomatableAgent = ({ source, restricted }: AdminAgent): boolean => source !== "app" && !restricted;

/** Every workflow that an event could start. One agent's failure leaves out only its own. */
export async function listAutomatableFlows(): Promise<AutomatableFlow[]> {
  const unanswered = "Could not load flows. Check your connection and try again.";
  const agents = await inTriggerWords(fetchShared(ADMIN_AGENTS, "all"), unanswered);
  const flows = agents
    .filter(isAutomatableAgent)
    .slice(0, AUTOMATION_AGENT_LIMIT)
    .map(async ({ id: agentId, name: agentName }) => {
      const rows = await fetchShared(AGENT_FLOWS, agentId).catch(() => []);
      const ready = rows.filter(({ status, spec_hash }) => status === "active" && spec_hash);
      return ready.map(({ id, name }) => ({ id, name, agentName }));
    });
  return (await Promise.all(flows)).flat();
}

/** Reads what somebody is to agree to. A workflow that was edited since its activation has nothing to agree to yet. */
export async function readFlowForConsent(flowId: string): Promise<FlowConsentInfo> {
  const flow = await inTriggerWords(readFlow(flowId), "Could not read the flow. Try again.");
  if (!flow.spec_hash || flow.status !== "active")
    throw new Error("This flow has no saved version to consent to yet. Activate it in the flow editor first.");
  return { specHash: flow.spec_hash, disclosure: buildFlowDisclosure(flow.nodes) };
}

/** Adds a trigger with the consent of whoever sets it up, and gives its id. */
export async function createFlowTrigger(flowId: string, input: AutomationInput): Promise<string> {
  const request = requestAsAdmin(triggersPath(flowId), {
    method: "POST",
    makesOne: true,
    json: buildTriggerRequest(input),
    parse: triggerIn,
  });
  return (await inTriggerWords(request, "Could not create the automation. Try again in a moment.")).id;
}

export { setChannelHookEnabled } from "../../../channels";

export const deleteAutomationTrigger = (flowId: string, triggerId: string): Promise<unknown> =>
  requestAsAdmin(triggerPath(flowId, triggerId), {
    method: "DELETE",
    refusal: () => "Could not delete the automation.",
  });

/** The last runs of a workflow, whatever has started them. */
const listFlowRuns = (flowId: string, signal?: AbortSignal): Promise<HookRun[]> =>
  requestAsAdmin(safePath`/api/admin/executions?flow_id=${flowId}&limit=100`, {
    signal,
    failure: "Could not load run history.",
    parse: (answer) => listOf(recordOf(answer)["executions"]).map(parseHookRun),
  });

/** Those that a trigger has started. */
export const listFlowExecutions = async (flowId: string, hookId: string, signal?: AbortSignal): Promise<HookRun[]> =>
  (await listFlowRuns(flowId, signal)).filter(({ id }) => isHookExecution(id, hookId));

/** Those that stand still until a person does something. */
export const listWaitingRuns = async (flowId: string, signal?: AbortSignal): Promise<HookRun[]> =>
  (await listFlowRuns(flowId, signal)).filter(isRunWaiting);

/** A channel's hooks by their ids; none when they could not be read. */
export const listChannelHooks = (slug: string, signal?: AbortSignal): Promise<ReadonlyMap<string, ParsedChannelHook>> =>
  requestJson(channelHooksPath(slug), {
    signal,
    parse: (answer) =>
      new Map(
        listOf(recordOf(answer)["hooks"]).map((hook) => [textOf(recordOf(hook)["id"]) ?? "", parseChannelHook(hook)]),
      ),
  }).catch(() => new Map());

/** How often a hook has run; null when that could not be read. */
export const getChannelHookStats = (slug: string, hookId: string, signal?: AbortSignal): Promise<HookStats | null> =>
  requestJson(`${channelHooksPath(slug)}/${encodeURIComponent(hookId)}/logs?limit=1`, {
    signal,
    parse(answer): HookStats | null {
      const stats = recordOf(recordOf(answer)["stats"]);
      const count = (key: string) => numberOf(stats[key]) ?? 0;
      return {
        dispatched: count("dispatched_count"),
        deduped: count("deduped_count"),
        blocked: count("blocked_count"),
      };
    },
  }).catch(() => null);
