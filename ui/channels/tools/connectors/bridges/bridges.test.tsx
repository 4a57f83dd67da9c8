/*
 * Tests the Telegram and Slack bridges at two levels: the readers and checks as plain functions,
 * then the sections for administrators and members against a fake engine. The screen tests set
 * answers by method and path, act as a user would, and compare both what is shown and what was
 * sent. Many of them change an answer between two clicks, to see what the screen keeps after a
 * failure and what it takes over after a success.
 */
import type { UserData } from "@shared/bridge";
import { render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// Must come before the imports below, which is why they are dynamic: a static one would load its
// module while the global is still missing.
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { clearUserAuth, setUserData } = await import("@core");
const telegram = await import("./telegram");
const { parseSlackChannelId, parseSlackBots } = await import("./slack");
const { SlackBridgesAdmin } = await import("./slack-bridges-admin");
const { TelegramBridgesAdmin } = await import("./telegram-bridges-admin");
const { MemberTelegramSection } = await import("./member-telegram-section");

const TELEGRAM = "/api/admin/telegram-bots";
const SLACK = "/api/admin/slack-bots";
/**
 * Just long enough: five digits, a colon and 4 × 5 = 20 characters. The cases below take one away
 * at either end, and both shorter texts are refused.
 */
const TOKEN = `12345:${"aB_-".repeat(5)}`;

/**
 * "drop" stands for a request that gets no answer at all, unlike a status that tells of a failure.
 */
let answers: Record<string, EngineAnswer | "drop"> = {};
beforeEach(() => {
  clearUserAuth();
  setUserData({ id: "u", name: "Ada", email: "a@b.example", role: "admin" } satisfies UserData);
  answers = {
    [`GET ${TELEGRAM}`]: { json: { bots: [{ id: "b1", bot_username: "frost_bot", agent_name: "dispatch" }] } },
    [`GET ${TELEGRAM}/b1/webhook`]: { json: { webhook: { registered: true } } },
    [`GET ${TELEGRAM}/b1/channels`]: { json: { channels: [] } },
    "GET /api/admin/agents": {
      json: {
        agents: [
          { id: "a1", name: "Almanac" },
          { id: "a2", status: "paused" },
        ],
      },
    },
  };
  // A request without an entry fails with 500, so one that a test did not foresee does not pass
  // for a success.
  engine.answer(({ method, path }) => answers[`${method} ${path}`] ?? { status: 500, json: {} });
});
/**
 * Requests without a body are left out, so connecting the webhook adds nothing unless it sends
 * one.
 */
const bodies = () => engine.requests.flatMap(({ method, body }) => (method === "POST" && body ? JSON.parse(body) : []));

it.each([
  [TOKEN, true],
  [` ${TOKEN}\n`, true],
  [TOKEN.slice(1), false],
  [TOKEN.slice(0, -1), false],
  [`${TOKEN}!`, false],
])("takes %j for a bot's token: %s", (text, isOne) => expect(telegram.isTelegramBotToken(text)).toBe(isOne));

// The id is found within a link or alone between spaces. Small letters, a "D" at the start, or
// only five characters after the "C" give null.
it.each([
  ["https://a.example/archives/C0123ABCD/p17", "C0123ABCD"],
  [" G0123AB ", "G0123AB"],
  ["c0123abcd", null],
  ["C01234", null],
  ["D0123ABCD", null],
])("reads the Slack channel in %j", (text, id) => expect(parseSlackChannelId(text)).toBe(id));

// Only a real `true` counts as registered, and only a real number as a count of waiting updates:
// the strings "true" and "2" are passed over. A foreign address and a reported error each have
// their own warning.
it.each([
  [null, "unknown", "Webhook status unknown."],
  [{ registered: "true" }, "warn", "Not connected: Telegram is not delivering to this workspace yet."],
  [{ url: "https://x.example" }, "warn", "Telegram delivers somewhere else. Connect to point it here."],
  [{ registered: true, last_error_message: "408" }, "warn", "Connected, but Telegram reported: 408"],
  [{ registered: true, pending_update_count: 2 }, "ok", "Connected · 2 update(s) waiting"],
  [{ registered: true, pending_update_count: "2" }, "ok", "Connected: Telegram delivers to this workspace."],
])("says of the webhook %j: %s, %s", (webhook, tone, text) => {
  expect(telegram.telegramWebhookNotice(telegram.parseTelegramWebhookStatus({ webhook }))).toEqual({ tone, text });
});

it("reads of bridges only what it can show", () => {
  // Each field is off in its own way: spaces around the id, a name that is nothing but "@", an
  // unknown direction, and a number for a boolean.
  const row = { id: " r1 ", bot_id: "b1", bot_username: "@", sync_mode: "sideways", linked: 1 };
  const many = Array.from({ length: 60 }, () => row);
  const read = telegram.parseChannelTelegramBridges({ bridges: [null, { id: "r0" }, ...many] });
  // The two unusable rows come first. Had the limit of 50 been applied before they were dropped,
  // 48 would be left.
  expect(read).toHaveLength(50);
  expect(read[0]).toMatchObject({ id: "r1", botUsername: "(unnamed bot)", syncLabel: "Unknown", linked: true });
  // The revoked bot is left out, as the match also compares the lengths of the lists, and a
  // workspace without a name goes by its id.
  expect(
    parseSlackBots({
      bots: [
        { id: "s1", workspace_id: "T0" },
        { id: "s2", status: "revoked" },
      ],
    }),
  ).toMatchObject([{ id: "s1", workspace: "T0" }]);
  // Fixed bytes in place of random ones make the result predictable. Even the greatest byte, 255,
  // must give a character of the alphabet, 48 times over.
  expect(telegram.generateWebhookSecret((bytes) => bytes.fill(255))).toBe("-".repeat(48));
});

it("installs a bot with the engine alone, and forgets its token also when that fails", async () => {
  // A revoked bot counts as none, so the form for installing appears although the list is not
  // empty.
  answers[`GET ${TELEGRAM}`] = { json: { bots: [{ id: "b0", status: "revoked" }] } };
  answers[`POST ${TELEGRAM}`] = { status: 400, json: { error: "No such bot." } };
  const user = userEvent.setup();
  render(<TelegramBridgesAdmin channelId="ch1" />);
  const button = await screen.findByRole("button", { name: "Install and connect" });
  await user.type(screen.getByLabelText("Bot username"), " @frost_bot ");
  await user.type(screen.getByLabelText("Bot token"), "12345");
  expect(screen.getByText("That does not look like a Telegram bot token.")).toBeTruthy();
  expect(button).toHaveProperty("disabled", true);
  await user.clear(screen.getByLabelText("Bot token"));
  await user.type(screen.getByLabelText("Bot token"), TOKEN);
  await user.click(button);
  expect(await screen.findByText("No such bot.")).toBeTruthy();
  // The token is gone after the refusal, but the username stays: the second try below types only
  // the token.
  expect(screen.getByLabelText("Bot token")).toHaveProperty("value", "");
  // The secret is random, so it is checked by its form and the rest of the body exactly. The
  // username has lost its spaces and its "@".
  const [{ webhookSecret, ...body }] = bodies();
  expect(webhookSecret).toMatch(/^[\w-]{48}$/);
  expect(body).toEqual({ botUsername: "frost_bot", botToken: TOKEN, defaultAgentId: "a1" });

  answers[`POST ${TELEGRAM}`] = { json: { bot: { id: "b1" } } };
  answers[`POST ${TELEGRAM}/b1/webhook`] = {};
  // Set before the form is sent, so that the reload after installing finds the new bot.
  answers[`GET ${TELEGRAM}`] = { json: { bots: [{ id: "b1", bot_username: "frost_bot" }] } };
  await user.type(screen.getByLabelText("Bot token"), `${TOKEN}{Enter}`);
  expect(await screen.findByText("@frost_bot")).toBeTruthy();
  expect(engine.requests.map(({ method, path }) => `${method} ${path}`)).toContain(`POST ${TELEGRAM}/b1/webhook`);
});

it("maps a chat of this channel, keeps what was refused while one looks elsewhere, and claims no link code that never came", async () => {
  const chat = { id: "m1", telegram_chat_id: -100, qor_channel_id: "ch1", sync_mode: "telegram_to_qor" };
  // Belongs to another channel, so the list below must have a single line.
  const elsewhere = { id: "m2", telegram_chat_id: "9", qor_channel_id: "ch2" };
  answers[`GET ${TELEGRAM}/b1/channels`] = { json: { channels: [chat, elsewhere] } };
  answers[`POST ${TELEGRAM}/b1/channels`] = { status: 409, json: { error: "This is mapped already." } };
  answers["POST /api/connectors/telegram/b1/link-code"] = { json: {} };
  const user = userEvent.setup({ delay: null });
  const { unmount } = render(<TelegramBridgesAdmin channelId="ch1" />);
  const lines = await screen.findAllByRole("listitem");
  expect(lines.map(({ textContent }) => textContent)).toEqual(["-100 · Telegram → this channelSend test"]);
  const field = screen.getByLabelText("Chat id");
  // Two digits are too few for a chat id; the third, typed next, allows the form to be sent.
  await user.type(field, "12");
  expect(screen.getByRole("button", { name: "Map chat" })).toHaveProperty("disabled", true);
  // The second Enter comes without a pause while the first request is under way; a single body
  // below shows that it sent nothing.
  await user.type(field, "3{Enter}{Enter}");
  expect(await screen.findByText("This is mapped already.")).toBeTruthy();
  expect(bodies()).toEqual([{ telegramChatId: "123", qorChannelId: "ch1", syncMode: "bidirectional" }]);
  expect(field).toHaveProperty("value", "123");
  // Actions hold each other up, so the next click has to wait until the refused one is over.
  await waitFor(() => expect(screen.getByRole("button", { name: "Map chat" })).toHaveProperty("disabled", false));
  await user.click(screen.getByRole("button", { name: "Link my Telegram account" }));
  expect(await screen.findByText("The engine did not return a link code.")).toBeTruthy();

  // Chosen right before unmounting: the new screen must have this direction along with the chat id
  // that was refused.
  await user.selectOptions(screen.getByLabelText("Direction"), "Telegram → this channel");
  unmount();
  render(<TelegramBridgesAdmin channelId="ch1" />);
  expect(await screen.findByLabelText("Chat id")).toHaveProperty("value", "123");
  expect(screen.getByLabelText("Direction")).toHaveProperty("value", "telegram_to_qor");
});

it("takes a refusal under a good status for one", async () => {
  // The status is good, but `ok: false` in the body makes it a failure, which must not look like
  // an empty list of bots.
  answers[`GET ${SLACK}`] = { json: { ok: false, error: "token_revoked" } };
  render(<SlackBridgesAdmin channelId="ch1" />);
  expect((await screen.findByRole("alert")).textContent).toContain("token_revoked");
  answers[`GET ${SLACK}`] = { json: { bots: [] } };
  await userEvent.click(screen.getByRole("button", { name: "Retry" }));
  expect(await screen.findByText(/^No Slack workspace bot is installed yet/)).toBeTruthy();
});

it("lets members link their accounts, and shows nothing where there is no bridge", async () => {
  const row = { id: "r1", bot_id: "b1", bot_username: "frost_bot", sync_mode: "bidirectional", linked: false };
  const path = "GET /api/channels/lab/telegram-bridges";
  // For members a 404 means that there is nothing to show, so neither an error nor a heading may
  // appear.
  answers[path] = { status: 404 };
  const { container, unmount } = render(<MemberTelegramSection channelSlug="lab" />);
  await waitFor(() => expect(engine.requests).toHaveLength(1));
  expect(container.textContent).toBe("");
  unmount();

  answers[path] = { json: { bridges: [row] } };
  answers["POST /api/connectors/telegram/b1/link-code"] = "drop";
  const user = userEvent.setup();
  render(<MemberTelegramSection channelSlug="lab" />);
  const bridge = within(await screen.findByTestId("telegram-member-bridge"));
  await user.click(bridge.getByTestId("telegram-member-link"));
  expect((await bridge.findByRole("alert")).textContent).toBe("Network error.");
  answers["POST /api/connectors/telegram/b1/link-code"] = { json: { code: "7QK4" } };
  await user.click(bridge.getByTestId("telegram-member-link"));
  expect(await bridge.findByText("Send /link 7QK4 to the bot.")).toBeTruthy();
  // The reload fails after the code was given. The code has to stay readable, since the member may
  // still need to send it.
  answers[path] = { status: 503 };
  await user.click(bridge.getByRole("button", { name: "I have sent it" }));
  // One GET was the 404, one loaded the bridge, and the third is this reload. Without waiting for
  // it, the code would still be there for want of any answer.
  await waitFor(() => expect(engine.requests.filter((request) => request.method === "GET")).toHaveLength(3));
  expect(bridge.getByText("Send /link 7QK4 to the bot.")).toBeTruthy();
  answers[path] = { json: { bridges: [{ ...row, linked: true }] } };
  await user.click(bridge.getByRole("button", { name: "I have sent it" }));
  expect(await bridge.findByTestId("telegram-linked")).toBeTruthy();
});
