/*
 * Pushes one-letter pieces straight into unconnected sockets and counts how many
 * `endFloodOfCrumbs` destroys.
 */
import { Socket } from "node:net";
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { endFloodOfCrumbs } from "./crumbs";

test("many connections may send less letter by letter in one moment than one may", async () => {
  const endedOf = async (senders: number) => {
    // Lets the shared count of the former senders run out first.
    await nextTurn();
    const sockets = Array.from({ length: senders }, () => new Socket());
    for (const socket of sockets) {
      endFloodOfCrumbs(socket, () => "request");
      for (let sent = 0; sent < 50; sent++) socket.push(Buffer.from("a"));
    }
    return sockets.filter(({ destroyed }) => destroyed).length;
  };
  expect(await endedOf(1)).toBe(0);
  // The first 20 use up 1000 crumbs; the other 380 then end at their eleventh.
  expect(await endedOf(400)).toBeGreaterThan(350);
});
