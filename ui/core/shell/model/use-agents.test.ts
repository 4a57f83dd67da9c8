/*
 * Tries `pickAgent` on short lists of agents, some of them locked, and compares only the slug of
 * what comes back.
 */
import { expect, it } from "vitest";
import type { AgentConfig } from "../stores";
import { pickAgent } from "./use-agents";

const agent = (slug: string, locked = false): AgentConfig => ({ id: slug, slug, name: slug, locked });

// Each row holds the list, the wanted slug and the expected one. With "nobody" wanted, an unlocked
// "general" wins, then another unlocked agent, then a locked one.
it.each([
  [[agent("almanac"), agent("ossen-orchestrator")], "ossen-orchestrator", "ossen-orchestrator"],
  [[], "ossen-orchestrator", "ossen-orchestrator"],
  [[agent("almanac"), agent("general")], "nobody", "general"],
  [[agent("general", true), agent("almanac")], "nobody", "almanac"],
  [[agent("payroll", true), agent("general", true)], "nobody", "payroll"],
  [[], "nobody", undefined],
])("begins with an agent that the user may talk to (%#)", (agents, wanted, slug) =>
  expect(pickAgent(agents, wanted)?.slug).toBe(slug),
);
