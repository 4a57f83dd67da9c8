/*
 * Renders the code pane and the repository chip of a channel against a fake engine and a fake
 * host. The host stands for the folder on this computer, the engine for the repository that
 * members share. The tests follow a session from binding a folder to its removal, a repository
 * through a refused and an accepted save, and a late answer that belongs to another channel.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineRequest, startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { fakeSessionHost } from "../testing/fake-session";

const engine = await startFakeEngine();
// Has to precede the imports below, which is why they are dynamic.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { ChannelCodePane } = await import("./channel-code-pane");
const { ChannelRepoChip } = await import("./channel-repo-chip");
afterAll(engine.stop);

const ADMIN = { id: "ada", name: "Ada", role: "admin" };
const paneOf = (channelId: string, currentUser = ADMIN) => (
  <ChannelCodePane channelId={channelId} channelName="lab" slug="lab" currentUser={currentUser} members={[]} />
);

const repoOf = (repoUrl: string) => ({ json: { workspace: { repoUrl, defaultRef: null } } });
/**
 * The host's codeRootList reads this variable at each call, so a test binds a folder by assigning
 * it.
 */
let roots: { rootId: string; label: string }[] = [];
const codeRootPick = vi.fn();

beforeEach(() => {
  roots = [];
  // Unless a test says otherwise, the user closes the folder dialog without a choice, and no
  // session begins.
  codeRootPick.mockReset().mockResolvedValue({ ok: true, cancelled: true });
  installFakeHost({
    ...fakeSessionHost().host,
    agentHostReadiness: async () => ({ state: "ready" }),
    codeRootList: async () => ({ ok: true, roots }),
    codeRootPick,
  });
  engine.answer([{ json: { workspace: null } }]);
});

it("binds a folder before the first session, and opens again on what it showed", async () => {
  const user = userEvent.setup();
  const { unmount } = render(paneOf("ch_1"));
  await user.click(await screen.findByRole("button", { name: "New session" }));
  expect(screen.getByText("No sessions yet.")).toBeTruthy();

  // Picking also changes what codeRootList gives, since the pane looks the folder up again after
  // the pick instead of using the pick's own answer.
  codeRootPick.mockImplementation(async () => {
    roots = [{ rootId: "root", label: "offsets" }];
    return { ok: true, root: roots[0] };
  });
  // The second click arrives with a detail of 2 and is ignored, so one row is expected and not
  // two.
  await user.dblClick(screen.getByRole("button", { name: "New session" }));
  expect(await screen.findByText("Claude Code in offsets")).toBeTruthy();
  expect(screen.getAllByTestId("code-session-row")).toHaveLength(1);
  unmount();

  // The selection outlives the unmounted pane. Going to ch_2 and back shows that it is kept for
  // each channel by itself.
  const view = render(paneOf("ch_1"));
  expect(await screen.findByText("Claude Code in offsets")).toBeTruthy();
  view.rerender(paneOf("ch_2"));
  expect(screen.queryByText("Claude Code in offsets")).toBeNull();
  view.rerender(paneOf("ch_1"));
  // Removing the session that is shown clears the selection, so the introduction returns, now
  // naming the bound folder.
  await user.click(await screen.findByRole("button", { name: "Remove session New session" }));
  expect(await screen.findByText(/^Start a session in offsets\./)).toBeTruthy();
});

it("shows a refused repository in its form, and a saved one to everybody", async () => {
  const user = userEvent.setup();
  // Read when a PUT arrives, so assigning it later turns the refusal into a success without a new
  // render.
  let put = { status: 403, json: { error: "no" } as unknown };
  engine.answer(({ method }: EngineRequest) => (method === "PUT" ? put : { json: { workspace: null } }));
  render(paneOf("ch_3"));
  await user.click(await screen.findByRole("button", { name: "Set the channel repository" }));
  // The spaces around the address are typed on purpose: the body checked below must hold it
  // trimmed, and the empty branch as null.
  await user.keyboard(" git@code.example:lab/sensor.git ");
  await user.click(screen.getByRole("button", { name: "Save" }));
  expect((await screen.findByRole("alert")).textContent).toBe("Only channel admins can change the repository.");

  put = { status: 200, ...repoOf("git@code.example:lab/sensor.git") };
  await user.click(screen.getByRole("button", { name: "Save" }));
  const card = await screen.findByRole("region", { name: "Repository" });
  expect(within(card).getByText("lab/sensor.git")).toBeTruthy();
  expect(JSON.parse(engine.requests.at(-1)?.body ?? "")).toEqual({
    repoUrl: "git@code.example:lab/sensor.git",
    defaultRef: null,
  });
});

it("never shows one channel's repository in another, however late its answer is", async () => {
  let release = () => {};
  // Holds back the answer for channel one until release(), by which time the chip already shows
  // channel two.
  const late = new Promise<void>((resolve) => (release = resolve));
  const fetchNow = globalThis.fetch;
  vi.stubGlobal("fetch", async (...args: Parameters<typeof fetch>) => {
    const answer = await fetchNow(...args);
    if (String(args[0]).includes("/one/")) await late;
    return answer;
  });
  // The chip shows only what follows the host, so the two addresses read as "first" and "second".
  engine.answer(({ path }) => repoOf(`https://code.example/${path.includes("/one/") ? "first" : "second"}`));
  const { rerender } = render(<ChannelRepoChip channelId="ch_4" slug="one" always={false} />);
  // The same chip gets another slug without being mounted anew, so nothing but the slug keeps the
  // answers apart.
  rerender(<ChannelRepoChip channelId="ch_5" slug="two" always={false} />);
  expect(await screen.findByText("second")).toBeTruthy();
  await act(async () => release());
  await waitFor(() => expect(screen.queryByText("first")).toBeNull());
  expect(screen.getByText("second")).toBeTruthy();
  vi.unstubAllGlobals();
});
