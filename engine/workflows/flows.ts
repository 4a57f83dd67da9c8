import { newId } from "../core/ids";
import type { Records } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { type Flow, type FlowBody, flowsOf, hashOf } from "./flow";
import { drawnFaults, runFaults } from "./flow-faults";
import { flowSchedulesOf } from "./flow-schedules";

/** All of it is read whenever something starts it. */
const longestFlow = 500_000;
const lengthOf = ({ nodes, edges }: FlowBody) => JSON.stringify([nodes, edges]).length;

/** As many as anybody mends before they look again. */
const mostFaults = 100;

/** Agents' workflows, and which of them may run. */
export class Flows {
  private readonly all: Records<Flow>;

  constructor(private readonly engine: Engine) {
    this.all = flowsOf(engine.store);
  }

  get(id: string): Flow | undefined {
    return this.all.get(id);
  }

  find(id: string): Flow {
    const flow = this.all.get(id);
    if (!flow) throw notFound("workflow");
    return flow;
  }

  of(agentId: string): Flow[] {
    return this.all.list(agentId);
  }

  create(agentId: string, fields: Pick<Flow, "name" | "description"> & Partial<FlowBody>, id = newId("flow")): Flow {
    const body: FlowBody = {
      nodes: [],
      edges: [],
      entry_node_id: null,
      execution_mode: "linear",
      max_iterations: null,
    };
    return this.save({ ...body, ...fields, id, agent_id: agentId, status: "draft", spec_hash: null, updated_at: "" });
  }

  private save(flow: Flow): Flow {
    const saved = { ...flow, updated_at: new Date().toISOString() };
    this.all.put(flow.agent_id, saved);
    return saved;
  }

  /**
   * An active workflow that is changed has to be checked and activated again. Whoever says which version they have
   * changed hears of a later one, in place of burying it.
   */
  change(flow: Flow, content: Partial<Flow>, status = flow.status, baseVersion?: number): Flow {
    const changed = { ...flow, ...content };
    const isSame = JSON.stringify(changed) === JSON.stringify(flow);
    if (isSame) return status === flow.status ? flow : this.save({ ...flow, status });
    if (lengthOf(changed) > Math.max(longestFlow, lengthOf(flow)))
      throw new Refusal(413, "This workflow is too large.");
    const { version = 0 } = flow;
    if (baseVersion !== undefined && baseVersion !== version)
      throw new Refusal(409, "Somebody else has saved this workflow meanwhile.");
    return this.save({ ...changed, version: version + 1, status: status === "active" ? "draft" : status });
  }

  check(flow: Flow): void {
    const errors = drawnFaults(flow);
    if (errors.length)
      throw new Refusal(422, "This workflow is not complete", { validation: { errors: errors.slice(0, mostFaults) } });
  }

  dryRun(flow: Flow): void {
    const errors = runFaults(this.engine, flow);
    if (!this.engine.agents.findUsable(flow.agent_id)) errors.unshift("The workflow's agent is switched off or gone.");
    if (errors.length)
      throw new Refusal(422, "This workflow could not run", { dryRun: { errors: errors.slice(0, mostFaults) } });
  }

  activate(flow: Flow): Flow {
    this.check(flow);
    this.dryRun(flow);
    return this.save({ ...flow, status: "active", spec_hash: hashOf(flow) });
  }

  /** Removes it with all that starts it, and ends its runs. */
  remove({ id }: Flow): void {
    const { store, hooks, flowRuns } = this.engine;
    const schedules = flowSchedulesOf(this.engine);
    store.write(() => {
      for (const hook of hooks.ofFlow(id)) hooks.remove(hook);
      schedules.clear(id);
      this.all.remove(id);
      store.after(() => flowRuns.stop(id));
    });
  }
}
