/*
 * Checks the rules of the actor filter: how a choice is stored and read back, when an engine
 * counts as able to tell actors apart, and what the unread numbers are before and after marking as
 * read. The cases share one parsed summary, which clearUnreadSummary must copy and not change.
 */
import { expect, it } from "vitest";
import {
  activityUnreadForActorFilter,
  actorFilterSupported,
  actorQueryParam,
  clearUnreadSummary,
  matchesActorFilter,
  parseUnreadSummary,
  readActorFilter,
  storeActorFilter,
  unreadForActorFilter,
} from "./actor-filter";

/**
 * Three different cases in one answer: person has counts, app is present but empty, and agent is
 * missing.
 */
const SUMMARY = parseUnreadSummary({
  unread: 5,
  byCategory: { mentions: 2 },
  actorFilter: "all",
  byActor: { person: { unread: 3, byCategory: { mentions: 1 } }, app: {} },
});

it("remembers each user's choice, and takes no other value for one", () => {
  storeActorFilter("u1", "person");
  // Written under the key for a user without an id, so reading for undefined meets a value that is
  // no actor kind.
  localStorage.setItem("qor.activity.actorFilter.anon", "bots");
  expect([readActorFilter("u1"), readActorFilter("u2"), readActorFilter(undefined)]).toEqual(["person", "all", "all"]);
  // The stored choice is person, so the result is that actor's 3 and not the total of 5.
  expect(activityUnreadForActorFilter(SUMMARY, "u1")).toBe(3);
});

// Both fields are needed: a null byActor or a missing actorFilter means no, while an empty byActor
// is enough for yes.
it.each([
  [{ unread: 1, actorFilter: "all", byActor: null }, false],
  [{ unread: 1, byActor: {} }, false],
  [{ actorFilter: "all", byActor: {} }, true],
])("an engine that answers %j can tell actors apart: %s", (answer, supported) => {
  const summary = parseUnreadSummary(answer);
  expect(actorFilterSupported(summary)).toBe(supported);
  expect(actorQueryParam("agent", supported)).toBe(supported ? "&actor=agent" : "");
});

it("counts nothing for actors that the engine does not name", () => {
  const none = { mentions: 0, threads: 0, dms: 0, reactions: 0 };
  expect(unreadForActorFilter(SUMMARY, "agent")).toEqual({ unread: 0, byCategory: none });
  expect(unreadForActorFilter(null, "all")).toEqual({ unread: 0, byCategory: undefined });
});

it("marked as read, the totals go and the tabs keep their numbers", () => {
  const cleared = clearUnreadSummary(SUMMARY);
  // The app had no unread number, and clearing must not invent one.
  expect([cleared.unread, cleared.byActor?.person?.unread, cleared.byActor?.app?.unread]).toEqual([0, 0, undefined]);
  expect([cleared.byCategory?.mentions, cleared.byActor?.person?.byCategory?.mentions]).toEqual([2, 1]);
});

it("shows what has no known actor under every choice", () => {
  expect([matchesActorFilter({}, "agent"), matchesActorFilter({ actorKind: "app" }, "agent")]).toEqual([true, false]);
});
