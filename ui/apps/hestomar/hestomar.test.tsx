import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { clearUserAuth, setUserData, setUserToken } = await import("@core");
const { AppRegistry } = await import("../registry/app-registry");
const { HESTOMAR } = await import("../registry/built-in-apps");
const { ConnectionPage, ConnectionState } = await import("./connection-page");
const { connectHestomar, hestomarAutoReconnect, hestomarConnection, watchHestomarTunnel } = await import(
  "./hestomar-connection"
);
afterAll(engine.stop);

let asked: string[] = [];
let tunnels = 0;
/** What the host has been told, and how it answers. */
function openHost(enabled: boolean) {
  const hestomarAutoConnect = vi.fn(async () => {
    tunnels++;
    return { ok: true, url: `https://t${tunnels}.example/mcp`, tokenStored: true } as const;
  });
  const hestomarTunnelStop = vi.fn(async () => ({ ok: true }) as const);
  const hestomarAutoConnectStatus = async () => ({ enabled, durable: false });
  const appMaterialize = vi.fn(async () => ({ ok: true }) as const);
  const members = { hestomarAutoConnect, hestomarTunnelStop, hestomarAutoConnectStatus, appMaterialize };
  return { ...members, host: installFakeHost(members) };
}

beforeEach(() => {
  clearUserAuth();
  setUserToken("token");
  setUserData({ id: "u1", name: "Ada", email: "ada@example.com", role: "admin" });
  AppRegistry.fill([HESTOMAR]);
  asked = [];
  engine.answer(({ method, path }) => {
    asked.push(`${method} ${path}`);
    return { json: path.includes("?source") || path.endsWith("/registry") ? { entries: [{ id: "old" }] } : {} };
  });
});

it("publishes Hestomar with the key that was entered, and tells the engine the new address", async () => {
  const { hestomarAutoConnect, appMaterialize } = openHost(false);
  render(<ConnectionPage />);
  fireEvent.change(await screen.findByLabelText("Admin API key"), { target: { value: "k1" } });
  fireEvent.click(screen.getByRole("button", { name: "Connect" }));
  await screen.findByText(/^https:\/\/t\d+\.example\/mcp$/);
  expect(hestomarAutoConnect).toHaveBeenCalledWith(
    expect.objectContaining({ adminApiKey: "k1", remember: true, appId: "hestomar", serverId: "hestomar" }),
  );
  // The old entries go before the new ones come, so that no agent has two addresses.
  const last = (start: string) => asked.findLastIndex((request) => request.startsWith(start));
  expect(last("DELETE /api/admin/registry/old")).toBeGreaterThan(-1);
  expect(last("POST /api/admin/registry/manual")).toBeGreaterThan(last("DELETE"));
  expect(appMaterialize).toHaveBeenCalledWith("hestomar");
});

it("stays stopped when it was stopped while the engine was being told, until somebody connects it again", async () => {
  const { appMaterialize, hestomarAutoConnect } = openHost(true);
  let finish = () => {};
  appMaterialize.mockImplementation(() => new Promise((resolve) => (finish = () => resolve({ ok: true }))));
  render(<ConnectionState />);
  const outcome = hestomarAutoReconnect();
  await waitFor(() => expect(appMaterialize).toHaveBeenCalledOnce());
  fireEvent.click(await screen.findByRole("button", { name: "Stop" }));
  await waitFor(() => expect(hestomarConnection.getState().status).toBe("off"));
  finish();
  await outcome;
  expect(hestomarConnection.getState()).toEqual({ status: "off" });

  const stopped = connectHestomar();
  await waitFor(() => expect(appMaterialize).toHaveBeenCalledTimes(2));
  fireEvent.click(await screen.findByRole("button", { name: "Stop" }));
  await waitFor(() => expect(hestomarConnection.getState().status).toBe("off"));
  const again = connectHestomar();
  expect(hestomarConnection.getState().status).toBe("connecting");
  // The engine hears of one after the other.
  appMaterialize.mockResolvedValue({ ok: true });
  expect(hestomarAutoConnect).toHaveBeenCalledTimes(2);
  finish();
  expect([(await stopped).ok, (await again).ok]).toEqual([false, true]);
  expect(hestomarConnection.getState()).toMatchObject({ status: "connected", url: `https://t${tunnels}.example/mcp` });
});

it("connects again when the host asks for it, and says when nothing will happen by itself", async () => {
  const { host, hestomarAutoConnect } = openHost(true);
  const stop = watchHestomarTunnel();
  act(() => host.push("onHestomarTunnelDown", { code: 1, reconnect: false }));
  expect([hestomarConnection.getState().status, hestomarAutoConnect.mock.calls.length]).toEqual(["down", 0]);
  act(() => host.push("onHestomarTunnelDown", { code: 1, reconnect: true, attempt: 1 }));
  await waitFor(() => expect(hestomarConnection.getState().status).toBe("connected"));
  act(() => host.push("onHestomarTunnelDown", { code: 1, reconnect: false, exhausted: true }));
  expect(hestomarConnection.getState().status).toBe("given-up");
  stop();
});

it("connects for whoever signs in again, once their apps are known", async () => {
  openHost(true);
  AppRegistry.forget();
  const outcome = hestomarAutoReconnect();
  await new Promise((resolve) => setTimeout(resolve));
  AppRegistry.fill([HESTOMAR]);
  expect(await outcome).toBe("reconnected");
});

it("never connects by itself for others than administrators, or without the app", async () => {
  const { hestomarAutoConnect } = openHost(true);
  AppRegistry.fill([]);
  expect(await hestomarAutoReconnect()).toBe("not-installed");
  setUserData({ id: "u1", name: "Ada", email: "ada@example.com", role: "user" });
  expect(await hestomarAutoReconnect()).toBe("not-admin");
  expect(hestomarAutoConnect).not.toHaveBeenCalled();
});
