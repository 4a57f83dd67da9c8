import type { Server } from "node:http";
import { createServer, type Server as Door, type Socket } from "node:net";
import { setImmediate as nextTurn } from "node:timers/promises";
import { Server as SecureServer } from "node:tls";
import { elapsed } from "../clock";

/** In a crowd that never ends strangers are answered for a while, again and again. */
const [longestWait, whileMs] = [500, 250];
/** So many are listened to in one turn of the loop. */
const mostInTurn = 100;
/**
 * In a crowd of more than this that comes again and again every other one heard is the newest, so that most wait for nobody
 * and none for ever.
 */
const crowd = 100;

/** With more of them outside, those who came first would be sent away before anybody heard them. */
const mostOutside = 3000;

/** Let in, and not heard yet. */
let outside = 0;
let cameInTurn = false;
let crowdSince: number | undefined;
let allIn: Promise<void> | undefined;

async function waitForAll(): Promise<void> {
  await nextTurn();
  do {
    cameInTurn = false;
    await nextTurn();
    if (!cameInTurn) crowdSince = undefined;
  } while (crowdSince !== undefined && elapsed() - crowdSince < longestWait && outside < mostOutside);
  allIn = undefined;
}

/**
 * Ends when nobody new stands before the door. In each turn of its loop the engine opens it for one connection, so whatever
 * it does meanwhile for thousands of strangers keeps whoever comes behind them outside for seconds.
 */
export function afterNewcomers(): Promise<void> {
  allIn ??= waitForAll();
  return allIn;
}

/** What listens in place of a server: it takes in a whole crowd before the server hears the first of them. */
export function doorOf(server: Server): Door {
  const waiting: Socket[] = [];
  const letIn = async () => {
    while (waiting.length) {
      await afterNewcomers();
      for (let heard = 0; heard < mostInTurn; ) {
        const socket = waiting.length > crowd && heard % 2 ? waiting.pop() : waiting.shift();
        if (!socket) break;
        outside--;
        // Whoever has hung up by now has no address any more.
        if (!socket.remoteAddress) {
          socket.destroy();
          continue;
        }
        heard++;
        server.emit("connection", socket);
        socket.resume();
      }
    }
  };
  // An encrypted connection that is half open would never be closed.
  const allowHalfOpen = !(server instanceof SecureServer);
  const door = createServer({ allowHalfOpen, noDelay: true, pauseOnConnect: true }, (socket) => {
    cameInTurn = true;
    const now = elapsed();
    if (crowdSince === undefined || now - crowdSince > longestWait + whileMs) crowdSince = now;
    outside++;
    if (waiting.push(socket) === 1) void letIn();
  });
  // The server watches over its connections from here on.
  door.on("listening", () => server.emit("listening"));
  return door;
}
