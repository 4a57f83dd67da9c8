/*
 * Shows runs to people and administrators: one run with its steps and results, a live stream of a
 * run's steps, and lists and details for administration. What people ask for goes through one
 * lookup that checks whether they may read the run; the administrators' requests do without that
 * check. The stream first sends the steps already stored, then either ends at once or follows the
 * run until it ends, the person loses access or the stream is closed.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import type { EventStream } from "../core/event-stream";
import { OpenLines } from "../core/open-lines";
import { limit } from "../core/paging";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { hasEnded, type Run, type RunStep } from "./run";
import { activityOf, doneCheckOf, effectsOf } from "./run-account";

/**
 * Without a completion time the duration is null; a run created at 10:00:00 and completed at
 * 10:00:05 gives 5000. Tokens are those of input and output together.
 */
const executionOf = (run: Run) => ({
  id: run.id,
  agent_id: run.agent_id,
  execution_type: run.execution_type,
  status: run.status,
  total_steps: run.total_steps,
  total_tokens: run.tokens_input + run.tokens_output,
  total_duration_ms: run.completed_at ? Date.parse(run.completed_at) - Date.parse(run.created_at) : null,
  error_message: run.error ?? null,
  input_text: run.input_text || null,
  created_at: run.created_at,
});

const eventOf = (run: Run, step: RunStep) => ({
  type: step.step_type,
  trace_id: run.id,
  timestamp: step.at,
  data: {
    step_id: step.id,
    step_number: step.step_number,
    tool_name: step.tool_name,
    tool_args: step.tool_args,
    status: step.status,
    tokens: step.tokens,
  },
});

/** Of one person on one run: each hears of every step. */
const mostStreams = 10;

export function registerRuns(api: Api, engine: Engine): void {
  const { runs, agents, artifacts } = engine;
  const streams = new OpenLines(mostStreams);

  // A run that the person may not read is answered like one that doesn't exist, so the answer
  // doesn't give its existence away.
  const find = (person: Person, id: string): Run => {
    const run = runs.get(id);
    if (!run || !runs.mayRead(person, run)) throw notFound("run");
    return run;
  };

  api.user("GET /api/user/runs/:id", ({ person, params }) => {
    const run = find(person, params.id);
    const steps = runs.steps(run.id);
    // Approvals and done checks are in the same list, so the last entry need not be the current
    // step: only those of kind "step" count, finished or not.
    const current = steps.findLast(({ kind }) => kind === "step");
    return {
      run: {
        id: run.id,
        agent_id: run.agent_id,
        agent_name: run.agent_name,
        status: run.status,
        goal: run.goal ?? (run.input_text.slice(0, 300) || null),
        created_at: run.created_at,
        completed_at: run.completed_at ?? null,
        last_activity_at: run.last_activity_at,
        total_steps: run.total_steps,
        error: run.error ?? null,
        end_reason: run.end_reason ?? null,
        current_step: current
          ? { step_number: current.step_number, step_type: current.step_type, tool_name: current.tool_name }
          : null,
        plan: run.plan,
        criteria: run.criteria,
        done_check: doneCheckOf(run),
        artifacts: artifacts.ofRun(run.id).map(({ id, title, kind, size_bytes, content_hash, superseded_by }) => ({
          id,
          title,
          kind,
          size: size_bytes,
          content_hash,
          superseded_by,
        })),
        ...activityOf(steps),
        effects: effectsOf(run),
      },
    };
  });

  api.user("GET /api/executions/:id/stream", ({ person, params, reply }) => {
    const run = find(person, params.id);
    // The limit counts by person and run together, so ten streams on one run take no place from
    // another run or another person.
    const watcher = `${person.id} ${run.id}`;
    streams.refuseTooMany(watcher);
    const stream = engine.openLasting(reply, person);
    stream.onClose(streams.add(watcher));
    // Nothing is awaited between reading the stored steps and starting to watch, so no step can
    // slip in between and be missed.
    for (const step of runs.steps(run.id)) stream.send(eventOf(run, step));
    if (hasEnded(run)) endWith(stream, run);
    else follow(stream, run, person);
    return reply;
  });

  const endWith = (stream: EventStream, run: Run) => {
    const told = { trace_id: run.id, timestamp: run.completed_at ?? run.last_activity_at };
    stream.end(
      run.status === "failed" || run.status === "timeout"
        ? { type: "execution_error", ...told, data: { error: run.error ?? "The run failed." } }
        : { type: "execution_complete", ...told, data: { status: run.status, total_steps: run.total_steps } },
    );
  };

  const follow = (stream: EventStream, { id }: Run, person: Person) => {
    const stop = runs.watch(id, (step) => {
      // Read afresh at each call, since the run's status and the person's right to read it can
      // change while the stream is open. A call without a step ends the stream with the state that
      // the run has by then.
      const run = runs.get(id);
      // Taken out of the channel meanwhile: they are told to ask again, and refused.
      if (run && !runs.mayRead(person, run)) stream.end({ type: "heartbeat", reconnect: true });
      else if (run && step) stream.send(eventOf(run, step));
      else if (run) endWith(stream, run);
    });
    stream.onClose(stop);
  };

  // Shared by both lists for administrators; a status left out becomes null.
  const wanted = { limit: limit(50, 200), status: z.string().nullable().default(null) };

  api.admin("GET /api/admin/executions", ({ query }) => {
    const { flow_id, ...others } = query({ ...wanted, flow_id: z.string().optional() });
    return { executions: runs.list({ ...others, flowId: flow_id }).map(executionOf) };
  });

  api.admin("GET /api/admin/agents/:agent/executions", ({ params, query }) => {
    const agent = agents.find(params.agent);
    if (!agent) throw notFound("agent");
    return { executions: runs.list({ ...query(wanted), agentId: agent.id }).map(executionOf) };
  });

  api.admin("GET /api/admin/executions/:id", ({ params }) => {
    const run = runs.get(params.id);
    if (!run) throw notFound("run");
    return {
      execution: executionOf(run),
      steps: runs.steps(run.id).map((step) => ({
        id: step.id,
        step_number: step.step_number,
        step_type: step.step_type,
        tool_name: step.tool_name ?? null,
        tool_args: step.tool_args ? JSON.stringify(step.tool_args) : null,
        status: step.status,
        duration_ms: step.duration_ms ?? 0,
        tokens_used: step.tokens ? step.tokens.input + step.tokens.output : 0,
        input_text: null,
        output_text: step.output_text ?? null,
      })),
    };
  });
}
