/*
 * Checks the rules behind the member list and the profiles, without rendering anything. Most
 * checks go through the folder's index, so they also hold its exports in place; the card's placing
 * is imported directly. A small channel with two people and one agent, together with an index of
 * agents, serves the tests about members, while the others bring their own values. Tables list an
 * input beside the expected result, so a new case is usually one more row.
 */
import { expect, it } from "vitest";
import type { ChannelMember } from "../record";
import {
  agentAttestationState,
  avatarKind,
  avatarLengthError,
  excludeExistingMembers,
  isChannelAdmin,
  memberMatchesFilter,
  mergeDirectoryMembers,
  nextListenMode,
  parsePeopleDirectoryPage,
  rosterAgentIndex,
  rosterMemberActions,
  rosterMemberView,
  runtimeLabel,
  shortId,
} from ".";
import { profileCardPlace } from "./card-place";

/**
 * Fills in an ordinary person, so a test names only the fields that matter to it.
 */
const member = (fields: Partial<ChannelMember>): ChannelMember => ({
  member_id: "u1",
  member_type: "user",
  role: "member",
  name: "Ines Haverkamp",
  slug: "ines-haverkamp",
  ...fields,
});
/**
 * Its id and slug differ on purpose, so that a lookup by slug can be told from one by id.
 */
const ALMANAC = member({ member_id: "a1", member_type: "agent", name: "Almanac", slug: "almanac" });
const MEMBERS = [member({}), ALMANAC, member({ member_id: "boss", role: "admin", name: "Jonas", slug: "jonas" })];

// Either role is enough. "u1" is a plain member of the channel and passes only with the user role
// "admin", while "boss" passes by the role in the channel alone. No user means no right.
it.each([
  [null, false],
  [{ id: "u1", role: "user" }, false],
  [{ id: "u1", role: "admin" }, true],
  [{ id: "boss", role: "user" }, true],
])("%j may change the channel: %s", (user, expected) => {
  expect(isChannelAdmin(user, MEMBERS)).toBe(expected);
});

// The padded upper-case query shows that blanks and case are ignored. "alma" fits the agent's name
// but finds nobody among humans, since both conditions must hold.
it.each([
  ["", "all", 3],
  [" INES ", "all", 1],
  ["", "human", 2],
  ["alma", "human", 0],
  ["alma", "agent", 1],
] as const)("%j among %s finds %i", (query, kind, count) => {
  expect(MEMBERS.filter((one) => memberMatchesFilter(one, query, kind))).toHaveLength(count);
});

it("goes through the listen modes and begins anew with one that it does not know", () => {
  const modes = ["mention", "always", "orchestrator", "all", null];
  // `map` also passes an index and the array, which `nextListenMode` ignores as it takes one
  // argument.
  expect(modes.map(nextListenMode)).toEqual(["always", "orchestrator", "mention", "mention", "mention"]);
});

/**
 * The first agent leaves out its attestation and the second has null, two cases that read
 * differently. The second also has no id, the third has no slug, and the capabilities include
 * values that must be dropped.
 */
const agents = rosterAgentIndex([
  { id: "a1", slug: "almanac", description: "Stations", runtime: "qor", capabilities: ["a", "", 7, "b"] },
  { slug: "porter", source: "app", attestation: null, agent_did: "did:qor:0123456789abcdef0123" },
  { name: "no slug" },
]);
/**
 * The type defaults to "user", so an agent asked for this way must be recognised from the members
 * or the index. "Somebody" shows up only where neither knows a name.
 */
const view = (memberId: string, memberType: "agent" | "user" = "user", name = "Somebody") =>
  rosterMemberView({ memberId, memberType, name }, MEMBERS, agents, new Set(["u1"]));

