/*
 * Checks that sending a letter again after a failure makes no double. A fake host keeps the
 * delivered letters in `sent`, which sendMail both fills and reads back, while `fault` picks what
 * goes wrong.
 */
import { afterEach, expect, it } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";

const hour = 3_600_000;
const from = "jonas@team.example";
const letter = { to: " Ines@team.example ", subject: "", text: "Forty probes, please.\n" };

/** A mailbox as it is behind the host, which lowers addresses and may lose a letter or its answer. */
let sent: object[] = [];
let fault: "letter is lost" | "answer is late" | null = null;
installFakeHost({
  async mailboxRest({ path, body }) {
    if (path === "/messages") return { ok: true, status: 200, data: { messages: sent } };
    const { to, ...words } = Object(body);
    if (fault !== "letter is lost") deliver({ ...words, to: to.toLowerCase() });
    return fault ? { ok: false, code: "timeout", error: "Late." } : { ok: true, status: 200, data: {} };
  },
});
const deliver = (mail: object, ago = 0) => sent.push({ id: `m${sent.length}`, ...mail, receivedAt: Date.now() - ago });
/**
 * Loaded only once the host stands; a static import would run before it.
 */
const { sendMail } = await import("./mail-rest");
const { clearUserAuth } = await import("@core");
afterEach(() => {
  clearUserAuth();
  sent = [];
});

it.each([
  ["answer is late", letter, 0],
  ["letter is lost", letter, 1],
  ["answer is late", { ...letter, text: "Fifty." }, 1],
] as const)("sends a letter again whose %s only when it has not arrived", async (what, second, more) => {
  // The same words from an hour ago must not count as arrival: with "letter is lost" they would
  // otherwise match, and the repeat would add 0 letters instead of 1.
  deliver({ ...letter, from, to: "ines@team.example" }, hour);
  fault = what;
  await expect(sendMail(from, letter)).rejects.toThrow("Late.");
  const before = sent.length;
  fault = null;
  await sendMail(from, second);
  expect(sent.length - before).toBe(more);
  // Whoever says the same once more means it.
  await sendMail(from, second);
  expect(sent.length - before).toBe(more + 1);
});
