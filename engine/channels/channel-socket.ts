/*
 * Lets members of a channel open a live socket to it and passes the frames they send on to the
 * channel's commands. A member first gets a ticket over HTTP; the socket spends it, the sign-in,
 * membership and limits are checked, and only then are listeners attached and the hub joined.
 * Joining and handling frames wait in one line per person, shared by all their sockets, so one
 * person's work is done in turn. Since rights and limits may change during such a wait, they are
 * checked again after it.
 */
import { z } from "zod";
import { NO_LONGER_MEMBER } from "../../src/shared/close-reasons";
import { type Api, claimsOf } from "../core/api";
import { Allowance } from "../core/limits/allowance";
import { BodyRoom } from "../core/limits/body-room";
import { holdsTooMany, mostValues } from "../core/limits/most-values";
import { OneByOne } from "../core/limits/one-by-one";
import { unitsIn } from "../core/limits/person-allowances";
import { comeBack } from "../core/open-lines";
import { readJson } from "../core/read-json";
import { notAllowed, notFound, Refusal } from "../core/refusal";
import type { Sockets } from "../core/sockets";
import { Tickets } from "../core/tickets";
import { signInOf, type UserClaims } from "../core/tokens";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { runCommand } from "./channel-commands";
import { type Connection, type Frame, send } from "./channel-hub";
import type { Channel } from "./channels";

/**
 * Each socket has its own allowance: 100 small frames at once, then 10 more per second.
 */
const burst = 100;
const refillPerSecond = 10;
/** Who goes on after so many that were refused in a row is sent away. */
const mostIgnored = 1000;
/** What one person's frames may hold until their turn has come, on all their sockets. */
const mostWaiting = 32 * 1024 * 1024;

/**
 * Only the type is checked here. Other properties are kept as they came, so a command has to check
 * its own.
 */
const anyFrame: z.ZodType<Frame> = z.looseObject({ type: z.string() });

export function registerChannelSocket(api: Api, sockets: Sockets, engine: Engine): void {
  const tickets = new Tickets<{ channelId: string; claims: UserClaims }>(60);
  // One line and one room for all sockets of all channels, kept apart by person. If each socket
  // had its own, opening more of them would get round the limits.
  const turns = { line: new OneByOne(), room: new BodyRoom(mostWaiting) };

  const memberOf = (channel: Channel | undefined, userId: string): Channel => {
    if (channel?.status !== "active") throw notFound("channel");
    if (!engine.channels.member(channel.id, userId)) throw notAllowed("Join the channel first.");
    return channel;
  };

  api.user("POST /api/channels/:slug/ws-ticket", ({ person, params, request }) => {
    const channel = memberOf(engine.channels.bySlug(params.slug), person.id);
    // The claims are kept with the ticket, so the sign-in behind it can be checked again when it
    // is used.
    const claims = claimsOf(request, engine.tokens);
    return { ticket: tickets.issue({ channelId: channel.id, claims }), channelId: channel.id };
  });

  sockets.add({
    path: /^\/api\/channels\/(?<slug>[^/]+)\/ws$/,
    admit({ slug }, query) {
      // The ticket is spent before anything else is checked, so trying it on another channel uses
      // it up.
      const ticket = tickets.use(query.get("ticket") ?? "");
      const channel = engine.channels.bySlug(slug ?? "");
      const person = ticket && engine.people.signedIn(ticket.claims);
      if (!person || channel?.id !== ticket.channelId) throw new Refusal(401, "This ticket is not good any more.");
      memberOf(channel, person.id);
      engine.effort.refuseBusy(person.id);
      engine.lines.refuseTooMany(person.id);
      if (!engine.hub.hasRoomFor(channel.id, person.id)) throw new Refusal(429, "You have too many connections here.");
      const since = query.get("since");
      return (socket) => {
        const connection = {
          channelId: channel.id,
          userId: person.id,
          userName: person.name,
          signIn: signInOf(ticket.claims),
          socket,
        };
        attach(engine, turns, connection, channel, person, since === null ? null : Number(since));
      };
    },
  });
}

/**
 * Wires up one admitted socket. Listeners are set before the hub is joined, as joining may have to
 * wait and the socket can close meanwhile.
 */
