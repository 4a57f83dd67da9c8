/*
 * Runs DevTools against a small Node process that plays the browser over file descriptors 3 and 4.
 * One test checks that answers reach the right question when messages arrive in odd pieces, the
 * other that open questions are rejected once their session or the whole process ends. Both get
 * their process from `start`, and the hook after each test ends whatever is still running.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { afterEach, expect, test } from "vitest";
import { DevTools } from "./devtools";

/** Answers as a browser does, but cuts its messages anywhere and packs several into one part. */
const BROWSER = `
  const { createReadStream, createWriteStream } = require("node:fs");
  const out = createWriteStream(null, { fd: 4 });
  const pause = () => new Promise((resolve) => setTimeout(resolve, 20));
  let said = Promise.resolve();
  const say = (...messages) => {
    const bytes = Buffer.from(messages.map((message) => JSON.stringify(message) + "\\0").join(""));
    const middle = bytes.indexOf("é") + 1 || 3;
    for (const part of [bytes.subarray(0, middle), bytes.subarray(middle)])
      said = said.then(() => out.write(part)).then(pause);
  };
  let begun = "";
  createReadStream(null, { fd: 3 }).on("data", (part) => {
    const messages = (begun + part).split("\\0");
    begun = messages.pop();
    for (const { id, method, sessionId } of messages.map((text) => JSON.parse(text))) {
      if (method === "Browser.getVersion") say({ id, result: { product: "Café/1" } });
      if (method === "Page.navigate") say({ id, sessionId, error: { message: "Cannot navigate" } });
      if (method === "Target.setAutoAttach")
        say({ method: "Target.attachedToTarget", params: { sessionId: "page" } }, { id, result: {} });
      if (method === "Page.close") say({ method: "Target.detachedFromTarget", params: { sessionId: "page" } });
      if (method === "Browser.close") process.exit();
    }
  });`;

let child: ChildProcess;
const start = () => {
  // The child reads at index 3 and writes at index 4, the two places where DevTools looks for its
  // pipes. Its stderr is inherited, so an error in the script shows up in the test output.
  child = spawn(process.execPath, ["-e", BROWSER], { stdio: ["ignore", "ignore", "inherit", "pipe", "pipe"] });
  return new DevTools(child);
};
afterEach(async () => {
  // The second test makes the child exit by itself; waiting for another "exit" then would hang.
  if (child.exitCode === null && child.kill()) await once(child, "exit");
});

test("each question gets its own answer, however the messages are cut", async () => {
  const { browser } = start();
  // Not awaited yet, so that two questions are open at the same time.
  const attach = browser.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true });
  // The child cuts this answer between the two bytes of "é", so the name comes out right only if
  // the bytes are joined before they are decoded.
  await expect(browser.send("Browser.getVersion")).resolves.toMatchObject({ product: "Café/1" });
  await attach;
  const page = browser.attached("page");
  await expect(page?.send("Page.navigate", { url: "about:blank" })).rejects.toThrow("Page.navigate: Cannot navigate");
});

test("what is still asked of a page fails with its end, and all with the browser's", async () => {
  const { browser, ended } = start();
  await browser.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true });
  const page = browser.attached("page");
  // The child answers neither question: it ignores the first and replies to the second with a
  // detach event alone. Both can settle only because the session ends.
  const asked = [page?.send("Page.reload"), page?.send("Page.close")];
  for (const { status } of await Promise.allSettled(asked)) expect(status).toBe("rejected");
  expect(browser.attached("page")).toBeUndefined();

  // The child exits without an answer, so this rejection comes from the closing of the pipe.
  await expect(browser.send("Browser.close")).rejects.toThrow("ended");
  await ended;
  await expect(browser.send("Browser.getVersion")).rejects.toThrow("ended");
});
