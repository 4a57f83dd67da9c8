/*
 * Tests the section that maps task boards to a channel, by clicking through it against a fake
 * engine and reading which requests arrived. Each test sets `links` and `answers`, often changing
 * them midway to play somebody else's change or a second try. The order of writes matters most:
 * the connector is made first, then the link is put, and the connector is taken back only after a
 * clear refusal.
 */
import type { UserData } from "@shared/bridge";
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// Static imports run before any line of this module, so the modules that talk to the engine are
// imported dynamically below, once its address is in the global.
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { clearUserAuth, setUserData } = await import("@core");
const { ALL_BOARDS_ID, alertKindsText } = await import("./board-alerts");
const { CrewlineTaskAlerts } = await import("./crewline-task-alerts");

const BOARDS = "/api/crewline";
const CONNECTORS = "/api/channels/lab/connectors";
const LINK = `${BOARDS}/qor-channel-links/b1`;
const notify_on = { create: false, status: true, comment: false };
/**
 * A null channel stands for a link whose channel is not told; the texts then say "another
 * channel".
 */
const linkTo = (qor_channel: string | null, board_id = "b1") => ({ board_id, qor_channel, notify_on });

let links: object[] = [];
let answers: Record<string, EngineAnswer> = {};
beforeEach(() => {
  clearUserAuth();
  setUserData({ id: "u", name: "Ada", email: "a@b.example", role: "user" } satisfies UserData);
  links = [];
  answers = {
    [`GET ${BOARDS}/boards`]: { json: [{ id: "b1", name: "Field season" }] },
    [`POST ${CONNECTORS}`]: { json: { id: "c1", webhookUrl: "/api/channels/webhook/ch/c1", token: "a/b" } },
  };
  engine.answer(({ method, path }) => {
    // `links` and `answers` are looked up at each request, so a test can change them after
    // rendering. What has no entry gets an empty answer, which the PUT of the first test takes for
    // success.
    if (method === "GET" && path.endsWith("/qor-channel-links")) return { json: links };
    return answers[`${method} ${path}`] ?? {};
  });
});
/**
 * Only requests that change something; loading the boards and links would make the expected lists
 * depend on reloads.
 */
const sent = () =>
  engine.requests.filter(({ method }) => method !== "GET").map(({ method, path }) => `${method} ${path}`);
const alert = async () => (await screen.findByRole("alert")).textContent;

async function linkBoard() {
  const user = userEvent.setup();
  render(<CrewlineTaskAlerts channelSlug="lab" />);
  await user.click(await screen.findByRole("button", { name: "Map a board to this channel" }));
  await user.selectOptions(screen.getByLabelText("Board"), "Field season");
  // The double click is on purpose: the tests below expect a single POST, so the second click must
  // not make another connector.
  await user.dblClick(screen.getByRole("button", { name: "Save" }));
  return user;
}

it("gives a board the address of a new connector, with its token", async () => {
  await linkBoard();
  await waitFor(() => expect(screen.queryByLabelText("Board")).toBeNull());
  expect(sent()).toEqual([`POST ${CONNECTORS}`, `PUT ${LINK}`]);
  const bodies = engine.requests.flatMap(({ method, body }) => (method === "GET" ? [] : [JSON.parse(body)]));
  // The kinds in the second body are the first choice of the form, as nobody touched them. The
  // token "a/b" has to arrive as "a%2Fb", or its slash would stand bare in the query.
  expect(bodies[0]).toMatchObject({ name: "Crewline: Field season", config: { authorName: "Task Alerts" } });
  expect(bodies[1]).toEqual({
    webhook_url: `${engine.url}/api/channels/webhook/ch/c1?token=a%2Fb`,
    qor_channel: "lab",
    notify_on: { create: true, status: true, comment: false },
  });
});

// With 422 the boards surely kept no link, so the new connector is deleted. With 502 the link may
// have been stored all the same, and deleting the connector would leave it pointing at nothing.
it.each([
  [422, [`DELETE ${CONNECTORS}/c1`]],
  [502, []],
])("takes the connector back only when the boards have refused the link: %i", async (status, after) => {
  answers[`PUT ${LINK}`] = { status, json: { error: "No." } };
  await linkBoard();
  expect(await alert()).toContain("No.");
  await waitFor(() => expect(sent()).toEqual([`POST ${CONNECTORS}`, `PUT ${LINK}`, ...after]));
  // Also after a look at another tab.
  cleanup();
  render(<CrewlineTaskAlerts channelSlug="lab" />);
  await userEvent.click(await screen.findByRole("button", { name: "Map a board to this channel" }));
  // The new form has the board that was chosen before the old one was unmounted.
  expect(screen.getByLabelText("Board")).toHaveProperty("value", "b1");
});

