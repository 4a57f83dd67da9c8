/*
 * Runs the update card and the status popover against a fake desktop host and a fake engine. The
 * engine's address is set as a global first, and the two components are loaded after it. One test
 * pushes updater states through the host and compares the card's whole text after each push. The
 * other queues two health answers, opens the popover twice and counts the requests that reached
 * the engine.
 */
import type { UpdaterState } from "@shared/bridge";
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../../core/session/testing/fake-engine";
import { installFakeHost } from "../../../core/session/testing/fake-host";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(() => engine.stop());
/**
 * A static import would be hoisted above the stub and run before the address is set, so these are
 * awaited here.
 */
const { StatusPopover } = await import("./status-popover");
const { UpdateCard } = await import("./update-card");

const stateOf = (part: Partial<UpdaterState>): UpdaterState => ({
  status: "idle",
  version: null,
  progress: null,
  error: null,
  ...part,
});

it("offers each step of an update that is the user's", async () => {
  const steps: string[] = [];
  // A step notes its name and reports success, so the list at the end proves which calls were made
  // and in what order.
  const step = (name: string) => async () => {
    steps.push(name);
    return { ok: true } as const;
  };
  const host = installFakeHost({
    updaterState: async () => stateOf({ status: "checking" }),
    updaterDownload: step("download"),
    updaterInstall: step("install"),
  });
  const { container } = render(<UpdateCard />);
  // Lets the promise of the first state settle, so that the empty card below is the answer to
  // "checking" and not just the initial state.
  await act(async () => {});
  expect(container.textContent).toBe("");

  const become = (part: Partial<UpdaterState>) => act(() => host.push("onUpdaterState", stateOf(part)));
  become({ status: "available", version: "2.0.0" });
  expect(container.textContent).toBe("A new update is availablev2.0.0");
  await userEvent.tab();
  await userEvent.keyboard("{Enter}");
  become({ status: "downloading" });
  expect(container.textContent).toBe("Downloading update…0%");
  expect(screen.queryByRole("button")).toBeNull();
  // stateOf puts the version back to null, so the card shows the product's name where "v2.0.0"
  // stood before.
  become({ status: "downloaded" });
  expect(container.textContent).toBe("Restart to updateTamberlyn");
  await userEvent.tab();
  await userEvent.keyboard(" ");
  expect(steps).toEqual(["download", "install"]);
  become({ status: "error" });
  expect(container.textContent).toBe("");
});

it("asks how the engine is each time it is opened", async () => {
  // One answer for each opening. The second is neither "ok" nor "error", yet the panel words it as
  // "Error".
  engine.answer([{ json: { status: "ok" } }, { json: { status: "slow" } }]);
  render(<StatusPopover agentName="Almanac" agentModel="vantel-llm/coding" agentProvider="vantel" />);
  const pill = screen.getByRole("button", { name: "v1.3.2" });
  await userEvent.click(pill);
  expect(await screen.findByText("Connected")).toBeTruthy();
  expect(screen.getByText("Coding")).toBeTruthy();
  expect(screen.getByText("Vantel")).toBeTruthy();
  await userEvent.click(screen.getByRole("button", { name: "Close" }));
  await userEvent.click(pill);
  expect(await screen.findByText("Error")).toBeTruthy();
  expect(engine.requests).toHaveLength(2);
});
