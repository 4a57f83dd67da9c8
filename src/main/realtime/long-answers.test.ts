/*
 * Opens answers against a test event server and checks how reading, leaving, silence and refusal
 * end them. Each test gets a fresh window, server, clock and set of answers, so the ids can repeat
 * from test to test. Teardown leaves the answers before it stops the server, so that reads still
 * open are aborted first.
 */
import { afterEach, beforeEach, expect, it } from "vitest";
import { TestDesktop, type TestWindow } from "../../shell/test-desktop";
import { registerSecret } from "../egress/egress-guard";
import { TestClock } from "../test-clock";
import { startEventServer } from "../test-event-server";
import { createLongAnswers, SILENT_MS } from "./long-answers";

let server: Awaited<ReturnType<typeof startEventServer>>;
let desk: TestDesktop;
let window: TestWindow;
let clock: TestClock;
let answers: ReturnType<typeof createLongAnswers>;

beforeEach(async () => {
  desk = new TestDesktop();
  window = desk.open();
  server = await startEventServer();
  clock = new TestClock();
  answers = createLongAnswers(clock);
});
afterEach(async () => {
  answers.leaveAllAnswers();
  await server.stop();
  desk.close();
});

const ask = (id: string, body = "{}") => {
  const headers = { authorization: "Bearer jwt" };
  return answers.openAnswer(window.page, id, { url: `${server.url}/api/chat/a`, method: "POST", headers, body });
};

it("hands an answer on as it comes, to its end", async () => {
  expect(await ask("a")).toMatchObject({ status: 200 });
  expect(server.latest()).toMatchObject({ path: "/api/chat/a", authorization: "Bearer jwt" });
  expect(await answers.readAnswer("a")).toBe(": here\n\n");
  // Asked for before the server writes, so this read has to wait for its piece.
  const next = answers.readAnswer("a");
  server.latest().write("Grüße");
  expect(await next).toBe("Grüße");
  server.latest().end();
  expect(await answers.readAnswer("a")).toBeNull();
  // The null above already dropped the id, so a further read raises and does not give null twice.
  await expect(answers.readAnswer("a")).rejects.toThrow();
});

it.each<[string, () => void]>([
  ["is left", () => answers.leaveAnswer("a")],
  ["belongs to a page that begins anew", () => window.emit("left")],
  ["belongs to a user who signs out", () => answers.leaveAllAnswers()],
  ["is on a broken line", () => server.latest().cut()],
  ["says nothing for long", () => void clock.pass(SILENT_MS)],
])("an answer that %s ends on both sides, and no other does", async (_what, end) => {
  await ask("a");
  await answers.readAnswer("a");
  // Left pending because every ending must reject a read that already waits. In the silent case
  // this read also starts the timer, so the clock may pass only after it.
  const waiting = answers.readAnswer("a");
  end();
  await expect(waiting).rejects.toThrow();
  await expect.poll(() => server.latest().isClosed).toBe(true);
  await ask("b");
  expect(await answers.readAnswer("b")).toBe(": here\n\n");
});

it("an engine that cannot be reached is told, and what holds a secret of the host is not sent", async () => {
  registerSecret("long-answers.test", "secret-of-this-test");
  expect(await ask("a", "my secret-of-this-test")).toBeNull();
  // The guard raises before anything reaches the server, and openAnswer turns that one error into
  // null; others are passed on, as below.
  expect(server.reads).toEqual([]);
  await server.stop();
  await expect(ask("a")).rejects.toThrow();
});
