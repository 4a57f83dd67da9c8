/*
 * Sends four pictures at once through a fake session and checks that they are delivered singly and
 * in order, even after one delivery fails.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, it } from "vitest";
import type { DevToolsSession } from "../browser/devtools";
import { passOnPicture } from "./pass-on-picture";

it("many pictures that come together go to the page one by one, also behind one that has no place any more", async () => {
  let [onTheWay, most] = [0, 0];
  const shown: string[] = [];
  const answers: { [method: string]: (asked: { requestId: string }) => unknown } = {
    "Fetch.takeResponseBodyAsStream": () => ({ stream: "1" }),
    "IO.read": () => ({ data: "GIF", eof: true }),
    async "Fetch.fulfillRequest"({ requestId }) {
      // Counts deliveries begun but not yet answered; the turn awaited next would let an
      // overlapping one raise `most` to 2.
      most = Math.max(most, ++onTheWay);
      await nextTurn();
      onTheWay--;
      if (requestId === "b") throw new Error("Its page has ended.");
      shown.push(requestId);
    },
  };
  const session = { send: async (method: string, asked: { requestId: string }) => answers[method]?.(asked) };
  const pass = (requestId: string) =>
    passOnPicture(session as unknown as DevToolsSession, { requestId } as Parameters<typeof passOnPicture>[1]);
  // The call for "b" rejects, so `Promise.all` would stop waiting before "c" and "d" are through.
  await Promise.allSettled([..."abcd"].map(pass));
  expect([shown, most]).toEqual([["a", "c", "d"], 1]);
});
