/*
 * Checks the cards for stopped actions, the cards for tools that need an account, and the marks
 * for unread channels. Cards are recorded under a channel's slug by plain functions and read back
 * through hooks. What is recorded outlasts a single render, so the tests use different slugs to
 * keep their cards apart. The unread marks are checked by passing values in and comparing what
 * comes out.
 */
import { renderHook } from "@testing-library/react";
import { describe, expect, it } from "vitest";
import { parseConnectionRequired } from "../../agents/connection-needed/connection-required";
import { dismissConnectionCard, recordConnectionCard, useConnectionCards } from "./connection-cards";
import { recordStoppedEffects, useStoppedEffectCards } from "./stopped-effects";
import { applyMarkedUnreadChange, mergeMarkedUnread, parseMarkedUnread } from "./unread-marks";

describe("a turn that was stopped with actions under way", () => {
  // Two effects share a tool, but only the first names its call. The empty third has no tool and
  // is missing from the outcomes expected below.
  const stopped = (trace: string) => ({
    type: "agent_complete",
    effects: "outcome_unknown",
    agentSlug: "dispatch",
    trace_id: trace,
    parentId: null,
    pending_effects: [{ tool: "send_sms", tool_call_id: "c1" }, { tool: "send_sms" }, {}],
  });
  const cards = (slug: string) => renderHook(() => useStoppedEffectCards(slug)).result.current;

  it("keeps the newest twenty, each once", () => {
    // Records t0 to t20, one more than fits, so t0 falls out.
    for (let n = 0; n <= 20; n++) recordStoppedEffects("full", stopped(`t${n}`));
    // Recording t5 again moves it to the end instead of adding a card: twenty remain, from t1 to
    // t5.
    recordStoppedEffects("full", stopped("t5"));
    const traces = cards("full").map((card) => card.traceId);
    expect(traces).toHaveLength(20);
    expect([traces[0], traces.at(-1)]).toEqual(["t1", "t5"]);
  });

  // Outcomes stand in the order of the effects. A call id that matches none, such as c9, falls to
  // the effect of that tool without a call. The row's name doubles as the slug.
  it.each([
    ["its call", { tool_call_id: "c1" }, ["failure", null]],
    ["its tool where no call is named", { tool: "send_sms" }, ["failure", null]],
    ["its tool where the effect has no call", { tool: "send_sms", tool_call_id: "c9" }, [null, "failure"]],
    ["nothing of another run", { tool_call_id: "c1", trace_id: "other" }, [null, null]],
  ])("learns the outcome by %s", (name, fields, outcomes) => {
    recordStoppedEffects(name, stopped("t"));
    const before = cards(name);
    recordStoppedEffects(name, { type: "effect_settled", trace_id: "t", outcome: "failure", ...fields });
    expect(cards(name)[0]?.effects.map((effect) => effect.outcome)).toEqual(outcomes);
    // An event that settles nothing must leave the very same array; one that settles something
    // must give a new one.
    expect(cards(name) === before).toBe(outcomes.every((outcome) => outcome === null));
  });
});

describe("a tool that needs an account", () => {
  // The slug contains a space, and the keys expected below begin with "agent" instead.
  const needs = (provider: string, fields = {}) => ({
    type: "agent_tool_result",
    agentSlug: "al manac",
    result: { connection_required: true, provider },
    ...fields,
  });

  it("leaves one card for each provider, at most five, and none after an error", () => {
    expect(recordConnectionCard("accounts", needs("x", { isError: true }))).toBe(false);
    // The sixth provider, f, pushes out a; the second b then moves to the end, which leaves c, d,
    // e, f, b.
    for (const provider of ["a", "b", "c", "d", "e", "f", "b"]) recordConnectionCard("accounts", needs(provider));
    const { result } = renderHook(() => useConnectionCards("accounts"));
    expect(result.current.map((card) => card.key)).toEqual(
      ["c", "d", "e", "f", "b"].map((of) => `agent|connect|${of}`),
    );
    for (const card of result.current) dismissConnectionCard("accounts", card.key);
    expect(renderHook(() => useConnectionCards("accounts")).result.current).toEqual([]);
  });

  // JSON text that was cut off still yields its provider's name. A provider like a path, "true" as
  // text and bare words give null.
  it.each([
    [
      { connection_required: true, provider: "github", action: "reconnect" },
      { kind: "connect", action: "reconnect" },
    ],
    [
      '{"connection_required": true, "provider": "github", "provider_name": "GitHub", "rest": "cut o',
      { providerName: "GitHub" },
    ],
    [
      { connection_required: true, reason: "no_user" },
      { kind: "note", providerName: "This tool" },
    ],
    [{ operator_action_required: true }, { kind: "operator", code: null }],
    [{ connection_required: true, provider: "../x" }, null],
    [{ connection_required: "true" }, null],
    ["connection_required", null],
  ])("is read from %j", (result, view) => {
    const parsed = parseConnectionRequired(result);
    if (view) expect(parsed).toMatchObject(view);
    else expect(parsed).toBeNull();
  });
});

it("counts a channel that is marked unread at least once", () => {
  const marked = parseMarkedUnread({
    a: { messageId: "m1", markedAt: 5 },
    b: { messageId: "m2" },
    c: { messageId: "" },
    d: 1,
  });
  // A markedAt that isn't text becomes empty, while an entry without a usable messageId is
  // dropped.
  expect(marked).toEqual({ a: { messageId: "m1", markedAt: "" }, b: { messageId: "m2", markedAt: "" } });
  // The mark raises a from 0 to 1 and adds b; e has no mark and keeps its 4.
  expect(mergeMarkedUnread({ a: 0, e: 4 }, marked)).toEqual({ a: 1, b: 1, e: 4 });
  expect(applyMarkedUnreadChange({ a: 4 }, { slug: "a", marked: true })).toEqual({ a: 4 });
  // Taking the mark away removes the channel's whole entry, even with a count of 4.
  expect(applyMarkedUnreadChange({ a: 4 }, { slug: "a", marked: false })).toEqual({});
});
