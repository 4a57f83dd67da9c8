/*
 * Serves the requests by which a person lists, creates, steers, extends and completes their own
 * missions, and answers proposals and waits. Most routes for a single mission run inside `about`,
 * which checks the owner, lets the route do its work and then answers with the mission as it
 * stands afterwards. Changes that carry a client's key mostly go through `keyed`, so that a repeat
 * is not applied twice. Answering a wait does its own bookkeeping, because its work is
 * asynchronous.
 */
import { z } from "zod";
import type { Answer } from "../agents/agent-mind";
import type { Api, PersonCall } from "../core/api";
import { inTurns } from "../core/limits/in-turns";
import { limit, pageOf } from "../core/paging";
import { notFound, Refusal } from "../core/refusal";
import { isRequestKey } from "../core/request-keys";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { keyed } from "./keyed";
import type { Mission, Wait } from "./mission";
import { missionRead, missionSummary } from "./mission-view";
import { MissionRefusal, missingProof } from "./missions";
import { type Proposal, plannedTasks } from "./proposals";

const requestKey = z.string().refine(isRequestKey);
const revision = z.number().int().min(0);
/**
 * Trims before it measures, so a text of nothing but spaces is refused as empty.
 */
const words = (longest: number) => z.string().trim().min(1).max(longest);

/**
 * These are bare fields and not a finished schema, so that a route can spread them beside its own,
 * such as `client_request_id`.
 */
export const newMission = {
  conversation_id: z.string(),
  goal: words(4000),
  title: words(300).optional(),
  success_criteria: z.array(words(500)).max(20).optional(),
  constraints: z.array(words(2000)).max(10).optional(),
};

/** Missions are linked to a chat of the person's own. */
export function refuseForeignChat({ conversations }: Engine, person: Person, conversationId: string): void {
  // A chat that doesn't exist gives undefined here and gets the same answer as somebody else's, so
  // the reply doesn't tell which ids exist.
  if (conversations.get(conversationId)?.user_id !== person.id)
    throw new Refusal(404, "There is no such conversation.", { code: "conversation_not_found" });
}

/** Whoever is refused learns how the mission stands. */
const told = (engine: Engine, error: unknown): unknown => {
  if (!(error instanceof MissionRefusal)) return error;
  // The mission may have changed since the refusal was made, so it is read again; the one in the
  // error serves only if that finds nothing.
  const mission = engine.missions.get(error.mission.id) ?? error.mission;
  return new Refusal(error.status, error.message, { ...error.fields, ...missionRead(engine, mission) });
};

