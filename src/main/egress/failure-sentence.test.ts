import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, it } from "vitest";
import { failureSentence } from "./failure-sentence";

/** Takes a request and never answers, or ends in the middle of its answer. */
const server = createServer((request, reply) => {
  if (request.url !== "/broken") return;
  reply.writeHead(200, { "Content-Length": 100 }).write("{");
  setTimeout(() => reply.destroy(), 20);
});
let url = "";
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

it.each<[string, () => Promise<unknown>, string]>([
  ["nobody listens", () => fetch("http://127.0.0.1:1"), "Could not reach the server"],
  ["there is no such host", () => fetch("http://nowhere.invalid"), "Could not reach the server"],
  ["the answer breaks off", async () => (await fetch(`${url}/broken`)).text(), "Could not reach the server"],
  ["no answer comes", () => fetch(url, { signal: AbortSignal.timeout(50) }), "did not answer in time"],
  ["the disk is full", () => Promise.reject(Object.assign(new Error("x"), { code: "ENOSPC" })), "The disk is full"],
  ["it has its own words", () => Promise.reject(new Error("Its own words")), "Its own words"],
])("says what to do when %s", async (_, act, words) => {
  const failure = await act().then(
    () => null,
    (error: unknown) => error,
  );
  expect(failureSentence(failure)).toContain(words);
});
