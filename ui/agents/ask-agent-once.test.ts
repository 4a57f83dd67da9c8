/*
 * Runs askAgentOnce against a real local HTTP server whose behaviour is picked by a word in the
 * agent's slug, since the slug becomes part of the request path. "almanac" matches none, so it
 * gets status 200 and a finished answer.
 */
import { createServer } from "node:http";
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { afterAll, expect, test } from "vitest";

/** Begins every answer, and ends only some. */
const server = createServer((request, response) => {
  response.writeHead(request.url?.includes("broken") ? 502 : 200, { "access-control-allow-origin": "*" });
  response.write(request.url?.includes("silent") ? " \n" : "It is ");
  if (!request.url?.includes("endless")) response.end(request.url?.includes("silent") ? "" : "warm.\n");
});
await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
const address = server.address();
// Set before the dynamic import, so the address is there however early the module reads it.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, `http://127.0.0.1:${Object(address).port}`);
const { askAgentOnce } = await import("./ask-agent-once");
afterAll(() => {
  // The "endless" response never ends, and close alone would wait for its connection.
  server.closeAllConnections();
  server.close();
});

test("gives an agent's whole answer", async () => expect(await askAgentOnce("almanac", "Well?")).toBe("It is warm."));

test.each([
  ["broken", "Agent error (502)"],
  ["silent", "Empty response from agent"],
  ["endless", "timed out"],
])("an agent that is %s fails: %s", (slug, reason) => expect(askAgentOnce(slug, "Well?", 400)).rejects.toThrow(reason));
