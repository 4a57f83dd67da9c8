/*
 * Renders the member panel, the add-members dialog and the hover cards, and calls the cached agent
 * lookup, all against one fake engine whose URL is put on the global object. Each test first sets
 * the engine's answers, then acts, then checks the visible text and the requests that the engine
 * recorded. Several tests compare whole request lists or count requests, so they rely on that
 * record being empty when they start.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { afterAll, afterEach, expect, it, vi } from "vitest";
import { type Answering, startFakeEngine } from "../../core/session/testing/fake-engine";
import type { ChannelMember } from "../record";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Imported dynamically because static imports run before the module's own statements: the engine's
 * URL has to be on the global object before these modules are evaluated.
 */
const { AddMembersModal, ChannelMembersPanel, loadUserAgentsCached, MemberHoverTrigger, ProfilePaneProvider } =
  await import(".");
const { clearUserAuth } = await import("@core");
afterAll(engine.stop);
afterEach(() => {
  // Also runs after a test that failed half way, so fake timers cannot leak into the next test and
  // stall its waiting.
  vi.useRealTimers();
  clearUserAuth();
});

const ALMANAC: ChannelMember = {
  member_id: "a1",
  member_type: "agent",
  role: "member",
  listen_mode: "mention",
  name: "Almanac",
  slug: "almanac",
};

const paths = () => engine.requests.map(({ method, path }) => `${method} ${path}`);

const nobody = new Set<string>();

/**
 * Holds the members in state as a real parent would. Without it, onMembersChange would have no
 * effect and the count in "Members (1)" could not drop.
 */
function Panel({ rights }: { rights: string }) {
  const [members, setMembers] = useState([ALMANAC]);
  return (
    <ChannelMembersPanel
      channelSlug="lab"
      members={members}
      onMembersChange={setMembers}
      currentUserId="me"
      currentUserRole={rights}
      onlineUserIds={nobody}
      workingAgentSlugs={nobody}
      waitingAgentSlugs={nobody}
    />
  );
}

it("shows nothing to change to those who may not", async () => {
  engine.answer([]);
  render(<Panel rights="user" />);
  expect(screen.getByText("Almanac")).toBeTruthy();
  expect(screen.queryByRole("button")).toBeNull();
  // The whole list is compared, which also shows that the join requests are not asked for with
  // these rights.
  await waitFor(() => expect(paths()).toEqual(["GET /api/channels/lab/external-agents?includeRevoked=1"]));
});

it("keeps a member whom the engine has not removed, and says so", async () => {
  // The answer function reads this on each request, so changing it later turns the same button
  // from refused to accepted.
  let status = 403;
  engine.answer(({ path }) => (path.endsWith("join-requests") ? { json: { requests: [] } } : { status }));
  render(<Panel rights="admin" />);
  expect(await screen.findByText("No pending requests")).toBeTruthy();
  const remove = screen.getByRole("button", { name: "Remove from channel" });
  await userEvent.click(remove);
  expect(await screen.findByText("Could not remove Almanac.")).toBeTruthy();
  expect(screen.getByText("Members (1)")).toBeTruthy();

  status = 200;
  await userEvent.click(remove);
  expect(await screen.findByText("Members (0)")).toBeTruthy();
  // A removal that works also has to take away the message of the one that failed.
  expect(screen.queryByText("Could not remove Almanac.")).toBeNull();
});

it("asks before an agent from outside loses its credentials with its place", async () => {
  // The agentId and slug are those of ALMANAC, which ties this record to the member in the panel.
  const agents = [{ agentId: "a1", slug: "almanac", readiness: "connected" }];
  engine.answer(() => ({ json: { requests: [], agents } }));
  render(<Panel rights="admin" />);
  await screen.findByText("External");
  const removals = () => paths().filter((path) => path.startsWith("DELETE"));
  // Cancel has to come first: it leaves the member and its button in place for the second round,
  // while a removal would not.
  for (const [answer, expected] of [
    ["Cancel", []],
    ["Remove", ["DELETE /api/channels/lab/members/a1"]],
  ] as const) {
    await userEvent.click(screen.getByRole("button", { name: "Remove from channel" }));
    await userEvent.click(await screen.findByRole("button", { name: answer }));
    // An empty list matches at once in the Cancel round. A DELETE sent late would still be caught,
    // as the second round allows exactly one.
    await waitFor(() => expect(removals()).toEqual(expected));
  }
});

