/*
 * Checks the button against a fake host in place of the desktop bridge. The host's answers depend
 * on two variables, `readiness` and `isEndable`, which are read at each call, so a test can change
 * the computer's state halfway. One test covers a single run on a goal, one covers hosting, and
 * one covers a host that is not ready yet.
 */
import type { HostReadiness } from "@shared/bridge";
import { act, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, it, vi } from "vitest";
import { localStore } from "../../core/session";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { RunHereButton } from "./run-here-button";

let readiness: HostReadiness["state"] = "ready";
/**
 * While false, the host refuses both to stop an agent and to reset its sessions.
 */
let isEndable = true;
const agentLaunchHere = vi.fn();
const agentHostSessions = vi.fn();
const agentHostReadiness = vi.fn(async () => ({ state: readiness }));

beforeEach(() => {
  readiness = "ready";
  isEndable = true;
  // The choice to keep sessions is stored outside the component and would otherwise carry over
  // into the next test.
  localStore.set("qor.hostPersistSessions", null);
  // mockClear forgets the calls but keeps the implementation, which agentHostReadiness needs
  // because it gets none below.
  for (const call of [agentLaunchHere, agentHostSessions, agentHostReadiness]) call.mockClear();
  agentLaunchHere.mockResolvedValue({ ok: true, pid: 7 });
  // Called without an action it only reports the count, which works even when ending is refused.
  agentHostSessions.mockImplementation(async (_id, action) => ({ ok: action ? isEndable : true, sessions: 1 }));
  installFakeHost({
    agentLaunchHere,
    agentHostSessions,
    agentHostReadiness,
    agentLaunchStatus: async () => ({ running: false }),
    agentLaunchStop: async () => ({ ok: isEndable, stopped: isEndable }),
  });
});

const show = (turnHost: string | null) => {
  render(<RunHereButton agentId="agt" agentName="Almanac" turnHost={turnHost} />);
  return userEvent.setup();
};
const button = (name: string) => screen.findByRole("button", { name });

it("runs an agent once on a goal, and says why it may not", async () => {
  const user = show("engine");
  await user.click(await button("Run here"));
  // Holds for one call. The second attempt falls back to the success set in beforeEach.
  agentLaunchHere.mockResolvedValueOnce({ ok: false, error: "launch-credential mint refused (no admin session)" });
  // Typed without clicking the field first, so this also relies on the form taking the focus. The
  // spaces around the goal must not reach the host.
  await user.keyboard(" Check the probes {Enter}");
  expect((await screen.findByRole("alert")).textContent).toBe("Sign in as an admin to launch agents locally.");
  await user.click(screen.getByRole("button", { name: "Run" }));
  expect(await button("Stop local")).toBeTruthy();
  // The second entry shows that the goal outlived the refusal: it was not typed again.
  expect(agentLaunchHere.mock.calls).toEqual([
    ["agt", "Check the probes"],
    ["agt", "Check the probes"],
  ]);
  // Readiness matters only for hosting, so a run on a goal must not ask for it.
  expect(agentHostReadiness).not.toHaveBeenCalled();
});

it("hosts an agent with its sessions kept, and does not call one stopped that runs on", async () => {
  const user = show("local");
  await user.click(await screen.findByRole("checkbox", { name: "Keep sessions" }));
  await user.click(await button("Host this agent"));
  expect(agentLaunchHere).toHaveBeenCalledExactlyOnceWith("agt", "--host", { persistSessions: true });
  expect(await screen.findByText("1 session")).toBeTruthy();

  isEndable = false;
  await user.click(await button("Stop hosting"));
  expect((await screen.findByRole("alert")).textContent).toBe("Could not stop the agent.");
  // This button exists only while the agent counts as running, so finding it proves that the
  // failed stop did not change that.
  await user.click(await button("New session"));
  expect(await screen.findByText("Could not reset the sessions.")).toBeTruthy();
  isEndable = true;
  await user.click(await button("New session"));
  expect(screen.queryByText("1 session")).toBeNull();
  await user.click(await button("Stop hosting"));
  // The box is back once hosting has ended, and still ticked. This click unticks it, which must
  // sweep the stored sessions.
  await user.click(await screen.findByRole("checkbox", { name: "Keep sessions" }));
  expect(agentHostSessions).toHaveBeenLastCalledWith("agt", "sweep");
});

it("waits for Claude Code, and asks once for all agents", async () => {
  readiness = "needs-login";
  show("local");
  render(<RunHereButton agentId="other" agentName="Porter" turnHost="local" />);
  await waitFor(() => expect(screen.getAllByText("Sign in: run `claude /login`")).toHaveLength(2));
  // Two buttons are on screen, yet the host was asked once: they share the answer.
  expect(agentHostReadiness).toHaveBeenCalledOnce();
  readiness = "ready";
  // Coming back to the window triggers a new check, and both buttons must follow it.
  await act(async () => void window.dispatchEvent(new Event("focus")));
  await waitFor(() => expect(screen.getAllByRole("button", { name: "Host this agent" })).toHaveLength(2));
});
