/*
 * Runs the missions page, the mission card and the proposal card against a fake engine, and checks
 * both what is shown and what is posted. A test sets the engine's answers with serve, renders,
 * acts through press and write, then reads the request log through sent and bodies. The engine is
 * shared by the tests, and the expected counts need a log that holds the requests of the current
 * test alone. To change the mission halfway, a test assigns to the state that serve returns and
 * triggers a new read.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { HashRouter } from "react-router";
import { afterAll, expect, it } from "vitest";
import { type EngineRequest, startFakeEngine } from "../../core/session/testing/fake-engine";
import { MISSION_ID, WAIT_ID, wireMission, wireRead } from "./testing/sample-mission";

const engine = await startFakeEngine();
// Has to come before the imports below. They are dynamic because a static import would be
// evaluated first, and code that reads the address on load would miss the fake engine.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { MissionsPage } = await import("./page");
const { MissionCardLoader } = await import("./cards");
const { missionParts } = await import("./mission-parts");
afterAll(engine.stop);

/**
 * The async act lets the updates that follow the click settle before the test goes on. A string
 * name has to match in full, and "at" picks one when several buttons share it.
 */
const press = (name: string | RegExp, at = 0) =>
  act(async () => void fireEvent.click(screen.getAllByRole("button", { name })[at] as HTMLElement));
const write = (name: string, value: string) =>
  act(async () => void fireEvent.change(screen.getByRole("textbox", { name }), { target: { value } }));
/**
 * Matches by the end of the path, so a test need not spell out the mission's id.
 */
const sent = (end: string) => engine.requests.filter(({ method, path }) => method === "POST" && path.endsWith(end));
const bodies = (end: string) => sent(end).map(({ body }) => JSON.parse(body));

/** The engine has one mission; `post` answers what is asked of it. */
function serve(mission: object, post: (request: EngineRequest) => { status?: number; json?: object } = () => ({})) {
  // The answers read this object when a request comes in, so assigning state.mission or
  // state.listed shows with the next read, without a new serve.
  const state = { mission, listed: true };
  engine.answer((request) => {
    if (request.method === "POST") return post(request);
    // Stands before the check for "?", or a schedules request with a query would be answered with
    // the mission list.
    if (request.path.includes("mission-schedules")) return { status: 404 };
    // A query is what tells a list request from a read of one mission here.
    if (request.path.includes("?")) return { json: { missions: state.listed ? [wireMission(state.mission)] : [] } };
    if (request.path.endsWith("done-check")) return { json: { unmet: [], completable: true } };
    return { json: wireRead(state.mission) };
  });
  return state;
}

const showPage = (missionId?: string) =>
  render(
    <HashRouter>
      <MissionsPage missionId={missionId} />
    </HashRouter>,
  );

const approval = { approval_id: WAIT_ID, task_id: "t1", task_key: "TASK-7", question: "Install it?", options: [] };

// The first rejection carries no option and gets a 400 that names the valid ones. The card then
// offers them by their labels, and pressing "Not tonight" sends the id "tonight".
it("answers an approval with the option that the engine wants, and keeps what came of it", async () => {
  const options = ["now", "tonight"].map((id) => ({ id, label: `Not ${id}` }));
  const state = serve({ pending_approvals: [{ ...approval, options }] }, ({ body }) => {
    if (!JSON.parse(body).option_id)
      return { status: 400, json: { code: "option_required", options: ["now", 3, "tonight"] } };
    // The approval is gone from the mission before the reply, so the next read no longer has it.
    // The card must still show the question and its outcome.
    state.mission = {};
    return { json: wireRead() };
  });
  render(<MissionCardLoader missionId={MISSION_ID} />);
  await screen.findByText("0 tasks · 1 waiting on you", { exact: false });
  await press("Reject");
  // Waits until the option is on screen, then presses the button by its own text.
  await press(await screen.findByText("Not tonight").then((button) => button.textContent ?? ""));
  await screen.findByText("Rejected.");
  await waitFor(() => expect(screen.queryByText(/waiting on you/)).toBeNull());
  expect(screen.getByText("Install it?")).toBeTruthy();
  const [first, second] = bodies("/resolve");
  // The second request repeats the first in full and adds just the option.
  expect(second).toEqual({ ...first, approve: false, option_id: "tonight" });
});

