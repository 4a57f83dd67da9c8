/*
 * Checks against a fake engine that the dialog of an opened task goes away when a channel is
 * opened while the chat screen is already showing.
 */
import { act, render, screen, waitFor } from "@testing-library/react";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
/**
 * Imported only after the engine's address is set, since static imports would be evaluated before
 * the stub.
 */
const { openPlace } = await import("@core");
const { showTask, useShownTask } = await import("../../../crewline");
const { OpenedTask } = await import("./opened-task");

function ShownTask() {
  const task = useShownTask();
  return task && <OpenedTask task={task} />;
}

it("makes way for a channel that a link opens on the same screen", async () => {
  // With the request left hanging, the dialog keeps its opening label "Task"; a loaded task would
  // put its key or title there.
  engine.answer(() => "hang");
  location.hash = "/chat";
  await new Promise((resolve) => window.addEventListener("hashchange", resolve, { once: true }));
  render(<ShownTask />);
  act(() => showTask("TASK-1"));
  await screen.findByRole("dialog", { name: "Task" });
  act(() => void openPlace({ kind: "channel", slug: "firmware" }));
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
});
