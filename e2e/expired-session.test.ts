/*
 * Moves the engine's clock while the client's own stays put, and checks that the client gets a new
 * token without showing the sign-in card. Both tests share one stage and one sign-in, so the
 * second continues with the session and the clock that the first leaves behind.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { askHost, seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";

const ada = { name: "Ada", email: "ada@test.example", password: "correct horse" };
const hour = 60 * 60 * 1000;

// The engine runs in this process and reads the time from this clock; the client's own goes on as ever.
vi.useFakeTimers({ toFake: ["Date"], shouldAdvanceTime: true });
afterAll(() => void vi.useRealTimers());
const stage = new Stage({ isEmpty: true, extra: { people: [ada], channels: [{ name: "lab", members: [ada.email] }] } });

const token = async () => (await askHost(stage.page, "getAuth"))?.token;
const whenConnected = () =>
  eventually(async () => expect(await askHost(stage.page, "getConnectionStates")).toEqual({ lab: "connected" }));
const whenRenewed = (old: string | undefined) => eventually(async () => expect(await token()).not.toBe(old));
const comeBack = () => stage.page.evaluate(() => window.dispatchEvent(new Event("focus")));

/** Notes it when the sign-in card shows, however briefly. */
const watchForCard = () =>
  stage.page.evaluate(() => {
    // The mark lives in the page's global object, so a page that is loaded anew has to be watched
    // again.
    const look = () => {
      if (document.querySelector("input[type=password]")) Reflect.set(globalThis, "wasAsked", true);
    };
    new MutationObserver(look).observe(document.body, { childList: true, subtree: true });
    // The observer reports changes only; this call catches a card that stands there already.
    look();
  });
const wasAsked = () => stage.page.evaluate(() => Reflect.get(globalThis, "wasAsked") === true);

beforeAll(async () => {
  await signIn(stage.page, ada.email, ada.password);
  await seesText(stage.page, ada.name);
});

test("a token that has run out under an open window is renewed without a word", async () => {
  await whenConnected();
  await watchForCard();
  const first = await token();
  vi.setSystemTime(Date.now() + 30 * hour);
  await comeBack();
  await whenRenewed(first);

  const second = await token();
  // Date is the faked one, so the jumps add up: the engine is now some 60 hours past the start.
  // This time the test sends no focus event, just a broken and restored connection.
  vi.setSystemTime(Date.now() + 30 * hour);
  await stage.wire.cut();
  await stage.wire.mend();
  await whenRenewed(second);
  await whenConnected();
  expect(await wasAsked()).toBe(false);
});

test("after a night the program opens signed in, also when the engine can only be reached later", async () => {
  // The token is renewed with the clock 100 hours back, and the client stops before the clock
  // returns. What it has stored is then 100 hours old.
  const now = Date.now();
  vi.setSystemTime(now - 100 * hour);
  await askHost(stage.page, "refreshToken");
  const old = await token();
  await stage.client.stop();
  vi.setSystemTime(now);

  // Cut before the start, so that the first attempt to renew fails.
  await stage.wire.cut();
  await stage.startAgain();
  await seesText(stage.page, ada.name);
  await watchForCard();
  await eventually(() => expect(stage.client.log()).toContain("Token refresh transient-failed"));
  // A failure to reach the engine must leave the old token in place; there would be nothing to
  // renew with otherwise.
  expect(await token()).toBe(old);

  await stage.wire.mend();
  await comeBack();
  await whenConnected();
  expect(await wasAsked()).toBe(false);
});
