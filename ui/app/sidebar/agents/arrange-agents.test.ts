/*
 * Checks the order and the cut of the agent list by table: each case overrides a few options and
 * compares the outcome as one short string.
 */
import { expect, it } from "vitest";
import { type AgentArrangement, arrangeAgents } from "./arrange-agents";

const agent = (slug: string, name = slug) => ({ id: `id-${slug}`, slug, name });
const TEN = "abcdefghij".split("").map((slug) => agent(slug));

/**
 * Boils a result down to one letter per agent, plus "+" for `canExpand`. With "ij" pinned and "hc"
 * recent, i and j lead, h and c follow, and a, b, d, e fill up the eight: "ijhcabde+".
 */
function arrange({
  pinned = "",
  recent = "",
  ...options
}: Partial<AgentArrangement> & { pinned?: string; recent?: string }) {
  const { shown, canExpand } = arrangeAgents({
    agents: TEN,
    isPinned: (slug) => pinned.includes(slug),
    ranks: new Map(recent.split("").map((slug, rank) => [slug, rank])),
    search: "",
    expanded: false,
    ...options,
  });
  return `${shown.map(({ slug }) => slug).join("")}${canExpand ? "+" : ""}`;
}

it.each([
  ["the first eight", {}, "abcdefgh+"],
  ["the pinned ones first, then the recent ones", { pinned: "ij", recent: "hc" }, "ijhcabde+"],
  ["more than eight when more are pinned", { pinned: "abcdefghi" }, "abcdefghi+"],
  ["all when unfolded, without the recent ones in front", { pinned: "j", recent: "h", expanded: true }, "jabcdefghi+"],
  ["what is searched for, in all of them", { search: " J " }, "j"],
  ["the lead before the pinned ones", { agents: [...TEN, agent("x", " Brevin ")], pinned: "j" }, "xjabcdef+"],
  ["no more than there are", { agents: TEN.slice(0, 8), recent: "h" }, "habcdefg"],
])("lists %s", (_what, options, expected) => expect(arrange(options)).toBe(expected));
