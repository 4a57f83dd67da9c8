/*
 * Drives the connection block and the invitation wizard through the rendered page, against a fake
 * engine shared by all tests and stopped after the last. Each test sets the engine's answers,
 * often through variables that it changes midway, so that a later press meets another server
 * state. `Connection` joins the hook to the block, and `fillIn` brings the wizard to its creating
 * step.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// Has to run before the modules below are loaded, hence their dynamic `import`: static ones would
// be hoisted above this line, and code that reads the URL on loading would not find it.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { ExternalAgentConnectionBlock, InviteExternalAgentWizard, useExternalAgents } = await import(".");
const { AddMembersModal } = await import("../../members");
afterAll(engine.stop);

/**
 * Has neither `readiness` nor `connectorSeenAt`; the parser makes them `"unknown"` and null, and
 * the block then says that it waits for a first reply.
 */
const grok = { agentId: "a1", slug: "w", name: "Weather", transport: "grok_routine", provider: "xAI" };
const press = (name: string | RegExp) => userEvent.click(screen.getByRole("button", { name }));

/**
 * Each test that renders this passes a slug of its own, so no list of one channel can carry over
 * into another test.
 */
function Connection({ slug, isAdmin = true }: { slug: string; isAdmin?: boolean }) {
  const agents = useExternalAgents(slug);
  // `bySlug` leaves out agents without a slug, so the row is found only because the fixture has
  // `"w"`.
  const row = agents.bySlug.get("w");
  if (!row) return <p>{agents.loaded ? "None" : "Loading"}</p>;
  return (
    <ExternalAgentConnectionBlock
      row={row}
      isAdmin={isAdmin}
      canManageCredentials={isAdmin}
      onTest={() => agents.test(row.agentId)}
      onRevoke={() => agents.revoke(row.agentId)}
      onRotate={() => agents.rotateToken(row.agentId)}
      onUpdateRoutine={(values) => agents.updateRoutine(row.agentId, values)}
    />
  );
}

it("shows a rotated token although the list cannot be loaded after it", async () => {
  let list: EngineAnswer = { json: { agents: [grok] } };
  // The first rotation gets `"drop"` in place of an answer, and the text expected for it leaves
  // open whether the old token still works.
  let rotation: EngineAnswer | "drop" = "drop";
  engine.answer(({ path }) => (path.endsWith("rotate-token") ? rotation : list));
  render(<Connection slug="one" />);
  await screen.findByText("Waiting for first reply");
  // From here on the list fails, so the new token must appear without a successful reload.
  list = { status: 500 };
  await press(/^Rotate reply token/);
  // The focus must land on the answer that changes nothing, the one `calmHeir` looks for, so that
  // Enter pressed right after opening does not rotate.
  expect(document.activeElement?.textContent).toBe("Cancel");
  await press("Rotate token");
  expect(await screen.findByText(/The old token may still work; try again\.$/)).toBeTruthy();
  rotation = { json: { replyToken: "qrt_new" } };
  await press("Rotate token");
  expect((await screen.findByTestId("rotated-reply-token")).textContent).toBe("qrt_new");
  // The second GET already gets the 500. The row of the first one must outlast it, as the provider
  // checked next shows.
  await waitFor(() => expect(engine.requests.filter(({ method }) => method === "GET")).toHaveLength(2));
  expect(screen.getByTestId("conn-provider").textContent).toBe("xAI");
  await press("I have saved the token");
  // Searches the whole page, since the token must not linger in any other part once the user has
  // said that it is saved.
  expect(document.body.textContent).not.toContain("qrt_new");
});

it("keeps the question open when revoking is refused, and ends the agent's controls once it is revoked", async () => {
  let status = 403;
  let readiness = "connected";
  // Reads both variables at each request, so changing them below changes what the next DELETE and
  // the next list answer.
  engine.answer(({ method }) => (method === "DELETE" ? { status } : { json: { agents: [{ ...grok, readiness }] } }));
  render(<Connection slug="two" />);
  await userEvent.click(await screen.findByRole("button", { name: "Revoke Weather" }));
  await press("Revoke agent");
  expect(await screen.findByText("Only channel admins can revoke external agents.")).toBeTruthy();
  status = 200;
  // A revoked agent stays in the list with this readiness, so the block must still find its row
  // and show it without a single button.
  readiness = "disabled";
  await press("Revoke agent");
  expect((await screen.findByTestId("conn-revoked")).textContent).toMatch(/^Revoked/);
  expect(screen.queryAllByRole("button")).toEqual([]);
});

it("tells what a pre-flight has found, and that somebody else has revoked the agent", async () => {
  let row: object = grok;
  let status = 200;
  // The test answers with an empty object, so the finding expected below can only come from the
  // `readinessDetail` of the list loaded after it.
  engine.answer(({ path }) => (path.endsWith("/test") ? { status, json: {} } : { json: { agents: [row] } }));
  render(<Connection slug="four" />);
  await screen.findByText("Waiting for first reply");
  row = { ...grok, readinessDetail: "preflight_failed:url_allowed" };
  await press("Run pre-flight");
  expect((await screen.findByTestId("conn-preflight")).textContent).toMatch(/^Pre-flight failed\. The routine host/);
  row = { ...grok, readiness: "disabled" };
  // The 409 has an empty body too; that the agent is `"disabled"` stands in the list alone.
  status = 409;
  await press("Run pre-flight");
  expect(await screen.findByTestId("conn-revoked")).toBeTruthy();
});

