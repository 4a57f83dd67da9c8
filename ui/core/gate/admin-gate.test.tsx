/*
 * Puts the admin gate in front of a fake host and checks who gets in, who is asked for the secret,
 * and which reason is given when it is refused. Each test describes its host as a situation, and
 * what it leaves out falls back to a plain user without an admin session, whose login is refused.
 * The modules are loaded anew for each situation, so no session is carried over from the test
 * before.
 */
import type { AdminTokenStatus, QorBridge } from "@shared/bridge";
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { installFakeHost } from "../session/testing/fake-host";

interface Situation {
  role?: "admin" | "user";
  status?: Partial<AdminTokenStatus>;
  /** What the engine answers to the host's admin token. */
  probe?: number;
  login?: boolean;
  /** Why the host could not even ask about the secret. */
  failure?: string;
}

async function enterConsole({ role = "user", status, probe = 200, login = false, failure }: Situation) {
  // Must come before the imports below: the session keeps its state in its modules, and both
  // imports have to share one fresh copy of it.
  vi.resetModules();
  const members: Partial<QorBridge> = {
    getAuth: async () => ({ token: "mine", user: { id: "u", name: "Ada", email: "a@b.example", role } }),
    adminTokenStatus: async () => ({
      state: "ready",
      migration: "done",
      migrationReason: null,
      present: false,
      ...status,
    }),
    adminFetch: async () => ({ status: probe, statusText: "", headers: [], body: new Uint8Array() }),
    adminLogin: async () => {
      // A throw stands for a host that could not ask, a plain `success: false` for a secret that
      // was turned down. The gate words the two differently.
      if (failure) throw new Error(failure);
      return login ? { success: true } : { success: false, error: "no" };
    },
  };
  installFakeHost(members);
  // Imported only once the fake host is installed, so that the modules find it from their first
  // line on.
  const { AdminGate } = await import("./index");
  const { adminHeaders, hasAdminSession } = await import("../session");
  render(
    <MemoryRouter>
      <AdminGate>The console</AdminGate>
    </MemoryRouter>,
  );
  return { adminHeaders, hasAdminSession };
}

describe("AdminGate", () => {
  it.each<[string, Situation, string]>([
    ["an administrator by role", { role: "admin" }, "The console"],
    ["a working admin session", { status: { present: true } }, "The console"],
    ["an admin session that the engine refuses", { status: { present: true }, probe: 401 }, "Admin Access"],
    ["a plain user", {}, "Admin Access"],
    ["a locked store", { status: { state: "locked", present: true } }, "Admin Access"],
  ])("shows %s: %s %s", async (_, situation, shown) => {
    await enterConsole(situation);
    expect(await screen.findByText(shown)).toBeTruthy();
  });

  it("frees an administrator by role from an admin session that has expired", async () => {
    const { adminHeaders, hasAdminSession } = await enterConsole({
      role: "admin",
      status: { present: true },
      probe: 401,
    });
    expect(await screen.findByText("The console")).toBeTruthy();
    // The probe answered 401, so the admin session is gone although the role alone opens the gate.
    // The headers then fall back to the user's own token.
    expect(hasAdminSession()).toBe(false);
    expect(adminHeaders()).toEqual({ Authorization: "Bearer mine" });
  });

  it("opens for the right secret", async () => {
    await enterConsole({ login: true });
    const secret = await screen.findByPlaceholderText("Admin secret...");
    // Blanks alone do not count as a secret. The field then holds "   open", which is trimmed
    // before it is sent.
    await userEvent.type(secret, "   {Enter}");
    expect(screen.getByRole("button", { name: "Continue" })).toHaveProperty("disabled", true);
    await userEvent.type(secret, "open{Enter}");
    expect(await screen.findByText("The console")).toBeTruthy();
  });

  it("asks for the secret again when its time is over", async () => {
    // Date is faked too, as the expiry is compared with it. The clock also moves along with real
    // time, since otherwise the waiting of `findByText` would stand still.
    vi.useFakeTimers({
      toFake: ["Date", "setInterval", "clearInterval", "setTimeout", "clearTimeout"],
      shouldAdvanceTime: true,
    });
    onTestFinished(() => void vi.useRealTimers());
    await enterConsole({ status: { present: true, expiresAt: Date.now() + 10 * 60_000 } });
    expect(await screen.findByText("The console")).toBeTruthy();
    // The session ends after 10 minutes; 11 leave room for the gate's minute tick to draw again
    // and notice it.
    await act(() => vi.advanceTimersByTimeAsync(11 * 60_000));
    expect(await screen.findByText("Admin Access")).toBeTruthy();
  });

  it.each<[Situation, string]>([
    [{}, "Invalid admin secret"],
    [{ failure: "Could not reach the server." }, "Could not reach the server."],
    [{ status: { state: "locked" } }, "Secure storage on this device is locked"],
    [{ status: { state: "unreachable", migration: "skipped-unreachable" } }, "This device has no usable keychain"],
  ])("says why it stays closed: %o", async (situation, reason) => {
    await enterConsole(situation);
    const secret = await screen.findByPlaceholderText("Admin secret...");
    await userEvent.type(secret, "open{Enter}");
    expect((await screen.findByRole("alert")).textContent).toContain(reason);
    // A refusal leaves the typed secret in the field, so it can be corrected and sent again.
    expect(secret).toHaveProperty("value", "open");
  });
});
