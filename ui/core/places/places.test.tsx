import type { RendererAuth } from "@shared/bridge";
import { render, renderHook } from "@testing-library/react";
import { beforeEach, describe, expect, it } from "vitest";
import { clearUserAuth, goTo, loadSession, setUiMode } from "../session";
import { installFakeHost } from "../session/testing/fake-host";
import { agentChat, openPlace, type Place, type PlaceKind, placeLink, takePlace, usePlaceTaker } from ".";

/**
 * Has capital letters on purpose: the mission case expects them in lower case in the address.
 */
const UUID = "0A1B2C3D-0000-4000-8000-00000000000F";
/**
 * Holds no `kind`, so the same object can be spread into a place and also be compared with the
 * fields that a screen receives.
 */
const lab = { slug: "lab", messageId: "m1", threadRootId: "m0" };
const talk = { slug: "almanac", conversationId: "conv_1", messageId: "m1" };
const tables = { agentId: "agt_1", projectId: "prj_1", tab: "code" } as const;
const dm = { slug: "dm-1", id: "d1" };

type Seen = [kind: PlaceKind, fields: object];
interface Case {
  place: Place;
  /** Where a member ends; null: they stay where they are. An administrator's, where it differs. */
  at: string | null;
  adminAt?: string;
  /** What the screens are told, each once. */
  told?: Seen[];
  /** The same for a screen that opens later. */
  waits?: Seen[];
}

/**
 * A row without `told` expects silence. The conversation id of 65 characters still leads to
 * `/chat`, but no screen hears of it; the run id of 81 characters leads an administrator to the
 * plain list of runs.
 */
const CASES: Case[] = [
  { place: { kind: "channel", ...lab }, at: "/chat", told: [["channel", lab]] },
  {
    place: { kind: "direct-message", dm },
    at: "/chat",
    told: [["direct-message", { dm }]],
    waits: [["channel", { slug: "dm-1" }]],
  },
  { place: { kind: "conversation", ...talk }, at: "/chat", told: [["conversation", talk]] },
  { place: { kind: "conversation", ...talk, conversationId: "c".repeat(65) }, at: "/chat" },
  { place: { kind: "project", ...tables }, at: "/chat", told: [["project", tables]] },
  { place: { kind: "project", ...tables, projectId: "p/1" }, at: "/chat" },
  { place: { kind: "app", appId: "crm" }, at: "/chat", told: [["app", { appId: "crm" }]] },
  {
    place: { kind: "app-connection", appId: "acme.crm", url: "https://crm.example" },
    at: "/apps/acme.crm",
    told: [["app-connection", { appId: "acme.crm", url: "https://crm.example" }]],
  },
  { place: { kind: "app-connection", appId: "acme..crm", url: "https://crm.example" }, at: null },
  { place: { kind: "activity" }, at: "/chat", told: [["activity", {}]] },
  { place: { kind: "threads" }, at: "/chat", told: [["threads", {}]] },
  {
    place: { kind: "task", id: "t1" },
    at: "/chat",
    told: [
      ["boards", { taskId: "t1" }],
      ["task", { id: "t1" }],
    ],
  },
  { place: { kind: "task", id: "" }, at: null },
  { place: { kind: "run", id: "r_1-a" }, at: "/runs/r_1-a", adminAt: "/console/runs/r_1-a" },
  { place: { kind: "run", id: "x".repeat(81) }, at: "/chat", adminAt: "/console/runs" },
  { place: { kind: "approval", id: "a1" }, at: null, adminAt: "/console/approvals" },
  { place: { kind: "mission", id: UUID }, at: `/missions/${UUID.toLowerCase()}` },
  { place: { kind: "mission", id: "m1" }, at: "/missions" },
  { place: { kind: "scheduled", id: "a b&c" }, at: "/scheduled?task=a%20b%26c" },
  { place: { kind: "scheduled", isNew: true }, at: "/scheduled?new=1" },
  { place: { kind: "agent-draft", id: "p1" }, at: null, adminAt: "/console/agents/drafts?proposal=p1" },
  { place: { kind: "agent-draft", id: "p/1" }, at: null, adminAt: "/console/agents/drafts" },
  { place: { kind: "library", view: "connections", provider: "acme" }, at: "/library?view=connections&provider=acme" },
  { place: { kind: "later" }, at: "/later" },
  { place: { kind: "page", path: "/console/users" }, at: "/console/users" },
];

/**
 * Compared whole, so the order of entries counts as well as their number: the task case wants
 * `boards` before `task`.
 */
let seen: Seen[];
/** The screens of this window, all at once. The shell is there before the boards that it shows. */
const SCREENS = [
  "boards",
  "channel",
  "direct-message",
  "conversation",
  "project",
  "app",
  "app-connection",
  "activity",
  "threads",
  "task",
] as const;
type ScreenKind = (typeof SCREENS)[number];
function Screen({ kind }: { kind: ScreenKind }) {
  // `void` turns the length that `push` gives into undefined. Only an answer of exactly false
  // makes `takePlaces` keep the place for later, so these screens count as having shown it.
  usePlaceTaker(kind, (fields) => void seen.push([kind, fields]));
  return null;
}
/**
 * Effects of siblings run in the order of the array, so `boards` takes its waiting place before
 * `task` does.
 */
const showScreens = () => render(SCREENS.map((kind) => <Screen key={kind} kind={kind} />));

