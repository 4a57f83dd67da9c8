/*
 * Runs askEngine against a local server that writes one letter at a time and waits until the
 * reader has noted it in the shared text. One path then ends its answer and must give the whole
 * word; the other stays open and must be rejected.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, it, onTestFinished } from "vitest";
import { TestClock } from "../../test-clock";
import { askEngine } from "./ask-engine";

it("has the whole of an answer that comes slowly, and not one that stops", async () => {
  let text = "";
  const server = createServer(async (request, response) => {
    for (const letter of "frost") {
      response.write(letter);
      // The wait relies on the letters of the word being different: a doubled one would pass at
      // once.
      while (!text.endsWith(letter)) await new Promise((resolve) => setTimeout(resolve, 10));
    }
    if (request.url === "/slow") response.end();
  });
  await new Promise<void>((resolve) => void server.listen(0, "127.0.0.1", resolve));
  // An answer that is never ended keeps its connection open, so close alone would not finish.
  onTestFinished(() => void server.close().closeAllConnections());
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // Each letter costs 10 s on this clock, less than the 15 s of silence allowed, but five make 50
  // s: a limit on the whole answer would fail here.
  const clock = new TestClock();
  const read = async ({ body }: Response) => {
    text = "";
    for await (const piece of body?.pipeThrough(new TextDecoderStream()) ?? []) {
      // The next letter comes when this one stands here.
      await clock.pass(10_000);
      text += piece;
    }
    return text;
  };
  expect(await askEngine({ base, token: "jwt" }, clock, "/slow", read)).toBe("frost");
  const stopped = askEngine({ base, token: "jwt" }, clock, "/stops", read);
  // The expectation is attached before the clock moves on, so the rejection already has a handler
  // when it comes.
  const refused = expect(stopped).rejects.toThrow();
  while (text !== "frost") await new Promise((resolve) => setTimeout(resolve, 10));
  await clock.pass(15_000);
  await refused;
});
