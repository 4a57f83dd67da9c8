/*
 * Starts workflows by hand, passes on answers to their questions and keeps their schedules. A run
 * begins in flowRuns; the request then returns at once if it is durable, or else waits for its
 * end, a standstill or the end of its patience. Creating and switching a schedule both go through
 * keep, which checks, plans and stores it in that order.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { z } from "zod";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { makesOne } from "../core/once";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { faultOf } from "../schedules/task-changes";
import { isPausing } from "./flow";
import { type FlowSchedule, flowSchedulesOf } from "./flow-schedules";

/** Pages wait for half a minute, and then try again. */
const patienceMs = 25_000;

/**
 * The three named fields are taken out so that the rest can go to the client.
 */
const shown = ({ timezone: _, flow_id: _flow, weekdays: _days, ...schedule }: FlowSchedule) => schedule;

/** Running workflows: at once, and at their hours. */
export function registerFlowRuns(api: Api, engine: Engine): void {
  const { flows, flowRuns, scheduler } = engine;
  const schedules = flowSchedulesOf(engine);

  api.admin(
    "POST /api/admin/flows/:id/execute",
    makesOne(engine.keys, async ({ person, params, body, reply }) => {
      const flow = flows.find(params.id);
      const { message, durable } = body({ message: z.string().max(100_000), durable: z.boolean().default(false) });
      // Refused before the run begins, so nothing has been done yet; the same flow is accepted
      // with durable set.
      if (!durable && flow.nodes.some(isPausing))
        throw new Refusal(400, "This workflow waits for an answer. Open its editor and run it there.");
      const run = flowRuns.begin({ flow, input: message, startedBy: person?.id, isDurable: durable });
      if (durable) return { executionId: run.id, status: "running" };
      // After 25 seconds the sleep yields undefined, which leaves end empty. With ref off, its
      // timer alone doesn't keep the process alive.
      const end = await Promise.race([
        run.ended,
        sleep(patienceMs, undefined, { ref: false }),
        flowRuns.standstill(run.id, run.ended),
      ]);
      if (!end) {
        // The run outlives this request, so its status is read afresh instead of being taken as
        // "running".
        flowRuns.letGo(run.id);
        const note = "It goes on by itself. Look in Activity whether it waits for your approval.";
        return { executionId: run.id, status: engine.runs.get(run.id)?.status, note };
      }
      const { status, error, output } = end;
      if (!error) return { executionId: run.id, status, output };
      // The Refusal serves to build status and body: a failed run answers 422 with its error, its
      // id and its status.
      const failure = new Refusal(422, error, { executionId: run.id, status });
      // Not thrown, as it is kept for a repeat: what was done until then is not done again.
      reply.code(failure.status);
      return { ...failure.body };
    }),
  );

  api.admin("POST /api/admin/flows/runs/:run/answer", ({ params, body }) => {
    flowRuns.answer(params.run, body({ value: z.string().trim().min(1).max(4000) }).value);
    return {};
  });

  const find = (flowId: string, id: string): FlowSchedule => {
    // The flow's id takes part in the lookup, so that a schedule is reached through its own flow's
    // path.
    const schedule = schedules.get(id, flowId);
    if (!schedule) throw notFound("schedule");
    return schedule;
  };
  const keep = (schedule: FlowSchedule) => {
    // A disabled schedule isn't checked, so one that has become faulty can still be switched off.
    const fault = schedule.enabled ? faultOf(schedule, scheduler.now()) : null;
    if (fault) throw new Refusal(400, fault);
    const planned = scheduler.plan(schedule);
    schedules.putBounded(schedule.flow_id, planned);
    return { schedule: shown(planned) };
  };

  api.admin("GET /api/admin/flows/:id/schedules", ({ params }) => ({
    schedules: schedules.list(flows.find(params.id).id).map(shown),
  }));

  api.admin(
    "POST /api/admin/flows/:id/schedules",
    makesOne(engine.keys, ({ params, body }) => {
      const { input_message = null, ...when } = body({
        schedule_kind: z.enum(["once", "interval", "daily"]),
        schedule_value: z.string().trim().max(100),
        input_message: z.string().max(10_000).nullish(),
      });
      // It starts enabled, so keep checks it before it is stored. Times count in UTC: "04:30" is
      // half past four there.
      return keep({
        ...{ ...when, id: newId("fsch"), flow_id: flows.find(params.id).id, input_message, timezone: "UTC" },
        ...{ enabled: true, next_run_at: null, last_run_at: null },
      });
    }),
  );

  api.admin("PUT /api/admin/flows/:id/schedules/:schedule", ({ params, body }) =>
    keep({ ...find(params.id, params.schedule), ...body({ enabled: z.boolean() }) }),
  );

  api.admin("DELETE /api/admin/flows/:id/schedules/:schedule", ({ params }) => {
    schedules.remove(find(params.id, params.schedule).id);
    return {};
  });
}