it("shows only badges and help to those who are no admins", async () => {
  engine.answer(() => ({ json: { agents: [grok] } }));
  render(<Connection slug="three" isAdmin={false} />);
  // Waits for the help text first, because the two absences below would also hold while the list
  // is still loading.
  expect(await screen.findByText(/^Not proven yet/)).toBeTruthy();
  expect(screen.queryByTestId("conn-provider")).toBeNull();
  expect(screen.queryByRole("button")).toBeNull();
});

/** Goes through the wizard up to the step that creates. */
async function fillIn(
  onCreated = vi.fn(),
  wizard = <InviteExternalAgentWizard channelSlug="lab" onCreated={onCreated} />,
) {
  render(wizard);
  // In the members dialog the wizard sits behind a tab; rendered alone, there is no dialog and its
  // steps show at once.
  if (screen.queryByRole("dialog")) await userEvent.click(screen.getByRole("tab", { name: "External agent" }));
  // Five steps without a choice of type: the wizard runs here as for a user who may not invite a
  // Grok routine.
  expect((await screen.findAllByRole("listitem")).map((step) => step.textContent)).toEqual([
    ...["1Details", "2Endpoint", "3Access", "4Create & test", "5Done"],
  ]);
  const next = screen.getByRole("button", { name: "Next" });
  expect(next).toHaveProperty("disabled", true);
  // An empty name disables "Next" from the start, yet the alert comes only after the field was
  // left, which the click and the tab below bring about.
  expect(screen.queryByRole("alert")).toBeNull();
  await userEvent.click(screen.getByRole("textbox", { name: "Name" }));
  await userEvent.tab();
  expect(screen.getByRole("alert").textContent).toBe("Enter a name for the agent.");
  await userEvent.type(screen.getByRole("textbox", { name: "Name" }), "Helper");
  await userEvent.type(screen.getByRole("textbox", { name: "Provider" }), "Acme");
  await press("Next");
  await userEvent.type(screen.getByRole("textbox"), "https://agent.example/hook");
  await press("Next");
  await userEvent.click(screen.getByRole("checkbox", { name: /allow Helper .* in #lab\.$/ }));
  await press("Next");
  return onCreated;
}
/**
 * The parser requires the agent's `id`, the `binding` object and the `secret`; the missing slug
 * and provider become empty strings.
 */
const created = { agent: { id: "a9", name: "Helper" }, binding: {}, secret: "xa_sec_1" };

it("creates an agent once, keeps it when its test fails, and shows its secret at the end", async () => {
  let test: EngineAnswer | "drop" = { status: 500 };
  engine.answer(({ path, method }) => {
    if (method === "GET") return { json: { agents: [] } };
    return path.endsWith("/test") ? test : { status: 201, json: created };
  });
  const onCreated = await fillIn();
  // The second click carries a `detail` of 2, which the button ignores, so exactly one creation
  // request may reach the engine.
  await userEvent.dblClick(screen.getByRole("button", { name: "Create and test" }));
  expect(
    await screen.findByText("Could not reach the server. Try again. The agent was created; you can retry the test."),
  ).toBeTruthy();
  expect(onCreated).toHaveBeenCalledTimes(1);
  expect(engine.requests.filter(({ path }) => path.endsWith("/external-agents"))).toHaveLength(1);
  // With the agent created, its details can no longer be changed here, so the way back must be
  // gone although the test failed.
  expect(screen.queryByRole("button", { name: "Back" })).toBeNull();
  test = { json: { readiness: "needs_auth", httpStatus: 401 } };
  await press("Test again");
  expect(await screen.findByText("Needs authentication (HTTP 401)")).toBeTruthy();
  await press("Next");
  expect(screen.getByTestId("external-agent-secret").textContent).toBe("xa_sec_1");
});

// The third value says whether the creating button remains. A 404 means that inviting is
// unavailable, so the button goes; a 409 leaves it, and so does a 201 with an empty secret, which
// counts as a failure. "Back" stays in all three cases, as no agent was reported.
it.each([
  [{ status: 404 }, "External agents aren't available on this server yet.", false],
  [{ status: 201, json: { ...created, secret: "" } }, /^The server answered with an unexpected response/, true],
  [{ status: 409, json: { error: "Ten are enough." } }, "Ten are enough.", true],
])("says why there is no agent after %j", async (answer, text, mayTryAgain) => {
  engine.answer(() => answer);
  const onCreated = await fillIn();
  await press("Create and test");
  expect(await screen.findByText(text)).toBeTruthy();
  expect(onCreated).not.toHaveBeenCalled();
  expect(screen.queryByRole("button", { name: "Create and test" }) !== null).toBe(mayTryAgain);
  expect(screen.getByRole("button", { name: "Back" })).toBeTruthy();
});

it("does not close over a credential that nobody has seen, nor by a press beside the dialog", async () => {
  engine.answer(({ path, method }) => {
    if (method === "GET") return { json: { agents: [], members: [] } };
    return path.endsWith("/test") ? { json: { readiness: "needs_auth" } } : { status: 201, json: created };
  });
  const onClose = vi.fn();
  const dialog = { channelSlug: "lab", existingMemberIds: [], onClose, onAdded: vi.fn() };
  await fillIn(vi.fn(), <AddMembersModal {...dialog} canInviteExternal />);
  await press("Create and test");
  await screen.findByText("Needs authentication");
  // The first "Close" only moves the wizard to its last step, because the agent's secret was not
  // on view yet.
  await press("Close");
  expect(screen.getByTestId("external-agent-secret").textContent).toBe("xa_sec_1");
  // Presses beside the dialog while the secret is on view. On its last step the wizard agrees to a
  // meant press only, which the next "Close" is.
  fireEvent.mouseDown(screen.getByRole("dialog").parentElement ?? document.body);
  expect(onClose).not.toHaveBeenCalled();
  await press("Close");
  expect(onClose).toHaveBeenCalledTimes(1);
});
