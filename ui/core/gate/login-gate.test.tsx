/*
 * Drives the login gate through whole windows: a fake engine answers the session check, a fake
 * host stands in for the bridge, and the gate is drawn around a plain text. A test sets what the
 * host holds and how the engine answers, opens a window with openWindow, then reads the page, the
 * gate's user and the number of checks. The engine is shared by the tests, while the modules are
 * loaded afresh for each window. Answers that hang are used to show what the gate does without
 * waiting.
 */
import type { AuthResult, QorBridge, UserData } from "@shared/bridge";
import { act, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { startFakeEngine } from "../session/testing/fake-engine";
import { installFakeHost, tokenOf } from "../session/testing/fake-host";

/**
 * One engine serves the whole run. Its address is set before any openWindow imports the gate.
 */
const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);

const HOUR = 3_600_000;
const user: UserData = { id: "u1", name: "Ada", email: "ada@example.com", role: "user" };
/**
 * A token counts its expiry in seconds, the clock in milliseconds: tokenFor(120) runs out about
 * two minutes from now.
 */
const tokenFor = (seconds: number) => tokenOf({ exp: Math.floor(Date.now() / 1000) + seconds });
const checks = () => engine.requests.filter((request) => request.path === "/api/auth/me").length;

/** A window with a screen behind the gate, whose host holds the session. */
async function openWindow(members: Partial<QorBridge>, verifiedMsAgo?: number, isLoaded = false) {
  // The gate's user lives in a module, so without the reset one test would inherit the user of the
  // test before. The import below has to follow it, and the host and the time of the last check
  // are in place before the first drawing.
  vi.resetModules();
  const host = installFakeHost(members);
  // A negative age puts the check into the future: -HOUR becomes an hour from now.
  if (verifiedMsAgo !== undefined) localStorage.setItem("qor:auth-verified-at", String(Date.now() - verifiedMsAgo));
  const { LoginGate, getGateUser } = await import("./index");
  // Loads the session into the same module copy that the gate uses, so that the gate's first state
  // is already "open" and not "checking".
  if (isLoaded) await (await import("../session")).loadSession();
  render(<LoginGate>The screen</LoginGate>);
  return { host, getGateUser };
}

const holding = (token: string): Partial<QorBridge> => ({ getAuth: async () => ({ token, user }) });

beforeEach(() => engine.answer([{ json: { user } }]));

