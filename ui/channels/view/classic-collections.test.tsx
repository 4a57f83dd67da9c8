/*
 * Checks that a classic bookmark shows its text without the attachment marker, for people and
 * agents alike. The engine address is set before the import, so the module finds it while loading.
 */
import { render, screen } from "@testing-library/react";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { ClassicBookmarks } = await import("./classic-collections");

it.each(["user", "agent"])("shows a saved message without its files' places (%s)", async (author_type) => {
  const bookmark = { id: "m1", author_name: "Ines", author_type, content: "The roof\n[attachment:att_1]" };
  engine.answer(() => ({ json: { bookmarks: [bookmark] } }));
  render(<ClassicBookmarks slug="lab" />);
  // `textContent` is compared whole, so a leftover marker or line break would fail.
  expect((await screen.findByText(/The roof/)).textContent).toBe("The roof");
});