it("offers one more try when the mission has changed meanwhile, with what is shown now", async () => {
  // Every post is refused with 409 and the newer mission. The first attempt sends revision 3 and
  // the retry 4, the one now shown. After the second refusal no further try is offered.
  const state = serve({ revision: 3 }, () => {
    state.mission = { revision: 4 };
    return { status: 409, json: { code: "stale_revision", ...wireRead(state.mission) } };
  });
  showPage(MISSION_ID);
  await press(await screen.findByText("Pause").then(() => "Pause"));
  await press(await screen.findByText("Try again").then(() => "Try again"));
  await screen.findByText("The mission is still changing. Review it and try again later.");
  expect(screen.queryByText("Try again")).toBeNull();
  expect(bodies("/transition").map(({ expected_revision }) => expected_revision)).toEqual([3, 4]);
});

it("leaves the focus to what takes the place of a pressed button", async () => {
  const state = serve({ status: "running", controls: ["pause", "cancel"] }, () => {
    state.mission = { status: "paused", controls: ["resume", "cancel"] };
    return { json: wireRead(state.mission) };
  });
  showPage(MISSION_ID);
  // fireEvent.click does not move the focus as a real click may, so the button is focused by hand.
  // Otherwise there would be no focus to lose when "Pause" gives way to "Resume".
  (await screen.findByRole("button", { name: "Pause" })).focus();
  await press("Pause");
  const resume = await screen.findByRole("button", { name: "Resume" });
  await waitFor(() => expect(document.activeElement).toBe(resume));
});

it("starts what has not begun, and asks before it cancels", async () => {
  // For a queued mission the control "resume" is shown as "Start" and is posted as "start".
  serve({ status: "queued", controls: ["resume", "cancel"] }, () => ({ json: wireRead() }));
  showPage(MISSION_ID);
  await screen.findByText("Start");
  expect(screen.queryByText("Complete mission")).toBeNull();
  await press("Cancel mission");
  await press("Keep running");
  // Neither opening the question nor backing out of it may send anything.
  expect(sent("/transition")).toEqual([]);
  await press("Start");
  await screen.findByText("Started. Lets agents begin work on this mission.");
  expect(bodies("/transition")).toEqual([{ to: "start", expected_revision: 3 }]);
});

it("leaves a constraint that is being written when the mission ends, and says that it can't be added", async () => {
  const state = serve({});
  showPage(MISSION_ID);
  const field = await screen.findByRole<HTMLInputElement>("textbox", { name: "Add constraint" });
  await write("Add constraint", "Only stations that were");
  field.focus();
  // The mission ends on the engine's side, and the page learns of it by the refresh that follows.
  state.mission = { status: "cancelled", controls: [] };
  await press("Refresh mission");
  await screen.findByText("This mission has finished, so constraints can no longer be added.");
  // The same element must still be there: replacing the field would lose both the focus and the
  // draft.
  expect(document.activeElement).toBe(field);
  expect(field.value).toBe("Only stations that were");
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Add constraint" }).disabled).toBe(true);
  // The notice is tied to the draft, so it goes once there is no text left to explain.
  await write("Add constraint", "");
  expect(screen.queryByText(/constraints can no longer be added/)).toBeNull();
});

it("leaves an answer that is being written when somebody else answers, and shows what was not sent", async () => {
  const question = { wait_id: WAIT_ID, task_id: "t1", question: "Which slope first?", options: [] };
  const state = serve({ pending_inputs: [question] }, () => ({ status: 409, json: { code: "already_resolved" } }));
  showPage(MISSION_ID);
  await screen.findByText("Which slope first?");
  await write("Your answer", "The north slope, it has the frost fans");
  // The question leaves the mission while its answer is half written. The form has to outlive
  // that, since the answer is sent only afterwards and refused with 409.
  state.mission = {};
  await press("Refresh mission");
  await screen.findByText("Nothing waiting now");
  await press("Send answer");
  await screen.findByText("This request was already answered.");
  expect(screen.getByText("Not sent: The north slope, it has the frost fans")).toBeTruthy();
});

