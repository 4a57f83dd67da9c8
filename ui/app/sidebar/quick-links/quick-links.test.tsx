/*
 * Renders the sidebar's quick links against a fake engine and checks the counts on their buttons.
 * The engine's address goes onto the global object before the dynamic imports, so it is there when
 * those modules are evaluated. One function answers by path, and a flag changes what it says of
 * scheduled tasks midway.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../../core/session/testing/fake-engine";
import { tokenOf } from "../../../core/session/testing/fake-host";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { QuickLinks } = await import(".");
const { setUserToken } = await import("../../../core/session/user-auth");
afterAll(engine.stop);

it("counts what waits behind each link, and hides what the workspace does not have", async () => {
  const ended = { id: "r1", task_id: "t1", scheduled_for: "2099-01-01T07:00:00Z", outcome: "succeeded" };
  let hasScheduledTasks = true;
  engine.answer(({ path }) => {
    // Fifty items with a further cursor give a count of 50 that is only the beginning, hence
    // "50+".
    if (path.startsWith("/api/me/saved-items")) return { json: { items: Array(50).fill({}), nextCursor: "more" } };
    if (path.startsWith("/api/user/scheduled-tasks"))
      return hasScheduledTasks ? { json: { tasks: [], runs: [ended] } } : { status: 404 };
    return { json: { byCategory: { threads: 12 } } };
  });
  setUserToken(tokenOf({ exp: 4e9 }));
  const click = vi.fn();
  const links = (
    <QuickLinks
      draftsActive
      directoriesActive={false}
      activityUnread={3}
      drafts={2}
      onThreads={click}
      onDrafts={click}
      onDirectories={click}
      onLater={click}
      onScheduled={click}
    />
  );
  render(links);
  expect((await screen.findByRole("button", { name: "Later, 50+" })).textContent).toBe("Later50+");
  // The accessible name keeps the exact 12, while the badge in the text is cut to "9+".
  expect((await screen.findByRole("button", { name: "Threads, 12" })).textContent).toBe("Threads9+");
  const drafts = screen.getByRole("button", { name: "Drafts, 2", current: "page" });
  expect(drafts.className).toBe("row");
  expect(await screen.findByRole("button", { name: "Scheduled, 1" })).toBeTruthy();

  // Focus makes the sidebar ask again; the 404 it now gets takes the row away.
  hasScheduledTasks = false;
  fireEvent.focus(window);
  await waitFor(() => expect(screen.queryByRole("button", { name: /Scheduled/ })).toBeNull());
});
