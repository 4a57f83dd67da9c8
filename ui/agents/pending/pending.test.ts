/*
 * Checks the path of a pending entry from the engine's answer to the screen's lists, and the way
 * an answer goes back. The parsing and selecting functions are called directly with small made-up
 * answers; fetching and responding run against a fake engine, whose recorded requests show the
 * paths and bodies that were sent.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { afterAll, describe, expect, it } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import type { AskUserAnswer } from "../ask-user";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Imported only now, after the engine's address is set, so that the program's requests reach the
 * fake one.
 */
const {
  answerConversationAsk,
  askAnswerToAction,
  conversationAsks,
  fetchPendingInteractions,
  mergePendingAsks,
  parsePendingInteractions,
  readPendingForConversation,
  respondToUiAction,
} = await import(".");
afterAll(engine.stop);

const ask = (fields: object = {}) => ({ request_id: "ask_1", channel_id: "ch_1", title: "Proceed?", ...fields });
/**
 * The two lists that the parser demands are filled in, and a test may override them, even with
 * something unusable.
 */
const parse = (answer: object) => parsePendingInteractions({ asks: [], approvals: [], ...answer });

describe("what still waits", () => {
  it("is read entry by entry", () => {
    const pending = parse({
      asks: [
        ask(),
        ask({ request_id: "a b" }),
        null,
        ask({ request_id: "ask_2", payload: { title: "T", type: "text" } }),
      ],
      approvals: [{ id: "apr_1", parked: "true" }, { id: "apr/2" }],
    });
    // "a b" fails as an id and null is no entry, so both vanish. ask_2 stays although its payload
    // is not accepted: just the payload becomes null.
    expect(pending?.asks.map(({ requestId, payload }) => [requestId, payload])).toEqual([
      ["ask_1", null],
      ["ask_2", null],
    ]);
    expect(pending?.approvals).toMatchObject([{ id: "apr_1", toolName: "tool", parked: false }]);
    // All 120 have the same id, which shows that the limit is applied without removing duplicates.
    expect(parse({ asks: Array.from({ length: 120 }, () => ask()) })?.asks).toHaveLength(100);
    expect(parse({ approvals: {} })).toBeNull();
  });

  it("joins what the channel knows already", () => {
    const asks = parse({
      asks: [ask(), ask({ request_id: "ask_2" }), ask({ request_id: "ask_3", channel_id: "x" })],
    })?.asks;
    // ask_2 is skipped and ask_3 belongs to another channel, which leaves ask_1. It has no
    // payload, so its title becomes a text question.
    const merged = mergePendingAsks(new Map(), asks ?? [], "ch_1", new Set(["ask_2"]));
    expect([...merged.values()]).toEqual([
      { requestId: "ask_1", agentSlug: "", payload: { title: "Proceed?", type: "text_input" } },
    ]);
    // toBe, not toEqual: with nothing to add, the very same map has to come back.
    expect(mergePendingAsks(merged, asks ?? [], "ch_1", new Set(["ask_2"]))).toBe(merged);
  });

  it("comes back to a conversation once, in order, unless it has ended", () => {
    const now = Date.parse("2026-03-05T08:00:00Z");
    const entry = (id: string, created_at: string, expires_at?: string) => ({
      ...{ request_id: id, conversation_id: "c1", created_at, expires_at },
    });
    // "over" ended one second before now, "shown" is in the thread already and "early" comes
    // twice. That leaves two, and "late" has to move behind "early".
    const list = parse({
      conversation_asks: [
        entry("late", "2"),
        entry("early", "1"),
        entry("early", "1"),
        entry("over", "0", "2026-03-05 07:59:59"),
        entry("shown", "0"),
      ],
    })?.conversationAsks;
    const restored = conversationAsks(list ?? [], "c1", (id) => id === "shown", now);
    expect(restored.map(({ requestId }) => requestId)).toEqual(["early", "late"]);
  });

  it("is asked for once by all who need it, and is nothing when the engine cannot tell", async () => {
    engine.answer([{ json: { asks: [], approvals: [] } }]);
    const [one, other] = await Promise.all(["m1", "m1"].map((id) => readPendingForConversation("c 1", id)));
    // The same object for both, since two reads about one message share one request.
    expect(one).toBe(other);
    expect(engine.requests.map(({ path }) => path)).toEqual(["/api/user/pending?conversation_id=c+1"]);
    // A failed status and an answer without approvals both count as "cannot be told", not as
    // "nothing waits".
    for (const answer of [{ status: 500 }, { json: { asks: [] } }]) {
      engine.answer([answer]);
      expect(await fetchPendingInteractions({ channelId: "ch_1" })).toBeNull();
    }
    engine.answer(() => "drop");
    expect(await fetchPendingInteractions({ channelId: "ch_1" })).toBeNull();
    engine.answer([]);
    // With no place given there is nothing to ask, so no request may go out.
    expect(await fetchPendingInteractions({})).toBeNull();
    expect(engine.requests).toHaveLength(0);
  });
});

// The first and third rows differ in the type alone: "declined" refuses a confirmation but is an
// ordinary value in a choice.
it.each<[AskUserAnswer, "choice" | "confirm", object]>([
  ["declined", "confirm", { action: "decline" }],
  ["confirmed", "confirm", { action: "accept" }],
  ["declined", "choice", { action: "accept", data: { value: "declined" } }],
  [{ kind: "skip" }, "choice", { action: "skip" }],
  [{ kind: "answers", answers: { a: "x" } }, "choice", { action: "accept", data: { answers: { a: "x" } } }],
])("answers %j to a %s", (answer, type, reply) => expect(askAnswerToAction(answer, type)).toEqual(reply));

it("tells who may not answer", async () => {
  engine.answer([{ status: 404 }]);
  const send = (type: string) =>
    respondToUiAction(
      (path, options) => fetch(engine.url + path, options),
      { id: "ui/1", action_type: type, payload: { request_id: "ask/1" } },
      {},
      "skip",
    );
  // The same 404 is read in two ways, depending on the kind of action.
  expect(await send("ask_user")).toEqual({ kind: "not_owner" });
  expect(await send("review")).toEqual({ kind: "error", message: "HTTP 404" });
  // The payload's request_id is used before the action's own id, and its slash is encoded so that
  // it stays one part of the path.
  expect(engine.requests[0]?.path).toBe("/api/admin/ui-actions/ask%2F1/respond");
  engine.answer([{ json: {} }]);
  expect(await answerConversationAsk("ask_1", "declined", "choice")).toBe(true);
  expect(JSON.parse(engine.requests[0]?.body ?? "")).toEqual({ action: "accept", data: { value: "declined" } });
});
