/*
 * Tests team note proposals from the raw tool result to the drawn card. The first cases call the
 * parsing and wording functions alone; the last two draw cards against a fake engine, each giving
 * it its own answers. The setup depends on its order: the engine starts, its address is put on
 * globalThis, and only then are the tested modules loaded.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterAll, beforeEach, expect, it } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * A static import would be hoisted and run before the address is set.
 */
const { TeamNoteProposalCard } = await import(".");
const { expiryText, parseTeamNoteProposal } = await import("./team-note-proposal");
const { outcomeOf } = await import("./team-note-requests");
const { clearUserAuth } = await import("../../core/session/user-auth");
afterAll(engine.stop);
beforeEach(clearUserAuth);

/**
 * A valid result in which cases replace single fields. Its content has a line break and a
 * zero-width space to clean up, and its deadline lies an hour ahead so that the card doesn't
 * expire at once.
 */
const result = (fields: object = {}) => ({
  ...{ ok: true, kind: "team_note_proposal", status: "pending", proposal_id: "p1", category: "fact" },
  ...{ content: "Herr Kessel wants\n a call\u200b", expires_at: new Date(Date.now() + 3_600_000).toISOString() },
  ...fields,
});
const proposal = (fields?: object) => {
  const read = parseTeamNoteProposal(result(fields));
  if (!read) throw new Error("no proposal");
  return read;
};

it("is read from an object or its JSON, and only while somebody can decide", () => {
  expect(parseTeamNoteProposal(JSON.stringify(result()))?.content).toBe("Herr Kessel wants a call");
  // The second content is nothing but unseen characters around a space, and the last id is refused
  // for its space.
  for (const fault of [{ status: "accepted" }, { content: "\u200b \u2060" }, { category: "x" }, { proposal_id: "a b" }])
    expect(parseTeamNoteProposal(result(fault))).toBeNull();
});

it("says how long there is to decide", () => {
  // 58.2 rounds up to 59 minutes, while 59.5 reaches 60 and so reads as an hour.
  const minutes = [90, 59.5, 58.2, 0.5, 0];
  expect(minutes.map((left) => expiryText(left * 60_000, 0))).toEqual([
    ...["Expires in 1 h", "Expires in 1 h", "Expires in 59 min", "Expires in 1 min", "Expired"],
  ]);
});

// The two rows with 404 differ only in the body, which alone decides between changed and
// unavailable.
it.each([
  [200, { duplicate: true }, { state: "saved", duplicate: true }],
  [404, { error: "Proposal not found" }, { state: "changed" }],
  [404, {}, { state: "unavailable" }],
  [400, {}, { state: "not-shared" }],
  [409, { error: "Already holds 200 team memories" }, { state: "full" }],
  [409, { error: "It has expired" }, { state: "expired" }],
  [500, {}, { error: "HTTP 500" }],
])("an answer of %i %j means %j", (status, body, outcome) => {
  expect(outcomeOf("accept", status, body)).toEqual(outcome);
});

it("settles in every card once it is decided in one", async () => {
  // The POST changes this, and both lists are worked out from it afterwards.
  let status = "pending";
  engine.answer(({ method, path }) => {
    if (method === "POST") status = "accepted";
    // Once accepted, the row leaves the pending list but stays in the full one, which is where the
    // other card finds the result.
    const rows = [{ id: "p1", status }].filter((row) => !path.includes("?status") || row.status === "pending");
    return { json: { proposals: rows } };
  });
  const note = proposal();
  render(
    <>
      <TeamNoteProposalCard proposal={note} agent="dispatch" />
      <TeamNoteProposalCard proposal={note} agent="dispatch" />
    </>,
  );
  // Only the first card is clicked; the second has to learn of it from the lists.
  const [save] = await screen.findAllByRole("button", { name: "Save" });
  if (save) fireEvent.click(save);
  await waitFor(() => expect(screen.getAllByText("Saved to team memory.")).toHaveLength(2));
  // A single POST shows that the second card settled without a decision of its own.
  expect(engine.requests.filter(({ method }) => method === "POST")).toHaveLength(1);
  expect(screen.queryByRole("button")).toBeNull();
});

it("can be tried again when nobody has answered", async () => {
  // The list keeps the proposal pending, so nothing but the dropped POST can change the card.
  engine.answer(({ method }) =>
    method === "POST" ? "drop" : { json: { proposals: [{ id: "p1", status: "pending" }] } },
  );
  render(<TeamNoteProposalCard proposal={proposal()} agent="dispatch" />);
  fireEvent.click(screen.getByRole("button", { name: "Dismiss" }));
  expect(await screen.findByText(/^Could not dismiss:/)).toBeTruthy();
  expect(screen.getByRole("button", { name: "Dismiss" })).toBeTruthy();
});