describe("a kept session", () => {
  it("passes before the engine has answered, and is checked behind the screen", async () => {
    // With an engine that hangs, the screen can come from the kept session alone. 120 seconds of
    // validity and a check 23 hours old are both still enough; the table below has the values that
    // are not.
    engine.answer(() => "hang");
    await openWindow(holding(tokenFor(120)), 23 * HOUR);
    expect(await screen.findByText("The screen")).toBeTruthy();
    await waitFor(() => expect(checks()).toBe(1));
  });

  it("shows the screen and nothing before it once the host has given the session", async () => {
    engine.answer(() => "hang");
    // Collects whatever is added to the page, so that a spinner shown for a moment is caught even
    // after it is gone. The texts are read at the end, when the container holds the screen, which
    // is why one text is expected for the lot.
    const drawn: Node[] = [];
    const observer = new MutationObserver((changes) => drawn.push(...changes.flatMap((one) => [...one.addedNodes])));
    observer.observe(document.body, { childList: true, subtree: true });
    const { getGateUser } = await openWindow(holding(tokenFor(7200)), HOUR, true);
    observer.disconnect();
    expect(new Set(drawn.map(({ textContent }) => textContent))).toEqual(new Set(["The screen"]));
    expect(getGateUser()).toEqual(user);
    await waitFor(() => expect(checks()).toBe(1));
  });

  // Each row spoils one condition and keeps the other good. The gate then stays at "checking",
  // because the engine's answer is awaited and does not come.
  it.each([
    ["verified 25 hours ago", 120, 25 * HOUR],
    ["valid for 30 seconds", 30, HOUR],
    ["verified in the future", 120, -HOUR],
  ])("waits for the engine when %s", async (_, validSeconds, verifiedMsAgo) => {
    engine.answer(() => "hang");
    await openWindow(holding(tokenFor(validSeconds)), verifiedMsAgo);
    await waitFor(() => expect(checks()).toBe(1));
    expect(screen.getByRole("progressbar", { name: "Loading" })).toBeTruthy();
    expect(screen.queryByText("The screen")).toBeNull();
  });

  it("gives way to the card, with the reason, once it is dead", async () => {
    engine.answer([{ status: 401 }]);
    // The token still looks fresh, so the gate opens first. The check behind it then fails and its
    // renewal is refused as invalid, which leads to "expired" and its notice, not to the plain
    // card.
    const dead = { ...holding(tokenFor(7200)), refreshToken: async () => ({ ok: false, invalid: true }) };
    const { getGateUser } = await openWindow(dead, HOUR);
    expect(await screen.findByText("Your session expired. Please sign in again to continue.")).toBeTruthy();
    expect(getGateUser()).toBeNull();
  });

  it("opens no screen when it was dead at the start, though the host still holds it", async () => {
    engine.answer(() => ({ status: 401 }));
    // The first call is the gate's own at the start, the second comes from the card looking for a
    // sign-in that has ended meanwhile. That second look must not let the dead session in.
    const getAuth = vi.fn(async () => ({ token: "dead", user }));
    await openWindow({ getAuth, refreshToken: async () => ({ ok: false, invalid: true }) });
    await screen.findByRole("textbox", { name: "Email" });
    await waitFor(() => expect(getAuth).toHaveBeenCalledTimes(2));
    // Nothing announces that a screen stays away, so a wrongly opened one is given 50 ms to
    // appear.
    await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
    expect(screen.queryByText("The screen")).toBeNull();
  });

  it("is looked at again when there is reason to, but not at every focus", async () => {
    const { host } = await openWindow(holding(tokenFor(7200)), HOUR);
    await waitFor(() => expect(checks()).toBe(1));
    await screen.findByText("The screen");
    // A newer time shows that the first check has ended. While it runs, another recheck returns
    // without asking the engine, and the focus below would not be counted.
    await waitFor(() =>
      expect(Number(localStorage.getItem("qor:auth-verified-at"))).toBeGreaterThan(Date.now() - HOUR),
    );
    // The first focus checks, since the time of the last one starts at 0. The other nine fall
    // within the minute and are dropped, so the count goes from 1 to 2.
    for (let i = 0; i < 10; i++) act(() => void window.dispatchEvent(new Event("focus")));
    await waitFor(() => expect(checks()).toBe(2));
    await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
    expect(checks()).toBe(2);
    // The host's signal does not wait for the minute to pass.
    act(() => host.push("onAuthExpired", { code: 1008 }));
    await waitFor(() => expect(checks()).toBe(3));
  });

  it("is renewed until the host has its connections again, when only something on the way has refused it", async () => {
    const refreshToken = vi.fn<QorBridge["refreshToken"]>(async () => ({ ok: true, invalid: false }));
    // The engine still accepts the session, so the refused renewal does not end it. The gate tries
    // again after ten seconds, and the second renewal succeeds.
    refreshToken.mockResolvedValueOnce({ ok: false, invalid: true });
    const { host } = await openWindow({ ...holding(tokenFor(7200)), refreshToken }, HOUR);
    await screen.findByText("The screen");
    // The screen listens to its host a moment after it is drawn.
    await act(async () => undefined);
    // The clock is replaced before the signal, so that the ten-second timer is set on the fake
    // one.
    vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 1000 });
    onTestFinished(() => void vi.useRealTimers());
    act(() => host.push("onAuthExpired", { code: 401 }));
    await waitFor(() => expect(refreshToken).toHaveBeenCalledTimes(2));
    expect(screen.getByText("The screen")).toBeTruthy();
  });
});