export function registerMissions(api: Api, engine: Engine): void {
  const { missions } = engine;

  // Missing and foreign missions are refused alike. What comes back has passed through
  // `followBoards`, so routes should take a mission from here and not straight from
  // `missions.get`.
  const ofPerson = (person: Person, id: string): Mission => {
    const mission = missions.get(id.toLowerCase());
    if (mission?.owner_id !== person.id) throw notFound("mission");
    return missions.followBoards(mission);
  };
  /** An answer about one mission, which is also told when it is refused. */
  const about = async (
    { person, params }: PersonCall<"/:id">,
    answer: (mission: Mission) => object | Promise<object>,
  ): Promise<object> => {
    // Stands outside the `try`, so whoever doesn't own the mission gets the plain refusal, without
    // any of its state.
    const { id } = ofPerson(person, params.id);
    try {
      const fields = await answer(ofPerson(person, id));
      // Reads the mission once more, since `answer` may have changed it. Its fields are spread
      // last and win over a field of the same name from the route.
      return { ...fields, ...missionRead(engine, ofPerson(person, id)) };
    } catch (error) {
      throw told(engine, error);
    }
  };

  api.user("GET /api/user/missions", async ({ person, query }) => {
    const wanted = query({
      limit: limit(50, 50),
      cursor: z.string().optional(),
      conversation_id: z.string().optional(),
    });
    const own = missions.ofOwner(person.id, wanted.conversation_id);
    // The id beside the creation time gives missions made at the same moment a fixed order, so
    // that a cursor can point between them.
    const { page, nextCursor } = pageOf(own, ({ created_at, id }) => [created_at, id], {
      direction: "down",
      count: wanted.limit,
      cursor: wanted.cursor,
    });
    // Pauses after each mission, so that a long page need not be built in one go. Each is read by
    // id when its turn comes, and one that is gone by then is left out: a page can be shorter than
    // its limit and still have a next cursor.
    function* summaries() {
      const found = [];
      for (const { id } of page) {
        const mission = missions.get(id);
        if (mission) found.push(missionSummary(engine, mission));
        yield;
      }
      return found;
    }
    return { missions: await inTurns(engine, person.id, summaries()), next_cursor: nextCursor };
  });

  api.user("GET /api/user/missions/:id", (call) => about(call, () => ({})));

  api.user("POST /api/user/missions", (call) => {
    const { person, body, reply } = call;
    // Read on its own first, because a body that accepts a proposal need not bring the goal, chat
    // and key that a new mission requires.
    const { proposal_id } = body({ proposal_id: z.string().optional() });
    const answer = (id: string, isRepeat: boolean) => {
      reply.code(isRepeat ? 200 : 201);
      return { delegation: { cwl_mission_id: id, replay: isRepeat }, ...missionRead(engine, ofPerson(person, id)) };
    };
    if (proposal_id) {
      const proposal = missions.proposals.get(person, proposal_id);
      const { made, isRepeat } = missions.proposals.decide(proposal, "created", () => accept(person, proposal).id);
      return answer(made, isRepeat);
    }
    const { client_request_id, ...wish } = body({ ...newMission, client_request_id: requestKey });
    refuseForeignChat(engine, person, wish.conversation_id);
    // Only the id is kept under the key, not the whole answer, so a repeat gets the mission as it
    // is now and not as it was when created.
    const { applied, isRepeat } = keyed(engine, call, client_request_id, wish, () => ({
      id: missions.create(person, wish).id,
    }));
    return answer(String(applied["id"]), isRepeat);
  });

  function accept(person: Person, { mission, conversation_id, trace_id }: Proposal): Mission {
    // A proposal without a mission, or with one that has a schedule, can't be accepted here and
    // counts as not found.
    if (!mission || mission.schedule) throw notFound("proposal");
    refuseForeignChat(engine, person, conversation_id);
    const { title, ...wish } = mission;
    return missions.create(person, { ...wish, ...(title && { title }), conversation_id, trace_id });
  }

  api.user("POST /api/user/mission-proposals/:id/reject", ({ person, params }) => {
    missions.proposals.decide(missions.proposals.get(person, params.id), "rejected");
    return {};
  });

  api.user("POST /api/user/missions/:id/transition", (call) =>
    about(call, (mission) => {
      const to = call.body({ to: z.enum(["start", "pause", "resume", "cancel"]), expected_revision: revision });
      // Must come before the keys are forgotten: if the transition throws, they stay, and a
      // repeated creation still leads to this mission.
      missions.transition(mission, to.to, to.expected_revision);
      // Whoever wants the same once more wants another one.
      if (to.to === "cancel") engine.keys.forgetMade(mission.id);
      return {};
    }),
  );

  api.user("POST /api/user/missions/:id/constraints", (call) =>
    about(call, (mission) => {
      const { text, client_event_id } = call.body({ text: words(2000), client_event_id: requestKey });
      // The key counts per person and path, and the path holds the mission's id, so the same key
      // sent to another mission is a separate request.
      const { isRepeat } = keyed(engine, call, client_event_id, text, () => {
        missions.addConstraint(mission, text);
        return {};
      });
      return { duplicate: isRepeat };
    }),
  );

  api.user("POST /api/user/missions/:id/tasks", (call) =>
    about(call, (mission) => {
      const wish = call.body({ tasks: plannedTasks, start: z.boolean().optional(), client_request_id: requestKey });
      // The default is filled in before the content is compared, so a repeat that leaves `start`
      // out matches a first request with `start: false`.
      const { tasks, start = false } = wish;
      const { isRepeat } = keyed(engine, call, wish.client_request_id, [tasks, start], () => {
        missions.addTasks(mission.id, tasks, "tasks added by hand", start);
        return {};
      });
      return { plan: { started: start, replay: isRepeat }, duplicate: isRepeat };
    }),
  );

  for (const decision of ["confirm", "reject"] as const)
    api.user(`POST /api/user/missions/:id/plan-proposals/:proposal/${decision}`, (call) =>
      about(call, (mission) => {
        const proposal = missions.proposals.get(call.person, call.params.proposal);
        const { plan } = proposal;
        // A proposal without a plan has no `mission_id` and fails here too, as does a plan for
        // another of the person's missions.
        if (plan?.mission_id !== mission.id) throw notFound("proposal");
        if (decision === "reject") {
          missions.proposals.decide(proposal, "rejected");
          return {};
        }
        const { isRepeat } = missions.proposals.decide(proposal, "created", () => {
          missions.addTasks(mission.id, plan.tasks, "tasks proposed by an agent");
          return mission.id;
        });
        call.reply.code(isRepeat ? 200 : 201);
        return { plan: { cwl_mission_id: mission.id, replay: isRepeat } };
      }),
    );

  api.user("GET /api/user/missions/:id/done-check", (call) =>
    about(call, (mission) => {
      const unmet = missions.unmet(mission);
      // Missing proof stays in `unmet` but doesn't block: if it is all that is left, `blocking` is
      // empty and `completable` is true.
      const blocking = unmet.filter(({ code }) => code !== missingProof);
      return { unmet, blocking, completable: blocking.length === 0 };
    }),
  );

  api.user("POST /api/user/missions/:id/complete", (call) =>
    about(call, (mission) => {
      const { client_event_id, ...form } = call.body({
        expected_revision: revision,
        summary: words(2000),
        evidence: z.array(words(500)).max(10).default([]),
        client_event_id: requestKey,
      });
      // The expected revision is part of the compared content, so after a success the same key
      // with another revision is refused as reused. A completion that throws keeps no key, and the
      // client may send that key again with a corrected form.
      keyed(engine, call, client_event_id, form, () => {
        missions.complete(mission, form.expected_revision, form.summary, form.evidence);
        return {};
      });
      return {};
    }),
  );

  const decision = {
    action_ref: z.string().nullish(),
    card_id: requestKey,
    approve: z.boolean().optional(),
    option_id: z.string().optional(),
    answer: z.string().trim().max(4000).optional(),
  };

  // Decisions whose call still runs, by path, card and content. `keyed` can't serve here, as it
  // applies its work synchronously inside a store write, while resolving a wait has to be awaited.
  const deciding = new Map<string, Promise<void>>();

  api.user("POST /api/user/missions/:id/waits/:wait/resolve", (call) =>
    about(call, async (mission) => {
      const { card_id, action_ref, ...given } = call.body(decision);
      const id = call.params.wait.toLowerCase();
      const path = call.request.url;
      const mark = JSON.stringify(given);
      const known = engine.keys.find(call.person.id, path, card_id);
      // Must precede the search for the open wait, which is no longer there after a success. The
      // same card with another decision isn't a repeat and goes on to the checks below.
      if (known?.fingerprint === mark) return { duplicate: true };
      // A second press comes while the first one's call still runs.
      const first = deciding.get(`${path} ${card_id} ${mark}`);
      // Shares the first one's promise, so if that call fails, this request fails with the same
      // error and isn't told that it was a duplicate.
      if (first) return first.then(() => ({ duplicate: true }));
      // Tells a wait that has been answered, with the time of that answer, from one that the
      // mission doesn't know. It reads the mission when called, so it also sees an answer given
      // while this request was running.
      const answered = () => {
        const at = missions.get(mission.id)?.answered.find((wait) => wait.id === id)?.at;
        const fields = at ? { code: "already_resolved", winning_resolution: { at } } : { code: "stale_wait" };
        return new MissionRefusal(mission, 409, "This was answered before.", fields);
      };
      const wait = mission.waits.find((open) => open.id === id);
      if (!wait) throw answered();
      // Null and undefined count as the same, so a question without an approval matches a body
      // without `action_ref`. If the card was drawn for one approval and the wait now holds
      // another, nothing is decided.
      if ((action_ref ?? null) !== (wait.approval_id ?? null))
        throw new MissionRefusal(mission, 409, "This asks for something else now.", { code: "action_ref_mismatch" });
      // Throws on an unusable body before anything is resolved, so the wait stays open for another
      // try.
      const answer = answerOf(wait, given);
      const deed = missions.resolve(mission, wait, answer, call.person).catch((error: unknown) => {
        // Somebody else was quicker, maybe in the console.
        throw error instanceof Refusal && error.status === 409 ? answered() : error;
      });
      // There is no `await` between the lookup in `deciding` and this line, so two equal presses
      // can't both start the work.
      deciding.set(`${path} ${card_id} ${mark}`, deed);
      // The entry goes after a failure too, or later presses would keep getting the old error. The
      // key below is kept only after a success, so a failed decision can be sent again.
      await deed.finally(() => deciding.delete(`${path} ${card_id} ${mark}`));
      engine.keys.keep(call.person.id, path, card_id, { fingerprint: mark, status: 200, answer: {} }, 60);
      return {};
    }),
  );
}

/**
 * Turns the loose body into the one form that fits the wait: a yes or no for an approval, a value
 * for a question.
 */
function answerOf(
  { approval_id, asked }: Wait,
  { approve, option_id, answer }: { approve?: boolean; option_id?: string; answer?: string },
): { approve: boolean } | { answer: Answer } {
  // Compared with undefined, because `false` is a decision as well.
  if (approval_id && approve !== undefined) return { approve };
  // An option counts only if the wait offers it. Otherwise the free text is taken: an unknown
  // option with the answer "later" gives "later", and without an answer it is refused below.
  const value = option_id && asked?.options?.some((option) => option.value === option_id) ? option_id : answer;
  // An approval that comes without `approve` ends here even if it brings a text, since words alone
  // don't settle it.
  if (approval_id || !value) throw new Refusal(400, "Say what you decide.", { code: "answer_required" });
  return { answer: { kind: "value", value } };
}