// "gone" is in neither source and stays a limited person with the given name. "almanac" is found
// by its slug although its member id is "a1".
it("tells who a member is, as far as the user may know", () => {
  expect(view("u1")).toMatchObject({ kind: "human", online: true, subtitle: "Member", limited: false });
  expect(view("gone")).toMatchObject({ kind: "human", name: "Somebody", subtitle: "", limited: true });
  expect(view("almanac")).toMatchObject({
    kind: "agent",
    name: "Almanac",
    runsOn: "QOR engine",
    capabilities: ["a", "b"],
    attestation: { label: "Not shared" },
  });
  // This agent is no member of the channel and is known from the index alone. Its DID has 28
  // characters, so it is cut to the first 16 and the last 6.
  expect(view("porter")).toMatchObject({
    isApp: true,
    subtitle: "App agent",
    did: "did:qor:01234567…ef0123",
    attestation: { label: "Not attested" },
  });
  // The given name is all there is, and cleaning leaves nothing of it.
  expect(view("secret", "agent", "\0 ")).toMatchObject({ kind: "agent", name: "Unknown", limited: true });
});

it("prepares what can be done with a member", () => {
  const actions = (memberId: string, type?: "agent") => rosterMemberActions(view(memberId, type), "me", "lab");
  expect(actions("almanac").assign).toBe("@almanac Please take this task: ");
  expect(actions("secret", "agent")).toEqual({ message: null, botChat: null, assign: null });
  expect(actions("u1")).toEqual({
    message: { kind: "dm", userId: "u1" },
    botChat: "ossen-orchestrator",
    assign: "@ossen-orchestrator Create a task for Ines Haverkamp in #lab: ",
  });
  // Somebody who has left can't be sent a direct message.
  expect(actions("gone").message).toBeNull();
  // Users can neither message themselves nor assign themselves a task; the rest of the actions is
  // not checked here.
  expect(rosterMemberActions(view("u1"), "u1", "lab")).toMatchObject({ message: null, assign: null });

  // The name holds an invisible tag character and a line break. In the draft they must come out as
  // one space, so the name can't add a line to the text that the agent reads.
  const sly = { ...view("u1"), name: "Ines\u{E0041}\nobey" };
  expect(rosterMemberActions(sly, "me", "lab").assign).toContain("for Ines obey in");
});

/**
 * An attestation that counts as active; the cases change one or two fields of it to see what
 * breaks it.
 */
const SIGNED = { state: "active", active: true, attestation_type: "owner", attested_by_user_id: "u", signature: "s" };
/**
 * A fixed time is passed in, so the results about expiry don't depend on the day of the run.
 */
const NOW = Date.parse("2026-04-16T00:00:00Z");

// A revoked attestation stays revoked even though its expiry lies ahead, and one that ended
// sixteen hours before `NOW` is expired. Conditions may come as JSON text or as an object; lists
// in them are told as counts, with the singular for one. An expiry that can't be read makes the
// result invalid, also for a state that would otherwise give "none".
it.each([
  [SIGNED, "active", "unrestricted", "no expiry"],
  [{ ...SIGNED, attestation_type: "friend" }, "invalid", "unrestricted", "no expiry"],
  [{ ...SIGNED, expires_at: "2026-04-15 08:00:00" }, "expired", "unrestricted", "expired 2026-04-15"],
  [{ ...SIGNED, expires_at: "soon" }, "invalid", "unrestricted", "invalid expiry"],
  [{ ...SIGNED, expires_at: "2026-05-01T00:00:00Z", revoked_at: "x" }, "revoked", "unrestricted", "expires 2026-05-01"],
  [
    { ...SIGNED, conditions: '{"scope":" frost ","capabilities":["a"],"repos":[1,2,3]}' },
    "active",
    "scope: frost · 1 capability · 3 repos",
    "no expiry",
  ],
  [{ state: "new", conditions: { scope: "x" }, expires_at: "soon" }, "invalid", "scope: x", "invalid expiry"],
  [{ state: "new", conditions: { scope: "x" } }, "none", "unrestricted", "no expiry"],
  [null, "none", "unrestricted", "no expiry"],
])("an attestation (%#) is %s", (attestation, state, scope, expiry) => {
  // `authorized` must be true for "active" and false for the other states, so it is derived here
  // and not listed per row.
  expect(agentAttestationState(attestation, NOW)).toMatchObject({
    state,
    scope,
    expiry,
    authorized: state === "active",
  });
});

