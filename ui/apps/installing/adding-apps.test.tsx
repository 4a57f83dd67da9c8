import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import { MemoryRouter, useLocation } from "react-router";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { clearUserAuth, setUserData, setUserToken } = await import("@core");
const { AddingApps } = await import("./adding-apps");
afterAll(engine.stop);

const APP = {
  ...{ id: "acme.crm", name: "Acme CRM", version: "2.0.0", manifestHash: "h2" },
  agents: [{ externalId: "seller", name: "Seller" }],
  scopes: ["write:contacts"],
  egress: ["api.acme.example"],
};
let asked: string[] = [];
let refusal: string | null;
let status: string;

beforeEach(() => {
  clearUserAuth();
  setUserToken("token");
  setUserData({ id: "u1", name: "Ada", email: "ada@example.com", role: "admin" });
  asked = [];
  refusal = null;
  status = "disabled";
  engine.answer(({ method, path, body }) => {
    if (method !== "GET") asked.push(`${method} ${path} ${body}`.trim());
    if (path.endsWith("/catalog")) return { json: { apps: [APP] } };
    if (path.endsWith("/enabled")) return { json: { installs: [{ appId: APP.id, status, manifestHash: "h2" }] } };
    return refusal
      ? { status: 409, json: { error: refusal } }
      : { json: { entries: [{ id: "e1" }], entryIds: ["e1"] } };
  });
});

const State = () => <output>{JSON.stringify(useLocation().state)}</output>;
const open = (state: object | null = null) =>
  render(
    <MemoryRouter initialEntries={[{ pathname: "/console/apps", state }]}>
      <AddingApps />
      <State />
    </MemoryRouter>,
  );

it("asks an administrator who was sent to review an app, and adds it as it was read", async () => {
  const appMaterialize = vi.fn(async () => ({ ok: true }) as const);
  installFakeHost({ appMaterialize });
  open({ reviewAppId: APP.id });
  await screen.findByRole("dialog", { name: "Enable Acme CRM?" });
  for (const asked of ["Seller", "write:contacts", "api.acme.example"]) screen.getByText(asked);
  screen.getByText(/Unverified publisher/);

  refusal = "This app has changed since you read what it brings.";
  fireEvent.click(screen.getByRole("button", { name: "Enable" }));
  await screen.findByText(refusal);
  expect(appMaterialize).not.toHaveBeenCalled();

  refusal = null;
  status = "enabled";
  fireEvent.click(screen.getByRole("button", { name: "Enable" }));
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  expect(asked.at(-1)).toBe('POST /api/admin/registry/app-installs/acme.crm/prepare {"manifestHash":"h2"}');
  expect(appMaterialize).toHaveBeenCalledWith("acme.crm");
  // Whoever comes back is not asked again.
  expect(screen.getByRole("status", { hidden: true }).textContent).toBe("null");
  await screen.findByRole("button", { name: "Disable Acme CRM" });
});

it("takes an app away once that is confirmed: its agents end before they are forgotten", async () => {
  installFakeHost({});
  status = "enabled";
  open();
  fireEvent.click(await screen.findByRole("button", { name: "Disable Acme CRM" }));
  const confirm = await screen.findByRole("button", { name: "Disable" });
  expect(asked).toEqual([]);
  fireEvent.click(confirm);
  await waitFor(() =>
    expect(asked).toEqual(["DELETE /api/admin/registry/e1/materialize", "DELETE /api/admin/registry/e1"]),
  );
});
