/*
 * Tests the notifications pane against a fake host, which holds channels and their flags, and a
 * fake engine, which answers for run steering. The two are independent: a test sets up the side it
 * is about, while the engine answers 404 unless told otherwise. Most checks go through the
 * switches by their accessible names, as a user would find them.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { toggleDay } from "./dnd-schedule";

/**
 * The order matters: the engine's address must be in the global before the pane's modules load. A
 * static import would be evaluated before this line, hence the dynamic one below.
 */
const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { NotificationsPane } = await import("./notifications-pane");
afterAll(engine.stop);
beforeEach(() => engine.answer([{ status: 404 }]));

const CHANNELS = [{ slug: "lab", name: "Lab", id: "c1" }];

const switchOf = (name: string) => screen.findByRole("switch", { name });
const isOn = async (name: string) => (await switchOf(name)).ariaChecked === "true";

// The second row leaves no day at all, and the last starts from there: splitting "" gives one
// empty entry that matches no day, so toggling "sun" adds it. The third shows that the result is
// in week order, not in the order of the clicks.
it.each([
  ["mon,tue", "tue", "mon"],
  ["mon", "mon", ""],
  ["sun", "mon", "mon,sun"],
  ["", "sun", "sun"],
] as const)("of the days %j, %s toggled leaves %j", (days, day, left) => expect(toggleDay(days, day)).toBe(left));

it("without a host it shows the defaults and keeps its choices to itself", async () => {
  // With no host there is nowhere to store a choice, yet that must not count as a failure: the
  // switch stays as clicked and no alert appears.
  Reflect.deleteProperty(window, "qor");
  const user = userEvent.setup();
  render(<NotificationsPane />);
  expect(screen.getByText("No channels yet.")).toBeTruthy();
  expect(await isOn("Do Not Disturb")).toBe(false);
  await user.click(await switchOf("Notifications"));
  expect(await isOn("Notifications")).toBe(false);
  expect(screen.queryByRole("alert")).toBeNull();
});

it.each([
  ["rejects", async () => Promise.reject(new Error("The store is read-only"))],
  ["answers so", async () => ({ ok: false })],
])("a choice that the host cannot store is taken back, and said: it %s", async (_, refuse) => {
  // `getNotifPrefs` is a spy because its calls are counted below: one for the first reading and
  // one more after the refused choice.
  const host = { getChannels: async () => CHANNELS, getNotifPrefs: vi.fn(async () => []) };
  installFakeHost({ ...host, setChannelMentionOnly: async () => ({ ok: true }) });
  // Has to come after `installFakeHost`, since it adds to the host that is then in place.
  Object.assign(window.qor ?? {}, { setChannelMuted: refuse });
  const user = userEvent.setup();
  render(<NotificationsPane />);
  await user.click(await switchOf("Mute Lab"));
  expect((await screen.findByRole("alert")).textContent).toBe("Could not save. Try again.");
  expect(await isOn("Mute Lab")).toBe(false);
  expect(host.getNotifPrefs).toHaveBeenCalledTimes(2);
  // A choice that succeeds afterwards also clears the earlier message.
  await user.click(await switchOf("Mentions only in Lab"));
  expect(screen.queryByRole("alert")).toBeNull();
  expect(await isOn("Mentions only in Lab")).toBe(true);
});

it("all off, the other choices stay in sight and out of reach", async () => {
  // The row is muted, so the switch must still show as on although it cannot be clicked.
  const row = { channel_slug: "lab", channel_name: null, muted: 1, mention_only: 0, updated_at: 0 };
  const setChannelMuted = vi.fn(async () => ({ ok: true as const }));
  installFakeHost({
    getChannels: async () => CHANNELS,
    getNotifPrefs: async () => [row],
    getNotificationsEnabled: async () => false,
    setChannelMuted,
  });
  render(<NotificationsPane />);
  await screen.findByText("All notifications are turned off.");
  await userEvent.click(await switchOf("Mute Lab"));
  expect(await isOn("Mute Lab")).toBe(true);
  expect(setChannelMuted).not.toHaveBeenCalled();
});

const STEERING = { enabled: false, available: true, channels: { slack: true, telegram: true } };

// The "broken" answer has a number for `enabled` and no `channels`; it must hide the toggle just
// as a 503 does.
it.each<[string, EngineAnswer, boolean]>([
  ["available", { json: STEERING }, true],
  ["switched off for all", { json: { ...STEERING, available: false } }, false],
  ["not there", { status: 503 }, false],
  ["broken", { json: { available: true, enabled: 1 } }, false],
])("run steering that is %s", async (_, answer, shows) => {
  engine.answer([answer]);
  render(<NotificationsPane />);
  // Waiting for the request first keeps the absence check from passing before the pane has even
  // asked.
  await waitFor(() => expect(engine.requests).toHaveLength(1));
  if (shows) expect(await screen.findByText(/Connected: Slack, Telegram/)).toBeTruthy();
  else await expect(screen.findByTestId("run-steering-toggle", {}, { timeout: 200 })).rejects.toThrow();
});

it("run steering goes back when it could not be saved, and away when it is gone", async () => {
  // The answer function reads this variable at each request, so the assignment further down
  // changes what the next write gets.
  let saving: EngineAnswer = { status: 500 };
  engine.answer(({ method }) => (method === "GET" ? { json: STEERING } : saving));
  const user = userEvent.setup();
  render(<NotificationsPane />);
  await user.click(await switchOf("Toggle run steering"));
  expect((await screen.findByRole("alert")).textContent).toBe("Could not save. Could not reach the server (500).");
  expect(await isOn("Toggle run steering")).toBe(false);
  saving = { status: 404 };
  await user.click(await switchOf("Toggle run steering"));
  await waitFor(() => expect(screen.queryByTestId("run-steering-toggle")).toBeNull());
  // Asking for true a second time shows that the first failure had really put the switch back to
  // off.
  expect(engine.requests.at(-1)?.body).toBe('{"enabled":true}');
});
