/*
 * Checks the connectors' list against a fake engine: what a user sees, and what the engine is
 * sent. The rendering tests show the list for the channel lab, take their answers from a table by
 * method and path, and work the page through roles and labels. The others call the draft and
 * parsing functions directly. The engine has to run and its address has to be stubbed before the
 * code under test is imported.
 */
import { render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, held, startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
/**
 * Static imports would run before the stub is in place, and code that reads the engine's address
 * on loading would miss it; hence the awaited ones here.
 */
const { ConnectorList } = await import("./connector-list");
const { EMPTY_DRAFT, newConnectorOf } = await import("./connector-draft");
const { parseConnectors, testOutcome } = await import("./connector");

const PATH = "/api/channels/lab/connectors";
const siren = {
  ...{ id: "c1", name: "Siren", type: "outbound_webhook", enabled: 1, channel_id: "ch1" },
  ...{ config: '{"url":"https://siren.example","events":["post_message"]}', success_count: 4, error_count: 0 },
};
/**
 * Has an unknown type and settings that aren't JSON, so each rendering test also shows that the
 * list copes with both.
 */
const odd = { ...siren, id: "c2", name: "Odd", type: "pigeon", config: "{broken", enabled: 0 };

let answers: Record<string, EngineAnswer> = {};
// The table is made anew for each test, so an answer set in one can't leak into the next. A
// request without an entry gets a 500.
beforeEach(() => {
  answers = { [`GET ${PATH}`]: { json: { connectors: [siren, odd] } } };
  engine.answer(({ method, path }) => answers[`${method} ${path}`] ?? { status: 500, json: {} });
});
const sent = (method: string) => engine.requests.filter((request) => request.method === method);
const alert = async () => (await screen.findByRole("alert")).textContent;

// Each case lays a few typed fields over the empty draft. Expected are a trimmed connector name
// but an untrimmed authorName, an empty text for the gap between two commas, no authValue when
// authType is "none", and 0 for retries that aren't a number.
it.each([
  [
    { type: "inbound_webhook", triggerAgents: "almanac, ,dispatch" } as const,
    { authorName: " Frost ", triggerAgents: ["almanac", "", "dispatch"], filterEvents: [] },
  ],
  [
    { type: "api", baseUrl: "https://a.example", authType: "none", authValue: "typed before" } as const,
    { baseUrl: "https://a.example", authType: "none", defaultHeaders: { Accept: "application/json" } },
  ],
  [
    { type: "outbound_webhook", url: "https://b.example", events: ["on_task_failed"], retries: "many" } as const,
    {
      ...{ url: "https://b.example", method: "POST", headers: { "Content-Type": "application/json" } },
      ...{ events: ["on_task_failed"], retryCount: 0, retryDelayMs: 1000 },
    },
  ],
])("sends of %j what its kind needs", (typed, config) => {
  const sends = newConnectorOf({ ...EMPTY_DRAFT, name: " Frost ", ...typed });
  const sign = typed.type === "outbound_webhook" ? { sign: false } : {};
  // The trip through JSON drops keys that are undefined, so what is compared is the body as it
  // would be sent.
  expect(JSON.parse(JSON.stringify(sends))).toEqual({ name: "Frost", type: typed.type, config, ...sign });
});

// The third case pins that a duration of 0 goes unsaid, the fourth that a truthy text is no
// success.
it.each([
  [{ ok: true }, "OK"],
  [{ ok: true, status: 200, durationMs: 171 }, "OK (200) 171ms"],
  [{ ok: true, durationMs: 0, webhookUrl: "/api/x" }, "OK URL: /api/x"],
  [{ ok: "yes" }, "Failed: Unknown error"],
  [{ error: "asleep" }, "Failed: asleep"],
])("tells of the test %j: %s", (answer, text) => expect(testOutcome(answer).text).toBe(text));

it("shows a connector that it can't read beside the others", () => {
  // The entry without an id is dropped, while the one with broken settings stays and has them
  // empty.
  const [, unreadable] = parseConnectors({ connectors: [siren, odd, { name: "no id" }] });
  expect(unreadable).toMatchObject({ config: {}, enabled: false });
  expect(parseConnectors({})).toEqual([]);
});

it("keeps the form until the engine agrees, creates once, and shows the address with its token until it is dismissed", async () => {
  // No reason comes with this refusal, so the alert has to be the fallback text with the status.
  answers[`POST ${PATH}`] = { status: 422 };
  const user = userEvent.setup();
  render(<ConnectorList slug="lab" />);
  await user.click(await screen.findByRole("button", { name: "New Connector" }));
  const create = screen.getByRole("button", { name: "Create" });
  // The name field has the focus once the form is open, so the keys land there. Spaces alone must
  // not count as a name.
  await user.keyboard("  ");
  expect(create).toHaveProperty("disabled", true);
  await user.keyboard("Hail{Enter}");
  expect(await alert()).toBe("Failed to create connector (HTTP 422)");
  expect(screen.getByPlaceholderText("Connector name...")).toHaveProperty("value", "  Hail");

  // Holds the answer back, so that both clicks of the double click fall while the first request is
  // still open.
  const created = held();
  answers[`POST ${PATH}`] = {
    after: created.until,
    json: { id: "c3", webhookUrl: "/api/channels/webhook/ch1/c3", token: "t-k" },
  };
  await user.dblClick(create);
  created.release();
  const banner = await screen.findByRole("region", { name: /^Webhook address/ });
  expect(banner.textContent).toContain(`${engine.url}/api/channels/webhook/ch1/c3?token=t-k`);
  // One is the refused request and one the held one, so the double click has sent a single
  // request.
  expect(sent("POST")).toHaveLength(2);
  expect(screen.queryByRole("button", { name: "Create" })).toBeNull();
  await user.click(within(banner).getByRole("button", { name: "Dismiss" }));
  expect(screen.queryByText(/t-k/)).toBeNull();
});

it("shows the credential of the newest connector only, and none once that has none", async () => {
  const user = userEvent.setup();
  render(<ConnectorList slug="lab" />);
  // The wait for the Create button to go makes sure that the answer has arrived before the next
  // step looks at the banner or opens the form again.
  const create = async (name: string, json: object) => {
    answers[`POST ${PATH}`] = { json };
    await user.click(await screen.findByRole("button", { name: "New Connector" }));
    await user.keyboard(`${name}{Enter}`);
    await waitFor(() => expect(screen.queryByRole("button", { name: "Create" })).toBeNull());
  };
  const address = (id: string) => ({ id, webhookUrl: `/hook/${id}`, token: `token-${id}` });
  await create("Hail", address("c3"));
  await create("Sleet", address("c5"));
  expect(screen.getByRole("region", { name: /^Webhook address/ }).textContent).toContain("token-c5");
  // This one comes without address or token. The banner of c5 has to go all the same, or its token
  // could be taken for that of c4.
  await create("Almanac's interface", { id: "c4" });
  expect(screen.queryByRole("region", { name: /^Webhook address/ })).toBeNull();
});

it("has a half-written connector again after a look elsewhere, without its secrets", async () => {
  const user = userEvent.setup();
  // Gives back unmount, so that a test can leave the list and render it afresh.
  const open = async () => {
    const { unmount } = render(<ConnectorList slug="lab" />);
    await user.click(await screen.findByRole("button", { name: "New Connector" }));
    return unmount;
  };
  const field = (name: RegExp) => screen.getByRole<HTMLInputElement>("textbox", { name });
  const choose = (kind: string) => user.selectOptions(screen.getByLabelText("Kind"), kind);
  const leave = await open();
  await user.keyboard("Bell");
  await user.type(field(/^Message template/), "Hail");
  await choose("outbound_webhook");
  await user.type(field(/^Webhook URL/), "https://bell.example/t-0");
  await choose("api");
  await user.type(screen.getByLabelText("API key or token"), "k-0");
  leave();

  // Of the four texts typed, the name and the message template come back; the webhook URL and the
  // key, which can hold a secret, must not.
  await open();
  expect(screen.getByLabelText("API key or token")).toHaveProperty("value", "");
  await choose("outbound_webhook");
  expect(field(/^Webhook URL/).value).toBe("");
  await choose("inbound_webhook");
  expect([field(/^Connector name/).value, field(/^Message template/).value]).toEqual(["Bell", "Hail"]);
  // Cancelling, unlike leaving, gives up the draft, so the next form starts with an empty name.
  await user.click(screen.getByRole("button", { name: "Cancel" }));
  await user.click(screen.getByRole("button", { name: "New Connector" }));
  expect(field(/^Connector name/).value).toBe("");
});

it("offers no outbound webhook that would never send", async () => {
  const user = userEvent.setup();
  render(<ConnectorList slug="lab" />);
  await user.click(await screen.findByRole("button", { name: "New Connector" }));
  await user.keyboard("Bell");
  await user.selectOptions(screen.getByLabelText("Kind"), "outbound_webhook");
  expect(screen.getByText(/^Select at least one event/)).toBeTruthy();
  // The name is there already, so choosing one event is all it takes to enable the button.
  expect(screen.getByRole("button", { name: "Create" })).toHaveProperty("disabled", true);
  await user.click(screen.getByRole("button", { name: "Task failed" }));
  expect(screen.getByRole("button", { name: "Create" })).toHaveProperty("disabled", false);
});

it("does not show a refused change as done", async () => {
  // The switch and the deletion are refused, each with a reason of its own, so the alerts can be
  // told apart. The logs are there for when the row is opened.
  answers[`PUT ${PATH}/c1`] = { status: 500, json: { error: "Not today." } };
  answers[`DELETE ${PATH}/c1`] = { status: 403, json: { error: "Join the channel first." } };
  answers[`GET ${PATH}/c1/logs?limit=20`] = { json: { logs: [], stats: { total: 4, avg_duration_ms: 12.6 } } };
  const user = userEvent.setup();
  render(<ConnectorList slug="lab" />);
  const row = within(await screen.findByRole("article", { name: "Siren" }));
  await user.click(row.getByRole("switch"));
  expect(await alert()).toBe("Not today.");
  // The connector starts as enabled, so after the refusal the switch has to read true still.
  expect(row.getByRole("switch").getAttribute("aria-checked")).toBe("true");
  await user.click(row.getByRole("button", { name: /^Siren/ }));
  // The 12.6 of the stats is shown rounded, and only once the opened row has loaded its logs.
  expect(await row.findByText("avg 13ms")).toBeTruthy();
  await user.click(row.getByRole("button", { name: "Delete" }));
  // The alert of the refused switch may still be on the page, so the first one found can be the
  // old one; waitFor looks again until the text is the new one.
  await waitFor(async () => expect(await alert()).toBe("Join the channel first."));
  expect(row.getByText("Siren")).toBeTruthy();
});

it("shows only the last test, in the words of its answer", async () => {
  // A failed status with a body: testConnector reads the body, so its error is shown and not a
  // text about the 502.
  answers[`POST ${PATH}/c1/test`] = { status: 502, json: { ok: false, error: "asleep until 06:30" } };
  answers[`POST ${PATH}/c2/test`] = { json: { ok: true, status: 204 } };
  const user = userEvent.setup();
  render(<ConnectorList slug="lab" />);
  const test = async (name: string) =>
    user.click(within(await screen.findByRole("article", { name })).getByRole("button", { name: "Test" }));
  await test("Siren");
  await screen.findByText("Failed: asleep until 06:30");
  await test("Odd");
  await screen.findByText("OK (204)");
  // The failure of the first row has to be gone, since only the row tested last shows its outcome.
  expect(screen.queryByText(/^Failed/)).toBeNull();
});