describe("the sign-in card", () => {
  // Opens a window whose host holds no session, which leads straight to the card. Slack refuses
  // without a reason here.
  const signedOut = (login: (email: string, password: string) => Promise<AuthResult>) =>
    openWindow({ getAuth: async () => null, login, slackLogin: async () => ({ success: false, error: "" }) });

  it("lets in whom the host signs in, and says why it refused before", async () => {
    const login = vi.fn(
      async (_email: string, password: string): Promise<AuthResult> =>
        password === "right"
          ? { success: true, token: "t", user }
          : { success: false, error: "Invalid email or password" },
    );
    const { getGateUser } = await signedOut(login);
    const email = await screen.findByRole("textbox", { name: "Email" });
    await waitFor(() => expect(document.activeElement).toBe(email));
    // The spaces around the address are there to be trimmed; the last call is expected without
    // them.
    await userEvent.type(email, " ada@example.com ");
    await userEvent.type(screen.getByPlaceholderText("Password"), "wrong{Enter}");
    expect((await screen.findByRole("alert")).textContent).toBe("Invalid email or password");
    // The card keeps the refused password, and typing on would give "wrongright".
    await userEvent.clear(screen.getByPlaceholderText("Password"));
    await userEvent.type(screen.getByPlaceholderText("Password"), "right{Enter}");
    expect(await screen.findByText("The screen")).toBeTruthy();
    expect(login).toHaveBeenLastCalledWith("ada@example.com", "right");
    expect(getGateUser()).toEqual(user);
  });

  it("gives the focus back to its button after a refusal", async () => {
    await signedOut(async () => {
      // Lets the card draw its button as switched off before the focus is taken away.
      await new Promise((resolve) => setTimeout(resolve));
      // In a browser, a button that is switched off drops the focus.
      const other = document.body.appendChild(document.createElement("button"));
      other.focus();
      // Removing the focused element leaves the focus on the body, the one case in which the card
      // takes it back.
      other.remove();
      return { success: false, error: "Not today" };
    });
    await userEvent.type(await screen.findByRole("textbox", { name: "Email" }), "a@b.example");
    await userEvent.type(screen.getByPlaceholderText("Password"), "x");
    const button = screen.getByRole("button", { name: "Sign In" });
    await userEvent.click(button);
    await screen.findByText("Not today");
    expect(document.activeElement).toBe(button);
  });

  it("asks nobody without an e-mail, and only once at a time", async () => {
    // An answer that never comes keeps the card busy. The first Enter finds no e-mail, the second
    // asks, and the third meets a sign-in already running.
    const login = vi.fn(() => new Promise<AuthResult>(() => {}));
    await signedOut(login);
    const email = await screen.findByRole("textbox", { name: "Email" });
    await userEvent.type(screen.getByPlaceholderText("Password"), "x{Enter}");
    await userEvent.type(email, "a@b.example{Enter}{Enter}");
    expect(login).toHaveBeenCalledOnce();
    expect(screen.getByRole("button", { name: "Signing in..." })).toHaveProperty("disabled", true);
    expect(screen.getByRole("button", { name: "Sign in with Slack" })).toHaveProperty("disabled", true);
  });

  it("gives way to a sign-in that was begun before the window was opened anew", async () => {
    const getAuth = vi.fn<QorBridge["getAuth"]>(async () => null);
    const { host, getGateUser } = await openWindow({ getAuth });
    await screen.findByRole("textbox", { name: "Email" });
    // Has to come before the signal, which makes the card ask the host again.
    getAuth.mockResolvedValue({ token: tokenFor(7200), user });
    act(() => host.push("onConnectionChange", { slug: "general", connected: true }));
    expect(await screen.findByText("The screen")).toBeTruthy();
    expect(getGateUser()).toEqual(user);
  });

  it("finds a sign-in that ended while the page was starting, and whose sockets spoke before it listened", async () => {
    const getAuth = vi.fn<QorBridge["getAuth"]>(async () => ({ token: tokenFor(7200), user }));
    // Only the first answer is empty. No signal is sent, so the card has to find the session by
    // asking once when it appears.
    getAuth.mockResolvedValueOnce(null);
    await openWindow({ getAuth });
    expect(await screen.findByText("The screen")).toBeTruthy();
  });

  it("has words for a refusal that brings none", async () => {
    // An empty error counts as none, so the card's own words for Slack take its place.
    await signedOut(async () => ({ success: false, error: "" }));
    await userEvent.click(await screen.findByRole("button", { name: "Sign in with Slack" }));
    expect((await screen.findByRole("alert")).textContent).toBe("Slack login failed");
  });
});
