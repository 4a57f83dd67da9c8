/*
 * Takes the connections view from the click on Connect to the account being shown, against a fake
 * engine and a fake host. Then it unmounts the view and checks where connection events lead when
 * no screen claims them.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
// Set before the imports below, which are dynamic for this reason: a static import would load the
// modules before the address is known.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { routeConnectionsEvents } = await import("@core");
const { ConnectionsView } = await import("./connections-view");
afterAll(engine.stop);

it("connects an account and shows it; news that no screen shows leads here", async () => {
  const connectionsStart = vi.fn(async () => ({ ok: true, expiresAt: null }) as const);
  const host = installFakeHost({ connectionsStart });
  const navigate = vi.fn();
  const stop = routeConnectionsEvents(navigate);
  let connections: object[] = [];
  // Answers are built for each request, so assigning `connections` later changes what the reload
  // after the event receives.
  engine.answer(() => ({ json: { providers: [{ slug: "github", name: "GitHub" }], connections } }));
  const { unmount } = render(
    <MemoryRouter>
      <ConnectionsView wanted="github" />
    </MemoryRouter>,
  );
  fireEvent.click(await screen.findByRole("button", { name: "Connect" }));
  await screen.findByText("Finish connecting in your browser.");
  connections = [{ id: "c1", provider_slug: "github", account_label: "halmwetter", status: "active" }];
  act(() => host.push("onConnectionsEvent", { kind: "connected", provider: "github" }));
  await waitFor(() => expect(screen.getByText("halmwetter")).toBeDefined());
  // The mounted view claimed the event, so nothing was opened.
  expect(navigate).not.toHaveBeenCalled();

  unmount();
  host.push("onConnectionsEvent", { kind: "error", provider: "github", code: "x" });
  // `a b` is not taken into the address as a provider; only the tab is named then.
  host.push("onConnectionsEvent", { kind: "error", provider: "a b", code: "x" });
  expect(navigate.mock.calls).toEqual([["/library?view=connections&provider=github"], ["/library?view=connections"]]);
  stop();
  // With the view unmounted and the routing stopped, no listener may remain at the host.
  expect(host.listening("onConnectionsEvent")).toBe(0);
});