it("keeps the summary when the mission is not ready, and sends it again", async () => {
  const unmet = [{ code: "TASK_OPEN", message: "A task is not done yet.", task_key: "TASK-7" }];
  serve({}, () =>
    sent("/complete").length === 1 ? { status: 409, json: { code: "done_check_failed", unmet } } : { json: wireRead() },
  );
  showPage(MISSION_ID);
  await screen.findByText("Complete mission");
  await press("Complete mission");
  await screen.findByText("Nothing blocks completion. Add your summary and evidence below.");
  await write("Summary", "All is well.");
  // With the form open, the button that opened it comes first under this name, so index 1 is the
  // one that sends.
  await press("Complete mission", 1);
  await screen.findByText("A task is not done yet.", { exact: false });
  await press("Complete mission", 1);
  await screen.findByText("Mission completed.");
  // The summary was written once and sent twice, so the refusal did not clear it.
  expect(bodies("/complete").map(({ summary }) => summary)).toEqual(["All is well.", "All is well."]);
});

it("asks for the list only once more when it lacks the mission that is open", async () => {
  const state = serve({});
  // The list never contains the open mission, which could make the page ask for it again and
  // again. One load plus one retry makes 2, and three refreshes must not raise that.
  state.listed = false;
  showPage(MISSION_ID);
  await screen.findByText("Pause");
  const lists = () => engine.requests.filter(({ path }) => path.startsWith("/api/user/missions?")).length;
  await waitFor(() => expect(lists()).toBe(2));
  for (const _ of [1, 2, 3]) await press("Refresh mission");
  await waitFor(() => expect(screen.getByText("No missions yet")).toBeTruthy());
  expect(lists()).toBe(2);
});

it("shows the engine's list again once the engine is back", async () => {
  let isOff = false;
  serve({});
  showPage(MISSION_ID);
  await screen.findByText("New mission");
  await screen.findByText("Pause");
  // Replaces the answers of serve, so that one flag can turn the whole engine off and on.
  engine.answer(({ path }) => {
    if (isOff) return { status: 503 };
    return { json: path.includes("?") ? { missions: [wireMission()] } : wireRead() };
  });
  // Also when it was away for so short a time that the open mission has not noticed.
  for (const isNoticed of [true, false]) {
    isOff = true;
    // A press while the list still loads does nothing.
    await waitFor(async () => {
      await press("Reload missions");
      expect(screen.queryByText("Recently opened on this device")).toBeTruthy();
    });
    if (isNoticed) {
      await press("Refresh mission");
      await screen.findByText("Crewline is unreachable. Retrying.");
    }
    isOff = false;
    // Only the mission is refreshed here; the server's list must come back without a press on its
    // own button. In the second round the mission never failed, so its recovery cannot be the
    // trigger.
    await press("Refresh mission");
    await screen.findByText("Your missions");
  }
});

it("opens what a typed link names, and refuses the rest", async () => {
  serve({});
  showPage("abc");
  await screen.findByText("That link does not name a mission.");
  await write("Open a mission by id or link", "missions/abc");
  await press("Open");
  await screen.findByText("Enter a mission id or an qor://mission link.");
  // Spaces around the link, capitals in the id and a closing slash are all accepted, and the
  // address ends up with the id in its plain form.
  await write("Open a mission by id or link", ` qor://mission/${MISSION_ID.toUpperCase()}/ `);
  await press("Open");
  await waitFor(() => expect(location.hash).toBe(`#/missions/${MISSION_ID}`));
});

it("creates nothing that was proposed before its person agrees, and remembers what they said", async () => {
  serve({}, () => ({ status: 201, json: { delegation: { cwl_mission_id: MISSION_ID } } }));
  const result = { ok: true, kind: "mission_delegation_proposal", proposal_id: "p1", goal: "Rest" };
  // A proposal whose goal is blank gives no card at all.
  expect(missionParts.proposalCard("delegate_mission", { ...result, goal: " " })).toBeNull();
  const card = () => render(missionParts.proposalCard("delegate_mission", JSON.stringify(result)));
  const { unmount } = card();
  await screen.findByText("Start this mission?");
  await act(async () => {
    const confirm = screen.getByRole("button", { name: "Confirm" });
    // Two clicks with no wait between them must lead to a single post, which carries the
    // proposal's id and not its goal.
    fireEvent.click(confirm);
    fireEvent.click(confirm);
  });
  await screen.findByText("Mission created.");
  expect(bodies("/missions")).toEqual([{ proposal_id: "p1" }]);
  unmount();
  // A newly mounted card has no state of its own from before, so the outcome has to be kept
  // outside the component.
  card();
  await screen.findByText("Mission created.");
  expect(screen.queryByRole("button", { name: "Confirm" })).toBeNull();
});
