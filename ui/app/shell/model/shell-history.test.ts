/*
 * Checks the pure history functions without React: what a turn after going back cuts off, and
 * where the list is trimmed.
 */
import { expect, it } from "vitest";
import { canMove, EMPTY_HISTORY, type ShellHistory, type ShellPlace, visitPlace } from "./shell-history";

const place = (channelSlug: string): ShellPlace => ({
  view: "channels",
  activity: false,
  channelSlug,
  agentSlug: null,
});
const visitAll = (slugs: string[], history: ShellHistory = EMPTY_HISTORY) =>
  slugs.map(place).reduce(visitPlace, history);
const slugs = ({ places }: ShellHistory) => places.map(({ channelSlug }) => channelSlug);

it("drops what lay ahead when the user turns off after going back", () => {
  const back = { ...visitAll(["a", "b", "c"]), at: 1 };
  // The place at index 1 is visited again, so the very same object comes back and the way forward
  // survives.
  expect(visitPlace(back, place("b"))).toBe(back);
  const turned = visitPlace(back, place("d"));
  expect(slugs(turned)).toEqual(["a", "b", "d"]);
  expect([canMove(turned, -1), canMove(turned, 1)]).toEqual([true, false]);
});

it("keeps the last fifty places", () => {
  const long = visitAll(Array.from({ length: 60 }, (_, at) => `c${at}`));
  // c0 to c9 fall off the front, and the index ends at 49.
  expect([long.places.length, slugs(long)[0], long.at]).toEqual([50, "c10", 49]);
});
