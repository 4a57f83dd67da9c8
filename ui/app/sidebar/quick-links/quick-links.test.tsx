import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen } from "@testing-library/react";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { QuickLinks, setScheduledAlerts } = await import(".");
afterAll(engine.stop);

it("counts what waits behind each link, and hides what the workspace does not have", async () => {
  engine.answer(({ path }) =>
    path.startsWith("/api/me/saved-items")
      ? { json: { items: Array(50).fill({}), nextCursor: "more" } }
      : { json: { byCategory: { threads: 12 } } },
  );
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
  const { rerender } = render(links);
  expect((await screen.findByRole("button", { name: "Later, 50+" })).textContent).toBe("Later50+");
  expect((await screen.findByRole("button", { name: "Threads, 12" })).textContent).toBe("Threads9+");
  const drafts = screen.getByRole("button", { name: "Drafts, 2", current: "page" });
  expect(drafts.className).toBe("row");
  expect(screen.queryByRole("button", { name: /Scheduled/ })).toBeNull();

  setScheduledAlerts({ available: true, unread: 1 });
  rerender(links);
  expect(await screen.findByRole("button", { name: "Scheduled, 1" })).toBeTruthy();
});
