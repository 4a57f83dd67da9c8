/*
 * Serves a person's repeating missions over HTTP: listing, creating, pausing, resuming, changing
 * the capability and deleting. Creation takes one of two paths, accepting an agent's stored
 * proposal or reading a full form, and both end in `repeats.add` and answer with the same view.
 * Routes that name an existing repeat fetch it through `repeats.get` first, which refuses those of
 * other people, because the methods that change a repeat do not check the owner themselves.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { notFound } from "../core/refusal";
import { isRequestKey } from "../core/request-keys";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import type { Schedule } from "../schedules/schedule";
import { keyed } from "./keyed";
import { capabilities, defaultCapability } from "./mission-plan";
import { newMission, refuseForeignChat } from "./mission-routes";
import type { Repeat } from "./repeats";

const capability = z.string().regex(/^[a-z0-9][a-z0-9-]{1,63}$/);

/**
 * Leaves out the owner and lifts parts of the wish to the top level, with an empty title or task
 * list where the wish has none.
 */
const repeatView = ({ wish, owner_id: _, ...repeat }: Repeat) => ({
  ...repeat,
  conversation_id: wish.conversation_id,
  title: wish.title ?? "",
  goal: wish.goal,
  tasks: wish.tasks ?? [],
});

/** Missions that begin anew by themselves. */
export function registerRepeats(api: Api, engine: Engine): void {
  const { repeats, proposals } = engine.missions;
  const base = "/api/user/mission-schedules";

  api.user(`GET ${base}`, ({ person }) => ({ schedules: repeats.ofOwner(person.id).map(repeatView) }));

  api.user(`GET ${base}/capabilities`, ({ person }) => {
    // An agent counts only if it is usable and this person is admitted to it, so two people can
    // see different numbers.
    const isThere = (slug: string) => {
      const agent = engine.agents.findUsable(slug);
      return agent !== undefined && engine.access.admits(person, agent);
    };
    // Turns the list of agent slugs into a number: three slugs of which one is open to the person
    // give 1. Those with 0 are dropped below.
    const suggestions = capabilities.map(({ capability, label, agents }) => ({
      ...{ capability, label, agents: agents.filter(isThere).length },
    }));
    return {
      suggestions: suggestions.filter(({ agents }) => agents > 0),
      default_capability: defaultCapability,
      default_label: "by task",
      source: "crewline",
    };
  });

  api.user(`POST ${base}`, (call) => {
    const { person, body } = call;
    // Read for the proposal alone at first, since the form's required fields are needed only when
    // no proposal is named.
    const { proposal_id } = body({ proposal_id: z.string().optional() });
    const answer = (id: string, replay: boolean) => ({ schedule: repeatView(repeats.get(person, id)), replay });
    if (proposal_id) {
      // `accept` runs inside `decide`, and only while the proposal is open. A second click gets
      // the id of the first repeat, with `replay` true.
      const { made, isRepeat } = proposals.decide(proposals.get(person, proposal_id), "created", () =>
        accept(person, proposal_id),
      );
      return answer(made, isRepeat);
    }
    const { client_request_id, ...given } = body({
      ...newMission,
      schedule_kind: z.literal("daily"),
      schedule_value: z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/),
      timezone: z.string().min(1).max(64),
      weekdays: z.array(z.number().int().min(0).max(6)).min(1).max(7).optional(),
      task_capability: capability.nullish(),
      client_request_id: z.string().refine(isRequestKey),
    });
    const { schedule_kind, schedule_value, timezone, weekdays, task_capability = null, ...wish } = given;
    refuseForeignChat(engine, person, wish.conversation_id);
    // Weekdays are kept as text: [1,3,5] becomes "1,3,5", and a missing list becomes null.
    const schedule: Schedule = { schedule_kind, schedule_value, timezone, weekdays: weekdays?.join() ?? null };
    // The request key is held apart from `given`, so the key itself is not part of the content
    // handed over with it.
    const { applied, isRepeat } = keyed(engine, call, client_request_id, given, () => ({
      id: repeats.add(person, wish, schedule, task_capability).id,
    }));
    return answer(String(applied["id"]), isRepeat);
  });

  function accept(person: Person, proposalId: string): string {
    const { mission, conversation_id, trace_id } = proposals.get(person, proposalId);
    // A proposal of tasks, or of a mission without a schedule, cannot become a repeat. Throwing
    // here leaves it open.
    if (!mission?.schedule) throw notFound("proposal");
    const { schedule, title, ...wish } = mission;
    const { kind: schedule_kind, value: schedule_value, timezone, weekdays } = schedule;
    refuseForeignChat(engine, person, conversation_id);
    // An empty title is left out instead of passed on as "". Conversation and trace come from the
    // proposal, not from the request.
    const wanted = { ...wish, ...(title && { title }), conversation_id, trace_id };
    // Unlike the form, a proposal may also be "once" or "interval". Null leaves the capability
    // automatic.
    return repeats.add(person, wanted, { schedule_kind, schedule_value, timezone, weekdays }, null).id;
  }

  api.user(`POST ${base}/:id/pause`, ({ person, params }) => ({
    schedule: repeatView(repeats.pause(repeats.get(person, params.id))),
  }));
  api.user(`POST ${base}/:id/resume`, ({ person, params }) => ({
    schedule: repeatView(repeats.resume(repeats.get(person, params.id))),
  }));
  api.user(`PUT ${base}/:id/capability`, ({ person, params, body }) => {
    // Null chooses automatic, but the field must be there; leaving it out is refused.
    const { task_capability } = body({ task_capability: capability.nullable() });
    return { schedule: repeatView(repeats.setRunner(repeats.get(person, params.id), task_capability)) };
  });
  api.user(`DELETE ${base}/:id`, ({ person, params }) => {
    repeats.remove(repeats.get(person, params.id));
    return {};
  });
}