it("says whose right is missing: the boards' refusal is not the engine's", async () => {
  answers[`POST ${CONNECTORS}`] = { status: 403, json: { error: "Join the channel first." } };
  const user = await linkBoard();
  expect(await alert()).toBe("Join the channel first.");
  // Without a token there is no address to give to the board, so linking stops before the PUT,
  // although the engine answered well.
  answers[`POST ${CONNECTORS}`] = { json: { webhookUrl: "/x" } };
  await user.click(screen.getByRole("button", { name: "Save" }));
  // The alert of the previous try may still be on the screen, so its text is read again until it
  // has changed.
  await waitFor(async () => expect(await alert()).toMatch(/^Couldn't create the channel webhook/));
  expect(sent()).not.toContain(`PUT ${LINK}`);
  answers[`POST ${CONNECTORS}`] = { json: { id: "c1", webhookUrl: "/x", token: "t" } };
  // The same status as in the first try, but from the boards' service: now the fixed text about
  // system admins replaces the reason "No.".
  answers[`PUT ${LINK}`] = { status: 403, json: { error: "No." } };
  await user.click(screen.getByRole("button", { name: "Save" }));
  await waitFor(async () => expect(await alert()).toMatch(/^Only system admins/));
});

it("moves a board's alerts from another channel only for administrators who confirm it", async () => {
  links = [linkTo("firmware")];
  const user = await linkBoard();
  expect(await alert()).toBe("This board already sends alerts to #firmware. Remove it there first.");
  setUserData({ id: "u", name: "Ada", email: "a@b.example", role: "admin" });
  // The links change together with the role, so the second save must look at the current links and
  // not at those from the first render.
  links = [linkTo(null)];
  await user.click(screen.getByRole("button", { name: "Save" }));
  const question = await screen.findByRole("alertdialog");
  expect(question.textContent).toContain("already sends alerts to another channel. Moving it here");
  // Up to the answer to the question nothing may have been written, not even a connector.
  expect(sent()).toEqual([]);
  await user.click(screen.getByRole("button", { name: "Move alerts here" }));
  await waitFor(() => expect(sent()).toEqual([`POST ${CONNECTORS}`, `PUT ${LINK}`]));
});

it("asks nothing about a board that is no longer chosen when the answer comes", async () => {
  setUserData({ id: "u", name: "Ada", email: "a@b.example", role: "admin" });
  links = [linkTo("firmware")];
  const user = userEvent.setup();
  render(<CrewlineTaskAlerts channelSlug="lab" />);
  const map = "Map a board to this channel";
  await user.click(await screen.findByRole("button", { name: map }));
  await user.selectOptions(screen.getByLabelText("Board"), "Field season");
  // Both clicks are fired without waiting in between, so Cancel comes before the answer about the
  // links. Awaited clicks could let that answer in first.
  fireEvent.click(screen.getByRole("button", { name: "Save" }));
  fireEvent.click(screen.getByRole("button", { name: "Cancel" }));
  await user.click(screen.getByRole("button", { name: map }));
  // Only when the save is over does the missing dialog prove anything.
  await waitFor(() => expect(screen.getByRole("button", { name: "Save" }).getAttribute("aria-busy")).not.toBe("true"));
  expect(screen.queryByRole("alertdialog")).toBeNull();
});

it("offers no board twice", async () => {
  // The one board and the entry for all boards are both taken here, so there is nothing left to
  // choose.
  links = [linkTo("lab"), linkTo("lab", ALL_BOARDS_ID)];
  render(<CrewlineTaskAlerts channelSlug="lab" />);
  const button = await screen.findByRole("button", { name: "All boards already mapped here" });
  expect(button).toHaveProperty("disabled", true);
  expect(screen.getByText("All boards (global feed)")).toBeTruthy();
  expect(alertKindsText({ create: false, status: false, comment: false })).toBe("no events");
  // The order is that of the list of kinds, with status first, and not that of the keys in the
  // object.
  expect(alertKindsText({ create: true, status: true, comment: true })).toBe("Status changes · New tasks · Comments");
});

it("takes alerts that somebody else has ended for ended", async () => {
  links = [linkTo("lab")];
  answers[`DELETE ${LINK}`] = { status: 404, json: { error: "There is no such link." } };
  render(<CrewlineTaskAlerts channelSlug="lab" />);
  const remove = await screen.findByRole("button", { name: "Remove" });
  // Emptied after the line was drawn but before the click: the removal gets a 404, and the reload
  // after it finds no link.
  links = [];
  await userEvent.click(remove);
  await waitFor(() => expect(screen.queryByText("Field season")).toBeNull());
  expect(screen.queryByRole("alert")).toBeNull();
});
