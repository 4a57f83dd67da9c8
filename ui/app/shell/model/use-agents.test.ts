/*
 * Checks the choice of the first agent as a plain function, and the hook's `loading` flag against
 * a fake engine. All tests here share that one engine, so a hook test sets its answer before it
 * renders, and may swap it halfway.
 */
import type { AgentConfig } from "@core";
import { act, renderHook } from "@testing-library/react";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(() => engine.stop());
/**
 * Static imports are hoisted above the stub; this one runs after it, so the modules load with the
 * engine's address already set.
 */
const { pickAgent, useAgents } = await import("./use-agents");

const agent = (slug: string, locked = false): AgentConfig => ({ id: slug, slug, name: slug, locked });

// With every agent locked, `open` is empty and `agents[0]` decides: "payroll", though "general" is
// listed too.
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

it("does not take a list that is late for an empty one", () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  engine.answer(() => "hang");
  const { result } = renderHook(() => useAgents(undefined));
  expect(result.current.loading).toBe(true);
  // 6000 ms is past the 5000 of `PATIENCE_MS`: `loading` ends while the value is still undefined.
  act(() => void vi.advanceTimersByTime(6000));
  expect(result.current).toMatchObject({ loading: false, agentList: { isAwaited: true, failed: false } });
  vi.useRealTimers();
});

it("keeps the screen while a list that failed is asked for again", async () => {
  engine.answer(() => ({ status: 503 }));
  const { result } = renderHook(() => useAgents(undefined));
  await vi.waitFor(() => expect(result.current.agentList.failed).toBe(true));
  engine.answer(() => "hang");
  // The retry makes `isAwaited` true again, but the failure has already set `isPatient` to false,
  // which nothing reverts.
  act(() => result.current.agentList.reload());
  expect(result.current).toMatchObject({ loading: false, agentList: { isAwaited: true } });
});