it("asks again for the user's agents when nobody answered, yet not at once after a refusal", async () => {
  // The request being answered is already counted, so the first one gets no answer and the later
  // ones get a 503.
  engine.answer(() => (engine.requests.length === 1 ? "drop" : { status: 503 }));
  // Three calls, one after the other: the first is dropped, the second asks again and is refused,
  // the third is served from that refusal. Hence two requests, and an empty map each time.
  for (const _ of "123") expect(await loadUserAgentsCached()).toEqual(new Map());
  expect(paths()).toEqual(["GET /api/user/agents?includeLocked=1", "GET /api/user/agents?includeLocked=1"]);
});

const person = (id: string) => ({ id, name: `Person ${id}`, type: "agent", slug: id });

it("reads on while a page of the directory holds members only", async () => {
  // The first page holds only "old", who is a member already, and points to cursor 2. "Person new"
  // can appear only if the dialog fetches the second page by itself.
  const pages: Answering = ({ path }) => {
    if (path.endsWith("/members")) return { status: 403 };
    return path.includes("cursor=2")
      ? { json: { members: [person("new")], nextCursor: null } }
      : { json: { members: [person("old")], nextCursor: "2" } };
  };
  engine.answer(pages);
  const onAdded = vi.fn();
  render(<AddMembersModal channelSlug="lab" existingMemberIds={["old"]} onClose={vi.fn()} onAdded={onAdded} />);
  await userEvent.click(await screen.findByRole("button", { name: "Add Person new" }));
  expect(await screen.findByText("Only channel admins can add members.")).toBeTruthy();
  expect(onAdded).not.toHaveBeenCalled();
  // Compared as text, so the order of the keys counts too.
  expect(engine.requests.at(-1)?.body).toBe('{"memberId":"new","memberType":"agent","listenMode":"mention"}');
});

it("looks for a name once it is typed", async () => {
  engine.answer(() => ({ json: { members: [], nextCursor: null } }));
  render(<AddMembersModal channelSlug="lab" existingMemberIds={[]} onClose={vi.fn()} onAdded={vi.fn()} />);
  await userEvent.type(screen.getByRole("searchbox"), "ines");
  await waitFor(() => expect(paths().at(-1)).toContain("q=ines"));
  // The pattern fits every beginning of the word, such as "q=i" or "q=in", but not the empty first
  // search. One match means that the letters did not each cause a request.
  expect(paths().filter((path) => /q=i/.test(path))).toHaveLength(1);
  expect(await screen.findByText("No agents available to add")).toBeTruthy();
});

/**
 * Puts two names under one provider, so that their cards compete, and returns the spy that
 * receives the opened profile.
 */
function hoverNames(open = vi.fn()) {
  engine.answer(() => ({ json: { agents: [] } }));
  render(
    <ProfilePaneProvider open={open} members={[ALMANAC]} online={nobody}>
      {["One", "Two"].map((name) => (
        <MemberHoverTrigger key={name} target={{ memberId: name, name, memberType: "user" }}>
          <button type="button">{name}</button>
        </MemberHoverTrigger>
      ))}
    </ProfilePaneProvider>,
  );
  return open;
}
/**
 * Runs inside act and advances asynchronously, so that promises settle and React renders before
 * the next check.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

it("shows one card at a time, which stays while the pointer goes to it", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const open = hoverNames();
  const [one, two] = ["One", "Two"].map((name) => screen.getByRole("button", { name }));
  if (!one || !two) throw new Error("The names are not there");
  fireEvent.pointerEnter(one);
  // 399 ms and then 1 ms pin the delay to exactly 400 ms.
  await pass(399);
  expect(screen.queryByRole("group")).toBeNull();
  await pass(1);
  const card = screen.getByRole("group", { name: "One profile preview" });

  fireEvent.pointerLeave(one);
  await pass(100);
  // Entering the card has to call off the closing that began on leaving the name; the long wait
  // after it would reveal one still pending.
  fireEvent.pointerEnter(card);
  await pass(1000);
  expect(screen.getByRole("group", { name: "One profile preview" })).toBeTruthy();

  // The pointer never leaves the card here, so it is the second name that has to replace the first
  // card.
  fireEvent.pointerEnter(two);
  await pass(400);
  expect(screen.getAllByRole("group").map((shown) => shown.getAttribute("aria-label"))).toEqual([
    "Two profile preview",
  ]);
  fireEvent.click(screen.getByRole("button", { name: "View profile" }));
  expect(open).toHaveBeenCalledWith({ memberId: "Two", name: "Two", memberType: "user" });
  expect(screen.queryByRole("group")).toBeNull();
});