function attach(
  engine: Engine,
  { line, room }: { line: OneByOne; room: BodyRoom },
  connection: Connection,
  channel: Channel,
  person: Person,
  since: number | null,
): void {
  const { socket } = connection;
  const { changes, sending } = engine;
  const allowance = new Allowance(burst, refillPerSecond);
  let ignored = 0;
  // Gives the key back so that the client knows which frame to repeat, and when. For an unreadable
  // frame there is none.
  const putOff = (frame: Frame | null, retryAfterMs: number) =>
    send(connection, {
      ...{ type: "error", error: "rate_limited", code: "rate_limited" },
      clientRequestId: frame?.clientRequestId,
      retryAfterMs,
    });

  socket.on("message", async (data: Buffer) => {
    // Whoever is sent away may go on for a while.
    if (socket.readyState !== socket.OPEN) return;
    const units = unitsIn(data.length);
    // Every frame costs at least 1, and long ones more: 3 units cost 1, 4 cost 2 and 11 cost 3.
    const cost = 1 + Math.floor(units / 4);
    const waits = [
      engine.effort.waitOf(person.id),
      sending.waitOf(person.id, units),
      changes.waitOf(person.id),
      allowance.wait(),
    ];
    // The longest wait decides, and 0 means that every limit agrees. Only then is something taken
    // below, so a refused frame uses up no allowance.
    const retryAfterMs = Math.max(...waits);
    // One accepted frame sets the count back to 0. Small frames cost 1 each, so the 1001st refused
    // in a row ends the connection.
    ignored = retryAfterMs ? ignored + cost : 0;
    if (ignored > mostIgnored) return socket.close(4029, "too many frames");
    if (!retryAfterMs) {
      allowance.take(cost);
      sending.take(person.id, units);
      changes.take(person.id);
    }
    // Somebody has a socket in each of their channels, and could send something long on all of them in one moment.
    if (!room.hasRoom(person.id, data.length)) return socket.close(4029, "too many frames");
    // The bytes count against the person until the frame's turn has come. Pausing the socket
    // meanwhile keeps more from being read in.
    const leave = room.hold(person.id, data.length);
    socket.pause();
    await line.next(person.id);
    socket.resume();
    leave();
    if (engine.closing.aborted) return;
    engine.effort.count(person.id, () => {
      const frame = readFrame(String(data));
      // Asked again, as the person's other work may have gone on during the wait. A frame refused
      // earlier is read as well, because its key is needed for the answer.
      const busyMs = retryAfterMs || engine.effort.waitOf(person.id);
      if (busyMs) return putOff(frame, busyMs);
      // Read anew: topic, members and state may have changed since the socket was opened.
      const current = engine.channels.byId(channel.id);
      // An unreadable frame, or one from somebody who is no longer a member, is dropped without an
      // answer.
      if (frame && current && engine.channels.member(channel.id, person.id))
        void runCommand({
          engine,
          channel: current,
          person: engine.people.byId(person.id) ?? person,
          connection,
          frame,
        });
    });
  });
  // A change of rights ends the socket with the code for coming back, so a new one has to pass all
  // checks. `forget` takes the entry out once the socket is closed.
  const forget = engine.lines.add(person.id, () => socket.close(comeBack, "rights have changed"));
  socket.on("close", () => {
    forget();
    engine.hub.leave(connection);
  });
  const join = () => {
    if (socket.readyState !== socket.OPEN) return;
    // Much may have changed while it waited for its turn.
    const isMember =
      engine.channels.byId(channel.id)?.status === "active" && engine.channels.member(channel.id, person.id);
    if (!isMember) return socket.close(1000, NO_LONGER_MEMBER);
    // Several sockets may have been admitted while there was room and then waited together, so the
    // room is checked again.
    if (!engine.hub.hasRoomFor(channel.id, person.id)) return socket.close(4029, "too many connections");
    const pending = engine.turns.approvals.pendingIn(channel.id).slice(-200);
    // A cursor such as -1, 1.5 or "abc" counts as none.
    engine.hub.join(
      connection,
      since !== null && Number.isSafeInteger(since) && since >= 0 ? since : null,
      pending.map(({ id, agent_slug }) => ({ approvalId: id, agentSlug: agent_slug })),
    );
    for (const session of engine.turns.sessions.inChannel(channel.id))
      send(connection, { type: "session_updated", session });
  };
  // Whoever comes back does so in all channels at once, and may have missed much in each.
  const inTurn = () => engine.effort.count(person.id, join);
  const turn = line.next(person.id);
  // With nobody ahead in the line there is no promise, and the channel is joined at once.
  if (turn) void turn.then(inTurn);
  else inTurn();
}

/**
 * Gives null for text with too many values, for broken JSON and for anything without a type in
 * words. Values are counted before parsing, so that an oversized frame is never built up in
 * memory.
 */
function readFrame(text: string): Frame | null {
  if (holdsTooMany(text, mostValues.ofProgram)) return null;
  try {
    return anyFrame.safeParse(readJson(text)).data ?? null;
  } catch {
    return null;
  }
}
