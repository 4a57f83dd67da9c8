import { listOf, numberOf, recordOf, requestAsAdmin, safePath, sharedQuery, statusText } from "@core";
import { type Flow, type FlowRow, parseFlow, parseFlowRow } from "./flow";
import { flowErrorText } from "./flow-errors";
import { clampIterations, type FlowState } from "./save-state";

/** A run that isn't durable answers when it has ended; no request of an administrator may wait longer. */
const RUN_TIMEOUT = 120_000;

export const flowPath = (flowId: string): string => safePath`/api/admin/flows/${flowId}`;
const flowsPath = (agentId: string) => safePath`/api/admin/agents/${agentId}/flows`;

/** What the screens say of a refused list or flow. That the administrator's session has ended the kit says itself. */
const statusOnly = (status: number) => (status === 401 ? undefined : statusText(status));

/** The flows of an agent. */
export const AGENT_FLOWS = sharedQuery("agent flows", (agentId: string, signal) =>
  requestAsAdmin(flowsPath(agentId), {
    signal,
    refusal: statusOnly,
    parse: (answer): FlowRow[] => listOf(recordOf(answer)["flows"]).map(parseFlowRow),
  }),
);

export const createFlow = (agentId: string, name: string, description: string): Promise<FlowRow> =>
  requestAsAdmin(flowsPath(agentId), {
    method: "POST",
    makesOne: true,
    json: { name, ...(description && { description }) },
    failure: "Failed to create flow",
    parse: (answer) => parseFlowRow(recordOf(answer)["flow"]),
  });

export const readFlow = (flowId: string): Promise<Flow> =>
  requestAsAdmin(flowPath(flowId), { refusal: statusOnly, parse: parseFlow });

/**
 * An active flow whose content changes becomes a draft by itself, so its status is not sent. The engine refuses with 409
 * when somebody has saved a later version than `baseVersion`. Gives the new version, where the engine counts them.
 */
export const saveFlow = async (flowId: string, state: FlowState, baseVersion?: number): Promise<number | undefined> => {
  const answer = await requestAsAdmin(flowPath(flowId), {
    method: "PUT",
    json: {
      name: state.name,
      ...(state.description && { description: state.description }),
      ...(state.status !== "active" && { status: state.status }),
      nodes: state.nodes,
      edges: state.edges,
      entry_node_id: state.entry_node_id,
      execution_mode: state.execution_mode,
      ...(state.max_iterations !== null && { max_iterations: clampIterations(state.max_iterations) }),
      ...(baseVersion !== undefined && { baseVersion }),
    },
    refusal: (status, body) => flowErrorText({ status, body }, "Save failed"),
  });
  return numberOf(recordOf(recordOf(answer)["flow"])["version"]);
};

export const deactivateFlow = (flowId: string): Promise<unknown> =>
  requestAsAdmin(flowPath(flowId), {
    method: "PUT",
    json: { status: "draft" },
    refusal: (status) => `Deactivation failed (HTTP ${status})`,
  });

export const deleteFlow = (flowId: string): Promise<unknown> => requestAsAdmin(flowPath(flowId), { method: "DELETE" });

/**
 * Gives what the run has answered; a durable one answers at once, with the id of the run. Who asks again because no
 * answer came gets that of the first run.
 */
export const runFlow = (flowId: string, message: string, { durable = false } = {}): Promise<unknown> =>
  requestAsAdmin(`${flowPath(flowId)}/execute`, {
    method: "POST",
    makesOne: true,
    json: { message, ...(durable && { durable }) },
    timeout: RUN_TIMEOUT,
    isLong: true,
    parse: (answer) => answer,
  });
