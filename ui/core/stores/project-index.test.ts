/*
 * Runs the project index against a fake engine whose answers each test sets, and checks when the
 * index counts as complete and when the engine is asked anew. The engine's address is stubbed
 * before the modules are imported dynamically, since static imports would run first.
 */
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(() => engine.stop());
const { clearUserAuth } = await import("../session");
const { loadProjectIndex } = await import("./project-index");

beforeEach(() => clearUserAuth());

const agentsAnd = (count: number, failing = "") => {
  engine.answer(({ path }) => {
    if (path.startsWith("/api/user/agents")) {
      return { json: { agents: Array.from({ length: count }, (_, at) => ({ id: `a${at}`, slug: `agent-${at}` })) } };
    }
    // With the default of an empty text this matches only a path that ends in a slash, so no agent
    // fails.
    if (path.endsWith(`/${failing}`)) return { status: 500 };
    return { json: { projects: [{ id: `p-${path.split("/").at(-1)}`, name: "" }] } };
  });
};

it("knows that it is complete only when every agent has answered", async () => {
  agentsAnd(2);
  const index = await loadProjectIndex();
  expect(index.complete).toBe(true);
  expect(index.projects[0]).toEqual({
    id: "p-a0",
    name: "Untitled project",
    agentId: "a0",
    agentName: "agent-0",
  });

  agentsAnd(2, "a1");
  expect(await loadProjectIndex(true)).toMatchObject({ complete: false, projects: [{ id: "p-a0" }] });
  agentsAnd(61);
  // Only the first 60 of the 61 agents are asked, so the index is incomplete although no request
  // failed.
  expect(await loadProjectIndex(true)).toMatchObject({ complete: false, projects: { length: 60 } });
});

it("asks again after a failure and for another user, else once a minute", async () => {
  engine.answer([{ status: 500 }]);
  await expect(loadProjectIndex()).rejects.toThrow();
  agentsAnd(1);
  await Promise.all([loadProjectIndex(), loadProjectIndex()]);
  // One request for the agents and one for the projects of a0 serve both calls.
  expect(engine.requests).toHaveLength(2);
  clearUserAuth();
  await loadProjectIndex();
  expect(engine.requests).toHaveLength(4);
});
