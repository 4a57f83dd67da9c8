/*
 * Follows the classic project page through a change of project, with a fake engine for its
 * requests and a fake host for the folder and the session. One variable, `label`, stands behind
 * both folder calls of the host, so a pick changes what later listings answer. The steps build on
 * each other: the session must have been started before the change of folder can cancel it, and
 * the second project is shown last.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { fakeSessionHost } from "../testing/fake-session";

const engine = await startFakeEngine();
// The address must be in place before the page's module is evaluated. A static import would run
// ahead of this line, hence the dynamic one below.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { ClassicProjectPage } = await import("./classic-project-page");
afterAll(engine.stop);

const pageOf = (agentId: string, projectId: string) => (
  <ClassicProjectPage
    agentId={agentId}
    projectId={projectId}
    onSelectConversation={() => undefined}
    onNewConversation={() => undefined}
  />
);

it("goes from one project to another with its name, its folder and its session", async () => {
  const session = fakeSessionHost();
  let label = "offsets";
  installFakeHost({
    ...session.host,
    codeStatus: async () => ({ enabled: true }),
    agentHostReadiness: async () => ({ state: "ready" }),
    // The label carries the project's id, so the text on the screen tells which project was asked
    // for: "agateway" for a, "bgateway" for b.
    codeRootList: async (projectId) => ({
      ok: true,
      roots: [{ rootId: `root of ${label}`, label: projectId + label }],
    }),
    codeFsList: async () => ({ ok: true, entries: [], truncated: false }),
    codeRootPick: async () => {
      label = "gateway";
      return { ok: true, root: { rootId: "root of gateway", label } };
    },
  });
  // Only agent one gets a list of projects. For agent two the request fails with 500, and the
  // heading has to fall back to "Project".
  engine.answer(({ path }) => {
    if (path.includes("projects/agent/one")) return { json: { projects: [{ id: "a", name: "Tables" }] } };
    return path.includes("projects") ? { status: 500 } : { json: { conversations: [{ id: "c1", title: "Probes" }] } };
  });
  const user = userEvent.setup();
  const { rerender } = render(pageOf("one", "a"));
  expect(await screen.findByText("Tables")).toBeTruthy();
  expect(await screen.findByText("1 conversation in this project")).toBeTruthy();
  await user.click(await screen.findByRole("tab", { name: "Code" }));
  await user.click(await screen.findByRole("button", { name: "Session" }));
  await user.type(screen.getByRole("textbox"), "Go{Enter}");
  // The trip to the files and back checks that the transcript is still there afterwards.
  await user.click(screen.getByRole("button", { name: "Files" }));
  await user.click(screen.getByRole("button", { name: "Session" }));
  expect(screen.getByText("Go")).toBeTruthy();

  await user.click(screen.getByRole("button", { name: "Change folder" }));
  expect(await screen.findByText("agateway")).toBeTruthy();
  expect(session.host.codeSessionCancel).toHaveBeenCalledExactlyOnceWith("one");

  rerender(pageOf("two", "b"));
  await waitFor(() => expect(screen.getByRole("heading", { name: "Project" })).toBeTruthy());
  expect(await screen.findByText("bgateway")).toBeTruthy();
});
