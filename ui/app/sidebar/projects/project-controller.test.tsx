/*
 * Runs the project modules against a fake engine and, where folders matter, a fake host, from the
 * pure joining of rows up to the rendered shell. The engine's address is set before the modules
 * are loaded. The controller tests share one shell object whose active project stays "prj_1",
 * since its mocked setters change nothing. The engine gets its answers before the render or event
 * that asks for them.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, render, renderHook, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../../core/session/testing/fake-engine";
import { installFakeHost } from "../../../core/session/testing/fake-host";

const engine = await startFakeEngine();
// Static imports run before the module body, so the modules under test are imported dynamically
// below, once this address is in place.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { joinBindingsWithIndex, ProjectShell, projectPaletteEntries, useProjectController } = await import(".");
const { openPlace } = await import("../../../core/places");
const { notifyProjectSaved } = await import("../../../core/stores/project-index");
afterAll(engine.stop);

const OSSEN = { id: "ossen-orchestrator", slug: "ossen-orchestrator", name: "Ossen" };
const ALMANAC = { id: "agt_1", slug: "almanac", name: "Almanac" };

const INDEX = {
  projects: [{ id: "prj_1", name: "Tables", agentId: "agt_1", agentName: "Almanac" }],
  complete: true,
};
const BINDINGS = [
  { rootId: "r1", projectId: "prj_1", label: "offsets" },
  { rootId: "r2", projectId: "gone", label: "old" },
];

it("tells a project that is gone from one that nobody could look up", () => {
  // The bindings are the same both times; "gone" matches no project, and the index's complete flag
  // alone decides between the two states.
  const states = (complete: boolean) =>
    joinBindingsWithIndex(BINDINGS, { ...INDEX, complete }).map(({ state }) => state);
  expect([states(true), states(false)]).toEqual([
    ["ok", "stale"],
    ["ok", "unknown"],
  ]);
});

it("offers projects and their folders to the search", () => {
  expect(projectPaletteEntries(null, BINDINGS)).toEqual([]);
  // The folder "old" yields no entry, because its project is not in the index.
  expect(projectPaletteEntries(INDEX, BINDINGS).map(({ id, label, hint, req }) => [id, label, hint, req.tab])).toEqual([
    ["project:prj_1", "Open project: Tables", "Almanac", "conversations"],
    ["projectcode:r1", "Open project files: offsets", "Almanac › Tables", "code"],
  ]);
});

const shell = {
  orchestrator: OSSEN,
  activeAgent: ALMANAC,
  activeProjectId: "prj_1",
  view: "home",
  openAgent: vi.fn(),
  bumpHome: vi.fn(),
  setActiveProjectId: vi.fn(),
  setActiveConversationId: vi.fn(),
  setProjectComposing: vi.fn(),
};

const control = (agents = [ALMANAC]) =>
  renderHook((listed: (typeof ALMANAC)[]) => useProjectController({ ...shell, agents: listed }), {
    initialProps: agents,
  });

beforeEach(() => {
  for (const call of [shell.openAgent, shell.setActiveProjectId]) call.mockClear();
});

it("opens a project that was asked for once its agent is listed", () => {
  // The request is made before any controller is mounted and has to wait until the agent is there.
  openPlace({ kind: "project", agentId: "agt_1", projectId: "prj_2", tab: "code" });
  const { result, rerender } = control([]);
  expect(shell.openAgent).not.toHaveBeenCalled();
  rerender([ALMANAC]);
  expect(shell.openAgent).toHaveBeenCalledExactlyOnceWith(ALMANAC);
  expect(shell.setActiveProjectId).toHaveBeenCalledExactlyOnceWith("prj_2");
  expect(result.current.projectTab).toBe("code");

  // Neither request may open anything: the first names an agent that is not listed, the second has
  // a project id of 129 characters.
  act(() => openPlace({ kind: "project", agentId: "nobody", projectId: "prj_3", tab: "code" }));
  act(() => openPlace({ kind: "project", agentId: "agt_1", projectId: "x".repeat(129), tab: "code" }));
  rerender([ALMANAC]);
  expect(shell.openAgent).toHaveBeenCalledOnce();
});

it("starts a coding session in the project's folder, which the user chooses where there is none", async () => {
  // The fake host reads this variable at call time, so reassigning it changes the next answer of
  // the folder picker.
  let picked: Awaited<ReturnType<NonNullable<Window["qor"]>["codeRootPick"]>> = { ok: false, code: "root-missing" };
  installFakeHost({
    codeStatus: async () => ({ enabled: true }),
    codeRootListAll: async () => ({
      ok: true,
      roots: [{ ...BINDINGS[0]! }, { rootId: "r3", projectId: "ch_1", label: "x" }],
    }),
    codeRootList: async () => ({ ok: true, roots: [] }),
    codeRootPick: async () => picked,
  });
  engine.answer([{ json: { agents: [{ id: "agt_1", name: "Almanac" }] } }, { json: { projects: INDEX.projects } }]);
  const { result } = control();
  // The host also lists "ch_1", which must have been filtered out by now.
  await waitFor(() => expect(result.current.homeNav?.boundProjectIds).toEqual(new Set(["prj_1"])));

  await act(() => result.current.newSession("prj_1"));
  expect(result.current.sessionNotice).toBe("The bound folder is missing or unreachable. Choose it again.");
  // A cancelled choice is no failure: the earlier notice goes away and no session begins.
  picked = { ok: true, cancelled: true };
  await act(() => result.current.newSession("prj_1"));
  expect([result.current.sessionNotice, result.current.sessionKey]).toEqual([null, null]);
  picked = { ok: true, root: { rootId: "r9", label: "offsets" } };
  // Both calls start before either has found a folder, and one session is to come of it.
  await act(() => Promise.all([result.current.newSession("prj_1"), result.current.newSession("prj_1")]));
  expect(result.current.sessionKey).toBe("s1");
  act(() => result.current.homeNav?.onRemoveSession("s1"));
  expect(result.current.sessionKey).toBeNull();
});

it("keeps the conversation and the files of a project while the other is shown, and its latest name above", async () => {
  installFakeHost({
    codeRootList: async () => ({ ok: true, roots: [{ rootId: "r1", label: "offsets" }] }),
    codeFsList: async () => ({ ok: true, entries: [], truncated: false }),
  });
  engine.answer([{ json: { projects: INDEX.projects } }]);
  const onTab = vi.fn();
  const shown = (tab: "conversations" | "code") => (
    <ProjectShell
      agentId="agt_1"
      projectId="prj_1"
      codeEnabled
      tab={tab}
      sessionKey={null}
      conversationOpen
      sessionNotice={null}
      onTab={onTab}
      onOpenProjectHome={() => undefined}
      onOpenSession={() => undefined}
      onRemoveSession={() => undefined}
    >
      <main>
        <input aria-label="Message" />
      </main>
    </ProjectShell>
  );
  const { rerender } = render(shown("conversations"));
  const user = userEvent.setup();
  expect(screen.queryByText("This folder is empty.")).toBeNull();
  await user.type(screen.getByRole("textbox"), "half a sentence");
  screen.getByRole("tab", { name: "Conversation" }).focus();
  // From the first tab the left arrow wraps round to the last, which is Files.
  await user.keyboard("{ArrowLeft}");
  expect(onTab).toHaveBeenCalledWith("code");

  rerender(shown("code"));
  // The query passes over hidden elements; the input is still mounted and keeps its text.
  expect(screen.queryByRole("textbox")).toBeNull();
  expect(screen.getByRole("main")).toBe(screen.getByTestId("project-shell"));
  const files = await screen.findByText("This folder is empty.");
  rerender(shown("conversations"));
  // With an open conversation the child's own main element is the sole one, so the shell gives up
  // the role.
  expect(screen.getByRole("main")).toBe(screen.getByRole("textbox").parentElement);
  expect(screen.getByRole("textbox")).toHaveProperty("value", "half a sentence");
  expect(files.closest("[hidden]")).toBeTruthy();
  expect(await screen.findByRole("button", { name: "Tables" })).toBeTruthy();
  engine.answer([{ json: { projects: [{ id: "prj_1", name: "Offsets" }] } }]);
  // The save notice makes the shell ask for the name again, which the engine now answers with
  // "Offsets".
  act(notifyProjectSaved);
  expect(await screen.findByRole("button", { name: "Offsets" })).toBeTruthy();
});