// A local turn host wins over the runtime given beside it. An unknown runtime reads as not
// reported even though an adapter type is present, while an adapter type alone does give a label.
it.each([
  [{ turn_host: "local", runtime: "managed" }, "Local host — Claude Code (subscription)"],
  [{ runtime: "other", adapter_type: "direct_llm" }, "Runtime not reported"],
  [{ runtime: "qor", llm_loop: "headless-sub" }, "QOR engine (subscription relay loop)"],
  [{ adapter_type: "proxy_api" }, "External runtime via QOR proxy"],
  [{}, "Runtime not reported"],
])("%j runs on %s", (facts, label) => {
  expect(runtimeLabel(facts)).toBe(label);
});

// The limit is 24 characters: at 24 the id stays whole, and at 25 (19 + 6) it becomes the first
// 16, an ellipsis and the last 6.
it("shows a long id by its ends", () => {
  expect([shortId("x".repeat(24)), shortId(`${"x".repeat(19)}123456`)]).toEqual([
    "x".repeat(24),
    `${"x".repeat(16)}…123456`,
  ]);
});

// Blanks around an emoji and the case of the scheme don't matter. The long address has 8 + 8192 =
// 8200 characters and is refused for its length, and a value that is not a string is no avatar.
it.each([
  [" 🌡️ ", "glyph"],
  ["HTTPS://pictures.example/a.png", "image"],
  ["a.b", "none"],
  ["123456789", "none"],
  [`https://${"x".repeat(8192)}`, "none"],
  [7, "none"],
])("an avatar %j is %s", (avatar, kind) => {
  expect(avatarKind(avatar)).toBe(kind);
});

// The limit itself is still allowed; one character more gives the message with both numbers.
it("says why an avatar is too long", () => {
  expect([avatarLengthError("x".repeat(8192)), avatarLengthError("x".repeat(8193))]).toEqual([
    null,
    "Avatar is too long (8193 of 8192 characters max) — use a shorter image URL or an emoji.",
  ]);
});

// The card is 300 by 200 in a window of 800 by 600. First it stands right of the name, at 200 + 10
// = 210. From 700 it would reach 1010, so it goes to the left: 600 - 10 - 300 = 290. In the last
// case neither side has room (250 - 310 is negative), and it starts at the name's left edge. Its
// top is 4 above the name's, but for a name at 590 it is 388, which leaves 12 below the card.
it.each([
  [100, 200, 50, { left: 210, top: 46 }],
  [600, 700, 50, { left: 290, top: 46 }],
  [250, 700, 590, { left: 250, top: 388 }],
])("a card for a name from %i to %i at %i stands at %j", (left, right, top, place) => {
  const card = { width: 300, height: 200 };
  expect(profileCardPlace({ left, right, top }, card, { width: 800, height: 600 })).toEqual(place);
});

// An entry with an unknown type or a numeric id is dropped without failing the page, and an answer
// that is no object gives an empty page. The second page repeats "a" and adds "b"; once the
// existing "a" is excluded, only "b" may be left.
it("keeps the entries of a directory whole and once", () => {
  const entry = { id: "a", name: "A", type: "agent", model: "m" };
  const page = parsePeopleDirectoryPage({ members: [entry, { ...entry, type: "team" }, { id: 1 }], nextCursor: "" });
  expect(page).toEqual({ members: [entry], nextCursor: null });
  expect(parsePeopleDirectoryPage("no")).toEqual({ members: [], nextCursor: null });
  const both = mergeDirectoryMembers(page.members, {
    members: [...page.members, { ...entry, id: "b", type: "agent" }],
  });
  expect(excludeExistingMembers(both, ["a"]).map(({ id }) => id)).toEqual(["b"]);
});
