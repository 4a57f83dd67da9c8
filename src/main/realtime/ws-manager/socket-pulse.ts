import { timeToSend } from "../../../shared/message-length";
import type { Clock } from "../../clock";
import type { HostSocket } from "../../egress/egress";
import { pushToWindows } from "../../windows/push-to-windows";
import { getActiveChannel } from "../active-channel";
import type { ChannelPoolEntry } from "./pool-entry";

const OPENING_TIMEOUT_MS = 15_000;
const PING_INTERVAL_MS = 30_000;
/** Whoever looks at a channel waits for what others write there. */
const SHOWN_PING_MS = 10_000;
/** In bytes: no answer to a ping, nor several of them. */
const LONG_FRAME = 1000;
const TOLD_EVERY_MS = 5000;
/** Short enough that a page which waits for its message to be confirmed can send it again on the next socket. */
const ANSWER_TIMEOUT_MS = 15_000;

/** A server that takes the connection and then says nothing would hold the channel up for good. */
export function limitOpening(entry: ChannelPoolEntry, socket: HostSocket, clock: Clock): void {
  entry.pulseTimer = clock.setTimer(() => socket.terminate(), OPENING_TIMEOUT_MS);
}

/**
 * On a slow line the answers to pings wait behind all that was missed, and a single long message takes its time: whatever
 * comes shows that the other side is there. The pages hear of it, too: none of their own messages is late meanwhile.
 */
export function noteSigns(entry: ChannelPoolEntry, socket: HostSocket, clock: Clock): void {
  let toldAt = clock.now();
  let unread = 0;
  const hear = ({ length }: Buffer) => {
    entry.heardAt = clock.now();
    unread += length;
    if (unread < LONG_FRAME || entry.heardAt - toldAt < TOLD_EVERY_MS) return;
    toldAt = entry.heardAt;
    pushToWindows("qor:channel-event", { slug: entry.slug, type: "receiving" });
  };
  // Not before the socket listens itself, or it would miss what has come with the answer to its opening.
  socket.once("upgrade", ({ socket: line }) => socket.once("open", () => line.on("data", hear)));
  for (const whole of ["message", "ping", "pong"])
    socket.on(whole, () => {
      unread = 0;
    });
}

/** After a sleep or a change of network a socket can look open although nothing arrives any more: only pings tell. */
export function keepPulse(entry: ChannelPoolEntry, clock: Clock): void {
  const beat = () => {
    expectAnswer(entry, clock);
    keepPulse(entry, clock);
  };
  clock.clearTimer(entry.pulseTimer);
  entry.pulseTimer = clock.setTimer(beat, entry.slug === getActiveChannel() ? SHOWN_PING_MS : PING_INTERVAL_MS);
}

/**
 * What goes into a dead connection is lost, so with a command the next ping cannot wait for its turn. This is called just
 * before the command goes out, with each beat, and when another connection has died. On a slow line the answer to a ping
 * behind a long text takes as long as the text, so another one before it tells whether the other side is there at all.
 * Each has a number: a long text takes over the wait that it finds, which then ends with its own answer.
 */
export function expectAnswer(entry: ChannelPoolEntry, clock: Clock, sent?: unknown): void {
  const socket = entry.ws;
  const isWaiting = entry.answerTimer !== null;
  const needed = timeToSend(sent);
  if (!socket || (isWaiting && !needed)) return;
  if (needed) socket.ping();
  const ping = ++entry.lastPing;
  queueMicrotask(() => socket.ping(String(ping)));
  entry.timeToArrive = Math.max(needed, isWaiting ? entry.timeToArrive : 0);
  if (isWaiting) return;

  const waitFrom = (start: number, patience: number) => {
    const judge = () =>
      entry.heardAt > start ? waitFrom(entry.heardAt, ANSWER_TIMEOUT_MS + entry.timeToArrive) : socket.terminate();
    entry.answerTimer = clock.setTimer(judge, start + patience - clock.now());
  };
  // The first answer may come within this millisecond.
  waitFrom(clock.now() - 1, ANSWER_TIMEOUT_MS);
  const settle = (answer: Buffer) => {
    if (String(answer) !== String(entry.lastPing)) return;
    socket.off("pong", settle);
    clock.clearTimer(entry.answerTimer);
    entry.answerTimer = null;
  };
  socket.on("pong", settle);
}

/** Resolves when the other side has shown that it is there. When it has not, the socket ends, and nobody waits any more. */
export function answered(entry: ChannelPoolEntry, clock: Clock): Promise<void> {
  return new Promise((resolve) => {
    entry.ws?.once("pong", () => resolve());
    expectAnswer(entry, clock);
  });
}