const userOf = (role: "user" | "admin"): RendererAuth => ({
  token: "mine",
  user: { id: "u1", name: "Ada", email: "ada@example.com", role },
});
/**
 * The host has to be installed first, because loading the session asks it who is signed in.
 */
async function signIn(role: "user" | "admin") {
  installFakeHost({ getAuth: async () => userOf(role) });
  await loadSession();
}

// No case leads to `/files`, so finding that address afterwards proves that nothing moved.
beforeEach(() => {
  seen = [];
  clearUserAuth();
  setUiMode("new");
  goTo("/files");
});

// `waits` falls back to `told`. Only the direct message sets both: an open screen hears of the
// `dm`, a later one of a channel with the slug `dm-1`.
describe.each(CASES)("$place", ({ place, at, adminAt, told = [], waits = told }) => {
  it("opens from the screen that shows such places", async () => {
    await signIn("user");
    goTo("/chat");
    const screens = showScreens();
    expect(openPlace(place)).toBe(at !== null);
    expect(seen).toEqual(told);
    // Screens that come back must find nothing waiting: a place that was told at once may not be
    // told a second time.
    screens.unmount();
    showScreens();
    expect(seen).toEqual(told);
    expect(window.location.hash).toBe(`#${at ?? "/chat"}`);
  });

  it("opens from another page", async () => {
    await signIn("admin");
    openPlace(place);
    // An approval has only `adminAt` and ends at `/console/approvals`; a task with an empty id has
    // neither address, so the window stays at `/files`.
    expect(window.location.hash).toBe(`#${adminAt ?? at ?? "/files"}`);
    // The first set of screens takes what waits, and the second must add nothing to `seen`.
    showScreens().unmount();
    showScreens();
    expect(seen).toEqual(waits);
  });

  it("opens before it is known who is signed in", async () => {
    // Does nothing until `getAuth` is called, which puts the promise's own `resolve` here.
    let answer = (_: RendererAuth) => {};
    installFakeHost({ getAuth: () => new Promise<RendererAuth>((resolve) => (answer = resolve)) });
    // Not awaited yet, since it cannot end before `answer` is called below.
    const loading = loadSession();
    openPlace(place);
    // The address may depend on the role, as a run's does (`/runs/r_1-a` or
    // `/console/runs/r_1-a`), so nothing moves before the role is known.
    expect(window.location.hash).toBe("#/files");
    answer(userOf("admin"));
    await loading;
    expect(window.location.hash).toBe(`#${adminAt ?? at ?? "/files"}`);
    showScreens();
    expect(seen).toEqual(waits);
  });
});

it("has the task boards of the classic look in the console, for administrators", async () => {
  setUiMode("classic");
  await signIn("user");
  expect(openPlace({ kind: "task", id: "t1" })).toBe(false);
  await signIn("admin");
  openPlace({ kind: "task", id: "t1" });
  expect(window.location.hash).toBe("#/console/crewline");
  showScreens();
  // `boards` is among the screens here too, but in the classic look only `task` is told.
  expect(seen).toEqual([["task", { id: "t1" }]]);
});

it("ends at the place that was asked for last", () => {
  openPlace({ kind: "channel", ...lab });
  openPlace({ kind: "project", ...tables });
  // Replaces the project and also the first channel entirely: the screen gets no `messageId` or
  // `threadRootId` left over from `lab`.
  openPlace({ kind: "channel", slug: "office" });
  showScreens();
  expect(seen).toEqual([["channel", { slug: "office" }]]);
});

it("keeps a place for a screen that cannot show it yet, until it can or another is opened", () => {
  const agents: string[] = [];
  // Gives false while the agent is not known, which puts the place back to wait; afterwards the
  // new length of `seen`, which counts as shown.
  const show = ({ slug }: { slug: string }) => agents.includes(slug) && seen.push(["conversation", { slug }]);
  // `known` is passed as `awaited`: a new value runs the effect again, and that asks for the
  // waiting place once more.
  const screen = renderHook(({ known }) => usePlaceTaker("conversation", show, known), { initialProps: { known: 0 } });
  openPlace({ kind: "conversation", ...talk });
  expect(seen).toEqual([]);
  agents.push("almanac");
  screen.rerender({ known: 1 });
  // A further change must not show the same place twice.
  screen.rerender({ known: 2 });
  expect(seen).toEqual([["conversation", { slug: "almanac" }]]);

  // `dispatch` is not among the agents, so this place is refused and waits until the next line
  // opens another.
  openPlace(agentChat("dispatch"));
  openPlace({ kind: "later" });
  expect(takePlace("conversation")).toBeNull();
});

it("stays where the user is when the word for the next screen is refused", () => {
  const setItem = Storage.prototype.setItem;
  // Replaced on the prototype, so that every storage object of the window refuses. It is put back
  // before the assertion, which therefore cannot leave it broken by failing.
  Storage.prototype.setItem = () => {
    throw new Error("full");
  };
  const isOpened = openPlace({ kind: "channel", slug: "lab" });
  Storage.prototype.setItem = setItem;
  expect([isOpened, window.location.hash]).toEqual([false, "#/files"]);
});

// Ids follow their words, which is how `readPlaceLink` finds them again; a `messageId` of null
// leaves out both the word and the id.
it.each<[string, string]>([
  [placeLink({ kind: "channel", ...lab }), "qor://channel/lab/thread/m0/message/m1"],
  [placeLink({ kind: "conversation", ...talk, messageId: null }), "qor://agent/almanac/conversation/conv_1"],
])("%s", (link, expected) => expect(link).toBe(expected));
