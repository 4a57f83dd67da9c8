import { render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { PinsTab } = await import("./pins-tab");

it("draws of many long pins only so much at once", async () => {
  const contents = ["- long\n".repeat(5000), ...Array<string>(150).fill("- short\n".repeat(45)), "- last"];
  const pins = contents.map((content, id) => ({ id: String(id), content }));
  engine.answer(() => ({ json: { pins } }));
  render(<PinsTab slug="lab" version={0} onJump={() => undefined} />);
  const items = await screen.findAllByRole("article");
  const marksOf = (item = document.body) => within(item).queryAllByRole("listitem").length;
  expect(marksOf(items[0])).toBeLessThan(1000);
  expect(marksOf(items[1])).toBe(45);
  expect(marksOf()).toBeLessThan(5000);
  // Out of sight, and so as it was written.
  expect(items.at(-1)?.querySelector(".text")?.textContent).toBe("- last");

  await userEvent.click(screen.getByRole("button", { name: "Show more" }));
  expect(items[0]?.textContent?.match(/long/g)).toHaveLength(5000);
});

it("says of a message that is only a picture what it is", async () => {
  engine.answer(() => ({ json: { pins: [{ id: "1", content: "[attachment:att_1]" }] } }));
  render(<PinsTab slug="lab" version={0} onJump={() => undefined} />);
  expect(within(await screen.findByRole("article")).getByText("Sent a file")).toBeTruthy();
});
