/*
 * Runs the join prompt through each answer that the server can give: joined, already a member,
 * requested, refused and a dropped connection. Each case clicks the button, then checks the words
 * shown, the one request made and whether the joined event went out.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Loaded after the engine's address is set, which a static import would not wait for.
 */
const { CHANNEL_JOINED_EVENT, JoinChannelPrompt } = await import(".");
afterAll(engine.stop);

it.each([
  ["joined", { json: { status: "joined" } }, true, "Join channel"],
  ["a member already", { status: 409, json: "" }, true, "Join channel"],
  ["asked to be let in", { json: { status: "requested" } }, false, "Request sent — a channel admin will review it."],
  ["refused", { status: 500 }, false, "Could not join the channel."],
  ["without an answer", "drop" as const, false, "Could not join the channel."],
])("somebody %s", async (_, answer, isMember, shown) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // The refresh fails in every case, to show that the event goes out regardless. The warning it
  // causes is silenced above.
  installFakeHost({ refreshChannels: () => Promise.reject(new Error("offline")) });
  const onJoined = vi.fn();
  window.addEventListener(CHANNEL_JOINED_EVENT, onJoined, { once: true });
  engine.answer(() => answer);
  render(<JoinChannelPrompt channel={{ slug: "frost alerts", name: "frost-alerts" }} />);
  // A double click must still send a single request, as the list of requests below proves.
  await userEvent.setup({ delay: null }).dblClick(screen.getByRole("button", { name: "Join channel" }));
  expect(await screen.findByText(shown)).toBeTruthy();
  // The space in the slug has to arrive encoded as %20.
  expect(engine.requests.map(({ method, path }) => `${method} ${path}`)).toEqual([
    "POST /api/channels/frost%20alerts/join",
  ]);
  expect(onJoined.mock.calls.map(([event]) => event.detail)).toEqual(isMember ? [{ slug: "frost alerts" }] : []);
  // "once" removes the listener only if the event came, so the other cases need this.
  window.removeEventListener(CHANNEL_JOINED_EVENT, onJoined);
});
