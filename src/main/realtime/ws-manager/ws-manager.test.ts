/*
 * Drives the whole socket pool against a real local server, with a test clock in place of waiting.
 * Frames, tickets and uploads cross actual connections, while `clock.pass` moves retries, ping
 * deadlines and send pacing forward. Tests change the server's answer functions in the middle of a
 * run and then look at three places: what the server received, what was pushed to the window, and
 * what remains in the local store. The database and the server are made anew for each test,
 * whereas the active channel is set outside the pool and has to be put back by the test that
 * changes it.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import type { RefreshResult } from "../../../shared/bridge";
import { NO_LONGER_MEMBER } from "../../../shared/close-reasons";
import { TestDesktop, type TestWindow } from "../../../shell/test-desktop";
import { systemClock } from "../../clock";
import { migrateAtBoot } from "../../session/admin-token";
import {
  getDb,
  getOfflineQueue,
  getUnsentMessages,
  initDb,
  queueMessage,
  setAgentDemoted,
  setAuth,
  setChannelMentionOnly,
} from "../../store/local-store";
import { TestClock } from "../../test-clock";
import { setActiveChannel } from "../active-channel";
import { createWsManager } from "./index";
import { type OpenedSocket, TestChannelServer } from "./test-channel-server";

let server: TestChannelServer;
let desk: TestDesktop;
let window: TestWindow;
let clock: TestClock;
/**
 * Some tests put a second pool here, which stands for another start of the application on the same
 * database. The teardown ends whichever pool was assigned last.
 */
let pool: ReturnType<typeof createWsManager>;
let printed: string;

const second = 1000;
const minute = 60 * second;

// The user `me` is stored before the pool is made, and the server runs before anything can
// connect. No socket opens until a test calls `init` or `connect`. What goes to the console is
// gathered in `printed`, so that a test can look for secrets in it.
beforeEach(async () => {
  printed = "";
  for (const level of ["info", "warn", "error"] as const)
    vi.spyOn(console, level).mockImplementation((...words) => {
      printed += `${words.join(" ")}\n`;
    });
  desk = new TestDesktop();
  initDb();
  await migrateAtBoot();
  setAuth("user_data", JSON.stringify({ id: "me" }));
  window = desk.open();
  server = await new TestChannelServer().start();
  server.channels = [{ slug: "general", name: "General", id: "ch_1" }];
  clock = new TestClock();
  pool = createWsManager(clock);
});
// The pool ends before the server does; the other way round it would take the closing sockets for
// lost connections and try to open them again. The database is closed after both.
afterEach(async () => {
  pool.disconnectAll();
  await server.stop();
  getDb().close();
  desk.close();
  vi.restoreAllMocks();
});

/**
 * Resolves once the lists have been dealt with, without waiting for tickets or sockets. The tests
 * of an end in the middle step into just this gap.
 */
const init = (token = "jwt", options?: { staggerMs: number }) =>
  pool.initWsManager(token, server.url, () => window, options);
/**
 * Slugs given here replace the server's list of channels; without any, the list stays as the test
 * has left it. Passing no time at all still lets work that is already due finish, so sockets are
 * normally open when this returns.
 */
const connect = async (...slugs: string[]) => {
  if (slugs.length) server.channels = slugs.map((slug) => ({ slug }));
  await init();
  await clock.pass(0);
};
const pushes = (channel: string) => window.pushes.filter(([name]) => name === channel).map(([, payload]) => payload);
const channelEvents = () => pushes("qor:channel-event");
/**
 * Installs a renewal with a fixed outcome. `before` runs while the pool is still waiting for it,
 * which is where a test rotates the token or rebuilds the pool. The mock comes back so that its
 * calls can be counted.
 */
const refreshWith = (result: RefreshResult, before: () => unknown = () => {}) => {
  const refresh = vi.fn(async () => {
    await before();
    return result;
  });
  pool.setAuthRefreshHandler(refresh);
  return refresh;
};
const renewed = { ok: true, invalid: false };

describe("which channels get a socket", () => {
  it("opens one for each channel of the user and each direct message, with at most three tickets on their way", async () => {
    // Eleven of these and the direct message below get a socket: c0 to c8, `no-field`, for a
    // missing `is_member` counts as membership, and `dm-ada`. The channel with `is_member: 0` and
    // the entry without a slug get none.
    server.channels = [
      ...Array.from({ length: 9 }, (_, index) => ({ slug: `c${index}`, is_member: 1 })),
      { slug: "no-field" },
      { slug: "public", is_member: 0 },
      { name: "without a slug" },
    ];
    server.dms = [{ slug: "dm-ada", peer_name: "Ada" }];
    // Held back until as many wait as ever will.
    server.answerMint = async () => {
      // No ticket is given before three requests are waiting, so a pool that asked for them one
      // after another would never get past this. A fourth at the same time would show in the
      // maximum checked below.
      await expect.poll(() => server.mostMintsAtOnce).toBeGreaterThan(2);
      return {};
    };
    await init();
    await expect.poll(() => server.sockets).toHaveLength(11);
    expect(server.mostMintsAtOnce).toBe(3);
    expect(pool.getConnectionStates()).not.toHaveProperty("public");
    const address = expect.stringMatching(/^\/api\/channels\/c0\/ws\?ticket=ticket%2F\d+$/);
    expect(server.sockets.map(({ url }) => url)).toContainEqual(address);
    // The log may name the address but not the ticket. The encoded slash, `%2F`, would give away a
    // ticket that had slipped through unmasked.
    expect(printed).toContain(`#c0 -> ${server.url.replace("http", "ws")}/api/channels/c0/ws?ticket=***`);
    expect(printed).not.toContain("ticket%2F");
  });

  it("shares the lists between views that open together, and reads them anew for whoever changed them", async () => {
    const refresh = (options: object) => pool.refreshChannels("jwt", server.url, () => window, options);
    server.channels = ["a", "b", "c"].map((slug) => ({ slug }));
    const reads = () => server.listRequests.filter((kind) => kind === "channels").length;
    // Four views open in the same turn, two of them on the same channel, and one reading of the
    // lists serves them all.
    await Promise.all(["a", "b", "c", "a"].map((slug) => refresh({ slug })));
    expect(reads()).toBe(1);
    await refresh({ slug: "a" });
    expect(reads()).toBe(1);
    // A slug that the lists just read do not hold makes the pool read again, as does `force`,
    // however fresh the last reading is. That brings the count from one to three.
    await refresh({ slug: "new" });
    await refresh({ force: true });
    expect(reads()).toBe(3);
    // Four seconds later the shared reading has grown too old even for a channel that is known, so
    // a fourth follows.
    await clock.pass(4 * second);
    await refresh({ slug: "a" });
    expect(reads()).toBe(4);
  });

  it("finds its channels by itself when the network comes later than the application", async () => {
    let isDown = true;
    // Both lists fail, with a body that isn't JSON either. The pool must not take this for a user
    // without channels, but ask again by itself.
    server.answerList = () => (isDown ? { status: 503, body: "<html>" } : {});
    await connect();
    expect(pool.getConnectionStates()).toEqual({});
    isDown = false;
    await clock.pass(second);
    expect(pool.getConnectionStates()).toEqual({ general: "connected" });
    // Two kinds of list, each asked for twice: once while the engine was down and once a second
    // later.
    expect(server.listRequests).toHaveLength(4);
  });

  it("does not wait for ever for a list that never comes", async () => {
    server.answerList = (kind) => (kind === "dms" ? new Promise(() => {}) : {});
    // Not awaited, because the list of direct messages never arrives and the test itself has to
    // move the clock. After fifteen seconds the pool goes on with the channels it has.
    void init();
    await clock.pass(15 * second);
    expect(pool.getConnectionStates()).toEqual({ general: "connected" });
  });

  it("takes an engine without direct messages as one that has none", async () => {
    server.answerList = (kind) => (kind === "dms" ? { status: 404 } : {});
    await connect();
    await clock.pass(minute);
    expect(pool.getConnectionStates()).toEqual({ general: "connected" });
    // A 404 is an answer and not a failure, so within the minute neither list is asked for again.
    // The 503 above is repeated after a second.
    expect(server.listRequests).toHaveLength(2);
  });
});

describe("a lost connection", () => {
  it("resumes where it stopped and shows each frame once", async () => {
    await connect();
    // The cursor moves with the numbered frames from 4 to 6. `agent_token` carries no `streamSeq`,
    // so it neither moves the cursor nor looks like a gap.
    server
      .latest("general")
      .tell(
        { type: "connected", streamSeq: 4 },
        { type: "message", streamSeq: 5, id: "m5" },
        { type: "agent_token", text: "…" },
        { type: "message", streamSeq: 6, id: "m6" },
      );
    await clock.pass(0);
    server.latest("general").socket.terminate();
    await clock.pass(second);
    // The second ticket shows that a ticket isn't used twice, and `since=6` names the last frame
    // that was taken in.
    expect(server.latest("general").url).toMatch(/\?ticket=ticket%2F2&since=6$/);
    // The engine repeats frame 6, which the page already has, and sends 9 twice. Both repetitions
    // must be dropped, while 7, which is new though replayed, has to come through.
    server
      .latest("general")
      .tell(
        { type: "connected", streamSeq: 8 },
        ...[6, 7].map((streamSeq) => ({ type: "message", streamSeq, id: `m${streamSeq}`, replayed: true })),
        { type: "reaction_update", streamSeq: 8, replayed: true },
        { type: "replay_complete", streamSeq: 8 },
        ...[9, 9].map((streamSeq) => ({ type: "message", streamSeq, id: `m${streamSeq}` })),
      );
    await clock.pass(0);
    expect(channelEvents().filter((event) => Reflect.get(Object(event), "type") === "message")).toMatchObject(
      ["m5", "m6", "m7", "m9"].map((id) => ({ slug: "general", id })),
    );
    expect(channelEvents().filter((event) => Reflect.get(Object(event), "type") === "connected")).toMatchObject([
      { resumeSince: null },
      { resumeSince: 6 },
    ]);
    expect(pushes("qor:connection-change")).toEqual([
      { slug: "general", connected: true, resuming: false },
      { slug: "general", connected: false },
      { slug: "general", connected: true, resuming: true },
    ]);
    // Still the two requests of the start: a reconnect takes a new ticket but doesn't read the
    // lists again.
    expect(server.listRequests).toHaveLength(2);
  });

  it("says again who is there and what agents work on to a view that opens later", async () => {
    await connect();
    const ada = [{ userId: "ada", userName: "Ada" }];
    // Says one connection, and the presence frame below says two. A view that opens later has to
    // get the newer number, inside a `connected` event put together from both frames.
    server.latest("general").tell({ type: "connected", streamSeq: 5, connections: 1, reachabilityEnabled: true });
    const work = { id: "s1", status: "running" };
    const step = { type: "session_step", sessionId: "s1", step: { id: "a", output: "half" } };
    const told = [
      { type: "presence", connections: 2, presence: ada },
      { type: "session_created", session: work },
      { type: "session_created", session: { id: "s2", status: "running" } },
      step,
      { type: "session_complete", sessionId: "s2" },
    ];
    server.latest("general").tell(...told);
    await clock.pass(0);
    await pool.refreshChannels("jwt", server.url, () => window, { slug: "general" });
    // The first six events are the `connected` frame and the five that were told, as they arrived
    // live. What follows is the summary for the new view: `s1` comes as an update together with
    // its half-finished step, and `s2` is left out because it has ended.
    expect(channelEvents().slice(1 + told.length)).toEqual([
      { slug: "general", type: "connected", connections: 2, presence: ada, reachabilityEnabled: true },
      { slug: "general", type: "session_updated", session: work },
      { slug: "general", ...step },
    ]);
  });

  it("is opened again for frames that went missing, until asking has not helped three times", async () => {
    await connect();
    server.latest("general").tell({ type: "connected", streamSeq: 5 });
    for (let attempt = 1; attempt <= 3; attempt++) {
      // After 5 the frame 8 shows that 6 and 7 are missing. Neither 8 nor the 9 right behind it
      // may move the cursor, or the next socket would ask from there and the gap would stay for
      // good.
      server.latest("general").tell({ type: "message", streamSeq: 8, id: "m8" }, { type: "message", streamSeq: 9 });
      await clock.pass(second);
      expect(server.sockets).toHaveLength(attempt + 1);
      expect(server.latest("general").url).toMatch(/&since=5$/);
    }
    // On the fourth socket the same gap is accepted, since asking again would go on for ever. The
    // page hears first that its state is out of date and then gets the frame, so it can load a
    // snapshot.
    server.latest("general").tell({ type: "message", streamSeq: 8, id: "m8" });
    await clock.pass(minute);
    expect(server.sockets).toHaveLength(4);
    expect(channelEvents().slice(1)).toMatchObject([
      { slug: "general", type: "cursor_expired", snapshot_required: true, reason: "gap_unrecoverable", streamSeq: 5 },
      { slug: "general", type: "message", id: "m8" },
    ]);
  });

  it("is noticed when the other side no longer answers", async () => {
    await connect();
    server.latest("general").tell({ type: "connected", streamSeq: 3 });
    await clock.pass(5 * minute);
    expect(server.sockets).toHaveLength(1);
    server.answersPings = false;
    // Five minutes of answered pings have left the socket alone. Once the answers stop, a channel
    // that nobody looks at or writes into is given up and opened again within 47 seconds.
    await clock.pass(47 * second);
    expect(server.latest("general").url).toMatch(/&since=3$/);
  });

  it("is noticed soon in the channel that is shown, and then in all others", async () => {
    await connect("general", "lab", "garden");
    setActiveChannel("lab");
    // Registered at once, so the active channel is put back even when an expectation below fails.
    // The common teardown doesn't do it, and later tests would find `lab` still shown.
    onTestFinished(() => setActiveChannel(null));
    await clock.pass(minute);
    server.answersPings = false;
    await clock.pass(27 * second);
    // The first three sockets are those of the start. After 27 seconds only the shown channel has
    // a new one, for it is checked more often than the others.
    expect(server.sockets.slice(3).map(({ slug }) => slug)).toEqual(["lab"]);
    server.answersPings = true;
    // The death of one line makes the others suspect as well. They are replaced 17 seconds later,
    // 44 after the silence began, which gives three sockets and three successors.
    await clock.pass(17 * second);
    expect(server.sockets).toHaveLength(6);
  });

  it("is noticed soon by whoever writes into it", async () => {
    await connect();
    const write = () => pool.sendToChannel("general", { type: "typing" });
    // Writing has the connection checked at once. With an answer nothing happens, as the still
    // single socket shows after 16 seconds.
    write();
    await clock.pass(16 * second);
    expect(server.sockets).toHaveLength(1);
    server.answersPings = false;
    write();
    await clock.pass(10 * second);
    // The second write comes ten seconds into the silence and must not start the wait afresh. The
    // socket is replaced 17 seconds after the first unanswered write; counted from the second,
    // only seven would have passed.
    write();
    await clock.pass(7 * second);
    expect(server.sockets).toHaveLength(2);
  });

  it("stays on a slow line, where the answers to its pings wait behind all that was missed", async () => {
    await connect();
    server.answersPings = false;
    pool.sendToChannel("general", { type: "typing" });
    // For 200 seconds no ping is answered, yet a frame arrives every ten. Anything received has to
    // count as a sign of life, or a client catching up over a slow line would cut it again and
    // again.
    for (let streamSeq = 1; streamSeq <= 20; streamSeq++) {
      server.latest("general").tell({ type: "message", id: `m${streamSeq}`, streamSeq, replayed: true });
      await clock.pass(10 * second);
    }
    // One long message comes in pieces.
    for (let piece = 0; piece < 20; piece++) {
      // With `fin: false` the message never becomes complete, so no frame reaches the pool's
      // message handling. The bytes alone have to keep the socket alive, and the pages are told
      // that something is coming in.
      server.latest("general").socket.send(" ".repeat(1000), { fin: false });
      await clock.pass(10 * second);
    }
    expect(channelEvents().slice(-19)).toEqual(Array(19).fill({ slug: "general", type: "receiving" }));
    expect(server.sockets).toHaveLength(1);
    // Ten seconds have passed since the last piece already, so the silence now lasts sixteen and
    // the line is given up.
    await clock.pass(6 * second);
    expect(server.sockets).toHaveLength(2);
  });

  it("loses nothing of what arrives together with the answer to its opening", async () => {
    const frames = [1, 2, 3].map((streamSeq) => ({ type: "message", id: `m${streamSeq}`, streamSeq }));
    // Sent while the server is still opening the socket, so the frames travel in one piece with
    // the answer to the upgrade. A client that put its message handler on later than that would
    // miss them.
    server.onSocket = ({ tell }) => tell(...frames);
    await connect();
    expect(channelEvents()).toMatchObject(frames);
  });

  it("does not wait for ever for a server that takes the connection and says nothing", async () => {
    server.refuseUpgrade = () => 0;
    await connect();
    expect(pool.getConnectionStates()).toEqual({ general: "connecting" });
    // Concerns the next attempt only: the first upgrade still hangs without an answer. The pool
    // has to give that one up by itself before it can reach the willing server.
    server.refuseUpgrade = () => null;
    await clock.pass(17 * second);
    expect(pool.getConnectionStates()).toEqual({ general: "connected" });
  });

  it("waits longer after each failure, and at least as long as the server asks", async () => {
    // The answers are used up in this order, and the fourth request gets a ticket.
    const answers = [{ status: 503 }, { status: 500 }, { status: 429, headers: { "Retry-After": "20" } }];
    server.answerMint = () => answers.shift() ?? {};
    await connect();
    await clock.pass(second);
    expect(server.mints.length).toBeGreaterThanOrEqual(2);
    await clock.pass(2 * second);
    expect(server.mints).toHaveLength(3);
    // The third request was made within the first three seconds and told to wait twenty, so at
    // twenty seconds in all nothing may have been asked yet. By 25.1 seconds the channel is
    // connected.
    await clock.pass(17 * second);
    expect(server.mints).toHaveLength(3);
    await clock.pass(5.1 * second);
    expect(pool.getConnectionStates()).toEqual({ general: "connected" });
  });

  it("stays away for five seconds after flooding, and trusts the next socket only after half a minute", async () => {
    await connect();
    const drop = (code: number) => server.latest("general").socket.close(code);
    // Two rounds, because the second close hits a socket that has just been opened. Each time
    // nothing opens within 4.9 seconds, and one socket has opened by 5.1.
    for (const _ of [1, 2]) {
      const before = server.sockets.length;
      drop(4029);
      await clock.pass(4.9 * second);
      expect(server.sockets).toHaveLength(before);
      await clock.pass(0.2 * second);
      expect(server.sockets).toHaveLength(before + 1);
    }
    await clock.pass(31 * second);
    // The code is 1001, an ordinary close. After 31 seconds the socket has proved itself, so the
    // next one follows within a second: one at the start, two after flooding and this one make
    // four.
    drop(1006 - 5);
    await clock.pass(second);
    expect(server.sockets).toHaveLength(4);
  });

  it.each([
    ["before the client is back", null],
    ["after it was refused", 403],
  ])("begins anew in a channel from which its user was taken and put back %s", async (_, refusal) => {
    // Called for a channel in which the user has become a stranger, so that what is kept of it
    // elsewhere can be dropped.
    const onStranger = vi.fn();
    pool.setUnreadHooks({ onStranger });
    await connect("general");
    server.latest("general").tell({ type: "message", authorId: "ada", streamSeq: 7 });
    await clock.pass(0);
    // With null the engine would take the client back straight away, with 403 it refuses the
    // upgrade. Refused upgrades don't appear in `sockets`, so both cases end with two.
    server.refuseUpgrade = () => refusal;
    server.latest("general").socket.close(1000, NO_LONGER_MEMBER);
    await clock.pass(minute);
    server.refuseUpgrade = () => null;
    await connect();
    expect(server.sockets).toHaveLength(2);
    // The first socket had seen frame 7. That cursor belongs to the membership that ended, so the
    // new socket has to ask without `since`, and the unread count of ada's message is gone too.
    expect(server.latest("general").url).not.toContain("since");
    expect([pool.getUnreadCounts(), onStranger.mock.lastCall]).toEqual([{}, ["general"]]);
  });

  it("tells of what waits for a channel that has closed to its author, at once and after a new start", async () => {
    const stranded = () => channelEvents().filter((event) => Object(event).type === "stranded");
    const onStranger = vi.fn();
    pool.setUnreadHooks({ onStranger });
    server.refuseUpgrade = () => 403;
    queueMessage("m1", "general", "written offline");
    await connect();
    await expect.poll(stranded).toEqual([{ slug: "general", type: "stranded" }]);
    expect(onStranger).toHaveBeenCalledWith("general");
    // A message for a channel that does open, which must not be reported along with the one for
    // `general`.
    queueMessage("m2", "open", "on its way");
    server.refuseUpgrade = () => null;
    // The new list no longer holds `general`, whose message is still in the queue. Looking through
    // the queue at the start therefore tells of it a second time.
    await connect("open");
    await expect.poll(stranded).toHaveLength(2);
    expect(new Set(stranded().map((event) => Object(event).slug))).toEqual(new Set(["general"]));
  });

  it.each([
    [401, "gets a new ticket at once", 2, second],
    [429, "leaves a busy server alone for five seconds", 1, 5 * second],
    [503, "leaves a busy server alone for five seconds", 1, 5 * second],
    [403, "does not come back to a channel it is no member of", 1, minute],
  ])("after an upgrade refused with %d %s", async (status, _, mints, within) => {
    const refusals = [status];
    server.refuseUpgrade = () => refusals.shift() ?? null;
    await connect();
    // Stops one millisecond before the time named in the table. By then a 401 has already cost a
    // second ticket, while the other answers have left it at one.
    await clock.pass(within - 1);
    expect(server.mints).toHaveLength(mints);
    // A 403 also takes the channel off the list of states. After the others it stays there,
    // because the pool means to come back to it.
    expect(Object.keys(pool.getConnectionStates())).toEqual(status === 403 ? [] : ["general"]);
  });
});

describe("a sign-in that the engine no longer takes", () => {
  // Refuses a ticket to any bearer but the given one. The function is read at each request, so
  // calling this again changes what a running pool gets.
  const accepts = (good: string) => {
    server.answerMint = ({ bearer }) => (bearer === good ? {} : { status: 401 });
  };

  it("is renewed once for all channels", async () => {
    accepts("new");
    const refresh = refreshWith(renewed, async () => {
      // Lets the refusals of the other channels come in while this renewal is still under way.
      // They have to join it and not start their own.
      await clock.pass(0);
      await pool.rotateToken("new", server.url, () => window);
    });
    await connect("a", "b", "c");
    await clock.pass(0);
    expect(refresh).toHaveBeenCalledOnce();
    expect(server.sockets).toHaveLength(3);
    // One refused request for each channel with the old token, then one for each with the new. The
    // rotation inside the renewal and its success afterwards must not both lead to new tickets.
    expect(server.mints.map(({ bearer }) => bearer)).toEqual(["jwt", "jwt", "jwt", "new", "new", "new"]);
  });

  it("ends all attempts when it cannot be renewed, and the next sign-in connects everything", async () => {
    accepts("new");
    refreshWith({ ok: false, invalid: true });
    const slugs = Array.from({ length: 12 }, (_, index) => `c${index}`);
    await connect(...slugs);
    const mints = server.mints.length;
    // Only some of the twelve had asked when the sign-in was found to be over. Those still waiting
    // for their turn must not try the same token, and two minutes later the number is unchanged.
    expect(mints).toBeLessThan(12);
    await clock.pass(2 * minute);
    expect(server.mints).toHaveLength(mints);
    expect(pushes("qor:auth-expired")).toContainEqual({ code: 401 });
    expect(pool.getAuthContext()).toBeNull();
    await init("new");
    await clock.pass(0);
    expect(pool.getConnectionStates()).toEqual(Object.fromEntries(slugs.map((slug) => [slug, "connected"])));
  });

  it("costs one renewal and eight tickets when tickets stay refused, whatever rebuilds the pool", async () => {
    accepts("none");
    const refresh = refreshWith(renewed, async () => {
      // Rebuilding the pool inside the renewal must not reset what it knows of failed renewals.
      // Otherwise each rebuilt pool would renew again and the circle would never end.
      pool.disconnectAll();
      await init("new");
    });
    await connect("a", "b");
    await clock.pass(10 * minute);
    expect(refresh).toHaveBeenCalledOnce();
    const mints = server.mints.length;
    expect(mints).toBeLessThanOrEqual(8);
    // The renewal itself succeeded, so the user isn't told that the sign-in has expired. The
    // channels are given up instead, and another ten minutes bring no further request.
    expect(pool.getConnectionStates()).toEqual({ a: "unavailable", b: "unavailable" });
    expect(pushes("qor:auth-expired")).toEqual([]);
    await clock.pass(10 * minute);
    expect(server.mints).toHaveLength(mints);

    accepts("newest");
    // A different token is the reason to try again, and it clears the `unavailable` state of both
    // channels.
    await pool.rotateToken("newest", server.url, () => window);
    await clock.pass(0);
    expect(pool.getConnectionStates()).toEqual({ a: "connected", b: "connected" });
  });

  it("ends every channel when one socket is closed for it, until somebody signs in again", async () => {
    await connect("a", "b");
    // The close code for a refused sign-in arrives on `a` only, while `b` just breaks off. Without
    // regard to the common session `b` would reconnect with a token that the engine has already
    // turned down.
    server.latest("a").socket.close(4001);
    server.latest("b").socket.terminate();
    await clock.pass(minute);
    expect(server.sockets).toHaveLength(2);
    expect(pushes("qor:auth-expired")).toEqual([{ code: 4001 }]);
    await connect("a", "b");
    expect(server.sockets).toHaveLength(4);
  });
});

it("a rotated token disturbs no open socket and serves the next ticket", async () => {
  await connect("a", "b");
  await pool.rotateToken("new", server.url, () => window);
  await clock.pass(0);
  // Two list requests, two tickets and two sockets, as before the rotation. The new token is used
  // first when `a` needs another ticket.
  expect([server.listRequests.length, server.mints.length, server.sockets.length]).toEqual([2, 2, 2]);
  server.latest("a").socket.terminate();
  await clock.pass(second);
  expect(server.mints.at(-1)).toEqual({ slug: "a", bearer: "new" });
});

describe("an end in the middle", () => {
  it("of a channel whose ticket is on its way opens no socket", async () => {
    await init();
    // The ticket has been asked for but no socket exists yet. Its answer still comes, and has to
    // be thrown away when it does.
    pool.disconnectChannel("general");
    await clock.pass(minute);
    expect([server.sockets, pool.getConnectionStates()]).toEqual([[], {}]);
  });

  it("of the session asks for no further ticket with its token", async () => {
    server.channels = Array.from({ length: 10 }, (_, index) => ({ slug: `c${index}` }));
    let release = () => {};
    const released = new Promise<object>((resolve) => {
      release = () => resolve({});
    });
    // All requests hang on one promise, so the session ends while three of the ten are on their
    // way and seven wait behind them. Releasing them must neither start a fourth nor open a socket
    // with a late ticket.
    server.answerMint = () => released;
    await init();
    await clock.pass(0);
    pool.disconnectAll();
    release();
    await clock.pass(minute);
    expect([server.mints.length, server.sockets.length]).toEqual([3, 0]);
  });

  it("of the session stops a staggered start and a late list", async () => {
    server.channels = Array.from({ length: 10 }, (_, index) => ({ slug: `c${index}` }));
    const staggered = init("jwt", { staggerMs: 40 });
    // With 40 milliseconds between them the channels start at 0, 40 and 80. The fourth would be
    // due at 120, by which time the session has ended.
    await clock.pass(100);
    pool.disconnectAll();
    await clock.pass(second);
    await staggered;
    expect(server.sockets).toHaveLength(3);

    const late = init();
    // Runs in the same turn as `init`, before the lists can have arrived. Their late answer must
    // not fill the pool again.
    pool.disconnectAll();
    await late;
    expect(pool.getConnectionStates()).toEqual({});
  });

  it("of the session brings nothing back for a view that was waiting for another's lists", async () => {
    const refresh = (options: object) => pool.refreshChannels("jwt", server.url, () => window, options);
    // Both calls are waiting for lists when the session ends. Going on afterwards, either could
    // bring back the sign-in as well as the channels, so both are checked below.
    const views = [refresh({ slug: "general" }), refresh({ force: true })];
    pool.disconnectAll();
    await Promise.all(views);
    await clock.pass(0);
    expect([pool.getAuthContext(), pool.getConnectionStates()]).toEqual([null, {}]);
  });
});

describe("what is written without a connection", () => {
  // What all sockets together have received, in the order in which they were opened. A message
  // that was sent again on another socket therefore appears twice.
  const sent = () => server.sockets.flatMap(({ received }) => received);
  const message = (content: string, clientRequestId?: string) => ({ type: "message", content, clientRequestId });
  // Takes effect for sockets opened after the call; one that is open already keeps the behaviour
  // it was opened with. Keys for which `isTaken` gives false get no answer at all, while `applied
  // = false` answers each command with a refusal.
  const acknowledgeAll = (isTaken = (_key: string) => true, applied = true) => {
    const answer = ({ socket, tell }: OpenedSocket) =>
      socket.on("message", (data) => {
        const { clientRequestId } = JSON.parse(String(data));
        if (clientRequestId && isTaken(clientRequestId)) tell({ type: "command_ack", clientRequestId, applied });
      });
    server.onSocket = answer;
  };

  it("waits under its own key, and says again all that was said", async () => {
    const reply = { ...message("reply", "k-3"), parentId: "root", alsoSendToChannel: true };
    // The reply's thread and its wish to appear in the channel too have to survive the queue.
    // Typing means nothing later on, so without a connection it is neither sent nor kept.
    const outcomes = [message("hello", "k-2"), reply, { type: "typing" }].map((command) =>
      pool.sendToChannel("general", command),
    );
    expect(outcomes.map(({ sent, queued }) => [sent, queued])).toEqual([
      [false, true],
      [false, true],
      [false, false],
    ]);
    acknowledgeAll();
    await connect();
    await clock.pass(second);
    expect(sent()).toEqual([message("hello", "k-2"), reply]);
    expect(getOfflineQueue()).toEqual([]);
  });

  it("goes out at a gentle pace and in order, and leaves the queue only on the engine's word", async () => {
    for (let index = 0; index < 20; index++) pool.sendToChannel("general", message(`text ${index}`, `k-${index}`));
    // The engine stays silent about one message in the middle, which therefore has to remain in
    // the queue although it was sent.
    acknowledgeAll((key) => key !== "k-7");
    await connect();
    expect(sent()).toHaveLength(1);
    await clock.pass(999);
    // One went out at once and four more within the first second, in the order of writing. The
    // engine acknowledged those five, so fifteen of the twenty are left.
    expect(sent()).toEqual(Array.from({ length: 5 }, (_, index) => message(`text ${index}`, `k-${index}`)));
    expect(getOfflineQueue()).toHaveLength(15);

    await clock.pass(2 * second);
    // Written while older messages are still waiting, so it has to line up behind them even though
    // the socket is open.
    pool.sendToChannel("general", message("written last", "k-last"));
    server.latest("general").socket.terminate();
    await clock.pass(second);
    // The new socket begins with the oldest message without an acknowledgement, and 0 to 6 are not
    // repeated.
    expect(server.latest("general").received[0]).toEqual(message("text 7", "k-7"));
    expect(getOfflineQueue().at(-1)).toMatchObject({ content: "written last" });
  });

  it("is not lost on a connection that has died unnoticed", async () => {
    await connect();
    server.answersPings = false;
    const first = server.latest("general");
    pool.sendToChannel("general", message("into the void", "k-1"));
    pool.sendToChannel("general", message("behind it", "k-2"));
    // The open socket got no such listener, so its messages stay unacknowledged. Only the one that
    // replaces it will answer.
    acknowledgeAll();
    server.answersPings = true;
    // The flag above would make this socket answer again as well. Without its listener it stays
    // dead while its successor is alive.
    first.socket.removeAllListeners("ping");
    await clock.pass(17 * second);
    expect(server.latest("general").received).toEqual([message("into the void", "k-1"), message("behind it", "k-2")]);
    expect(getOfflineQueue()).toEqual([]);
  });

  it.each([
    ["nothing", []],
    ["something short whose answer is still on its way", [{ type: "typing" }]],
  ])(
    "has the time that a long text needs on a slow line behind %s, and is not sent again meanwhile",
    async (_, before) => {
      await connect();
      server.answersPings = false;
      const { socket, received } = server.latest("general");
      // Answers a single ping, which shows that somebody is there. From then on the silence may be
      // due to the long text that is still under way.
      socket.once("ping", (data) => socket.pong(data));
      for (const command of before) pool.sendToChannel("general", command);
      // Gives the short command a turn of its own before the long text is written.
      await Promise.resolve();
      pool.sendToChannel("general", message("x".repeat(90_000), "k-1"));
      await clock.pass(190 * second);
      // A text of 90,000 characters gets more than 190 seconds, and it has gone out once in that
      // time. Ten seconds later the patience is over and a new socket opens.
      expect(server.sockets).toHaveLength(1);
      expect(received).toHaveLength(before.length + 1);
      await clock.pass(10 * second);
      expect(server.sockets).toHaveLength(2);
      // Where nobody answers at all, the connection has died.
      await clock.pass(17 * second);
      expect(server.sockets).toHaveLength(3);
    },
  );

  it("is a reaction, a deletion or a form too: they come again after a dead connection and another start, until the engine has them", async () => {
    await connect();
    // Nothing acknowledges these three before the line breaks, so all of them have to be kept. The
    // first two get a key from the pool, the form brings its own.
    pool.sendToChannel("general", { type: "react", messageId: "m1", emoji: "🌱" });
    pool.sendToChannel("general", { type: "message_delete", messageId: "m2" });
    pool.sendToChannel("general", { type: "block_submit", blockId: "b1", values: {}, clientRequestId: "k-1" });
    await clock.pass(0);
    server.latest("general").socket.terminate();
    await vi.waitFor(() => expect(pool.getConnectionStates()).toEqual({ general: "disconnected" }));
    // A reaction is kept even without a connection. The deletion below is not, because its author
    // learns at once that it failed and it must not happen later behind their back.
    pool.sendToChannel("general", { type: "unreact", messageId: "m1", emoji: "🌱" });
    // Its author is told that it was not sent.
    const dropped = pool.sendToChannel("general", { type: "message_delete", messageId: "m3" });
    expect(dropped).toEqual({ sent: false, queued: false });
    acknowledgeAll();
    pool.disconnectAll();
    // What survives has to come from the database, since the new pool has no memory of the old
    // one.
    pool = createWsManager(clock);
    await connect();
    const types = () => server.latest("general").received.map(({ type }) => type);
    // In the order in which they were given, and without the deletion of `m3`. Now the engine
    // acknowledges them, and the socket after this one receives nothing.
    expect(types()).toEqual(["react", "message_delete", "block_submit", "unreact"]);
    server.latest("general").socket.terminate();
    await clock.pass(second);
    expect(types()).toEqual([]);
  });

  it("is what steers agents, too: it comes again after a dead connection, but no stop for a turn that has ended", async () => {
    await connect();
    // Gives the channel a cursor, so that the next socket resumes. On a connection that begins
    // anew, `connected` would drop the waiting stops.
    server.latest("general").tell({ type: "typing", streamSeq: 1 });
    await clock.pass(0);
    const stop = (parentId: string | null, key: string) =>
      ({ type: "agent_stop", agentSlug: "almanac", parentId, clientRequestId: key }) as const;
    const received = () => server.latest("general").received;
    // The replay tells that the turn under `m1` has ended, which settles the stop `k-1`. The
    // replayed session update settles nothing: it may be older than the pause, so it can't be the
    // engine's answer to it.
    const answers = [
      { type: "agent_complete", agentSlug: "almanac", parentId: "m1", streamSeq: 2, replayed: true },
      { type: "session_updated", session: { id: "s1", status: "running" }, streamSeq: 3, replayed: true },
      { type: "replay_complete", streamSeq: 3 },
    ];
    pool.sendToChannel("general", stop("m1", "k-1"));
    pool.sendToChannel("general", stop(null, "k-2"));
    pool.sendToChannel("general", { type: "session_pause", sessionId: "s1" });
    server.latest("general").socket.terminate();
    server.onSocket = ({ tell }) => tell(...answers);
    await clock.pass(2 * second);
    // The pause was given last but arrives first, for stops are held back until the replay is
    // complete. `k-1` never comes, and `k-2` is for another turn that nothing has ended.
    expect(received()).toMatchObject([{ type: "session_pause", sessionId: "s1" }, stop(null, "k-2")]);

    // The same kind of frame, now live, is the engine's answer to the pause. With the
    // acknowledgement of `k-2` nothing is left for the third socket.
    const paused = { type: "session_updated", session: { id: "s1", status: "paused" }, streamSeq: 4 };
    server.latest("general").tell(paused, { type: "command_ack", clientRequestId: "k-2" });
    await clock.pass(0);
    server.onSocket = ({ tell }) => tell({ type: "replay_complete", streamSeq: 4 });
    server.latest("general").socket.terminate();
    await clock.pass(2 * second);
    expect([server.sockets.length, received()]).toEqual([3, []]);
  });

  it("waits for its own channel, not for another one that has the name by then", async () => {
    // Two channels with different ids that answer to the same slug, one after the other. A queued
    // message has to be tied to the id, or it would reach people it was not written for.
    const [former, next] = ["ch_1", "ch_2"].map((channelId) => () => ({ body: { ticket: "t", channelId } }));
    server.answerMint = former ?? server.answerMint;
    acknowledgeAll();
    await connect();
    // Keeps the pool from reconnecting while the first message is written, so that it is queued
    // under the id of the former channel.
    server.answerMint = () => ({ status: 503 });
    server.latest("general").socket.terminate();
    await clock.pass(0);
    pool.sendToChannel("general", message("between us", "k-1"));
    server.answerMint = next ?? server.answerMint;
    await clock.pass(minute);
    pool.sendToChannel("general", message("hello, all", "k-2"));
    await clock.pass(minute);
    // The message for the former channel stays with its author, marked as having lost its channel.
    // The one written after the change goes out although the older one is still there.
    expect(sent()).toEqual([message("hello, all", "k-2")]);
    expect(pool.unsentMessages("general")).toMatchObject([{ content: "between us", isChannelGone: true }]);
    expect(channelEvents()).toContainEqual({ slug: "general", type: "stranded" });
  });

  it("may have arrived when the line died before the engine's answer, and has not when the engine refused it", async () => {
    await connect();
    pool.sendToChannel("general", message("Is it in?", "k-1"));
    server.latest("general").socket.terminate();
    server.answerMint = () => ({ status: 403 });
    await clock.pass(0);
    pool.sendToChannel("general", message("Hello?", "k-2"));
    const unanswered = () => pool.unsentMessages("general").map(({ isUnanswered = false }) => isUnanswered);
    // The first went out on a live socket, so it may have arrived. The second was written after
    // the line had broken and can't have. Holding the first for its author doesn't make it any
    // more certain.
    expect(unanswered()).toEqual([true, false]);
    pool.holdMessage("general", "k-1");
    expect(unanswered()).toEqual([true, false]);
    pool.disconnectAll();
    pool = createWsManager(clock);
    server.answerMint = () => ({});
    acknowledgeAll(() => true, false);
    // The same key as before, so the engine can tell a repetition. Its refusal settles the
    // question: the message is not in the channel, and neither is the second.
    pool.sendToChannel("general", message("Is it in?", "k-1"));
    await connect();
    await clock.pass(second);
    expect(unanswered()).toEqual([false, false]);
  });

  it("holds up nothing when it is longer than the engine takes", async () => {
    // Put straight into the store, ahead of the other message. It has to be marked as refused
    // without being sent, or each connection would stumble over it and never reach `k-2`.
    queueMessage("k-1", "general", "x".repeat(961_000));
    pool.sendToChannel("general", message("Can somebody look?", "k-2"));
    acknowledgeAll();
    await connect();
    await clock.pass(minute);
    expect(sent()).toEqual([message("Can somebody look?", "k-2")]);
    expect(pool.unsentMessages("general")).toMatchObject([{ clientRequestId: "k-1", refused: true }]);
  });

  it("waits for its author once they were told that it was not sent", async () => {
    pool.sendToChannel("general", message("I quit", "k-1"));
    // Tells the pool that the author has been shown a failure. From then on sending it unasked
    // would be a surprise, so the later connection leaves it alone.
    pool.holdMessage("general", "k-1");
    acknowledgeAll();
    await connect();
    await clock.pass(minute);
    expect(sent()).toEqual([]);
    expect(pool.unsentMessages("general")).toMatchObject([{ refused: true }]);
  });

  it("is kept for its author when the engine refuses it, and sent again only when they say so", async () => {
    acknowledgeAll(() => true, false);
    await connect();
    pool.sendToChannel("general", message("too long", "k-1"));
    await clock.pass(0);
    // The acknowledgement says only that the message was refused; the error right after it gives
    // the reason. The second error belongs to something else and must not overwrite it.
    server.latest("general").tell({ type: "error", error: "Say less." }, { type: "error", error: "Something else." });
    await clock.pass(0);
    acknowledgeAll();
    server.latest("general").socket.terminate();
    await clock.pass(minute);
    // The new socket would accept the message, and still it isn't offered. Sending it again under
    // the same key is the author's decision, which makes the second delivery below.
    expect(sent()).toHaveLength(1);
    expect(getUnsentMessages("general")).toMatchObject([{ content: "too long", refused: true, refusal: "Say less." }]);
    pool.sendToChannel("general", message("too long", "k-1"));
    await clock.pass(minute);
    expect([sent().length, getOfflineQueue()]).toEqual([2, []]);
  });

  const picture = (fileName: string) => ({
    fileName,
    fileType: "image/png",
    fileSize: 1,
    content: "data:image/png;base64,eA==",
    width: 1,
    height: 1,
  });

  it("waits with its pictures, holds up what follows, and keeps for its author those that the engine does not take", async () => {
    // Each picture uses up its own list of answers. A 503 may pass, so `a.png` is tried again and
    // accepted; a 413 is final for `b.png`.
    const uploads: Record<string, (() => number)[]> = { "a.png": [() => 503, () => 200], "b.png": [() => 413] };
    server.answerUpload = ({ fileName }) => ({
      status: uploads[String(fileName)]?.shift()?.() ?? 200,
      body: { attachment: { id: `att_${fileName}` } },
    });
    pool.sendToChannel("general", message("Look", "k-1"), [picture("a.png"), picture("b.png")]);
    pool.sendToChannel("general", message("Nice?", "k-2"));
    acknowledgeAll();
    await connect();
    // The first upload has failed for now, so the text waits with it. The message behind it waits
    // too, because overtaking would change the order of the conversation.
    expect(sent()).toEqual([]);
    await clock.pass(5 * second);
    expect(sent()).toEqual([message("Look\n[attachment:att_a.png]", "k-1"), message("Nice?", "k-2")]);
    expect(channelEvents()).toContainEqual({
      slug: "general",
      type: "pictures_refused",
      clientRequestId: "k-1",
      pictures: [1],
      keptAs: expect.any(String),
    });
    // The text has gone out with the picture that was taken, so what is kept has an empty text and
    // the refused picture alone. `pictures: [1]` above is its place in the original message.
    const kept = { content: "", pictures: [picture("b.png")], refused: true };
    expect(pool.unsentMessages("general")).toMatchObject([kept]);
  });

  it("uploads no more of its pictures once somebody else has signed in, and the rest when its author is back", async () => {
    const uploads: unknown[] = [];
    const signIn = (id: string) => setAuth("user_data", JSON.stringify({ id }));
    server.answerUpload = ({ fileName }) => {
      // `push` gives the new length, so the users change during the answer to the first upload and
      // not again later. The pool is then in the middle of a message whose author has left.
      if (uploads.push(fileName) === 1) {
        pool.disconnectAll();
        signIn("ben");
        void init("ben's");
      }
      return { body: { attachment: { id: `att_${fileName}` } } };
    };
    acknowledgeAll();
    await connect();
    pool.sendToChannel("general", message("For us", "k-1"), [picture("a.png"), picture("b.png")]);
    await clock.pass(minute);
    // The channel is open for the second user as well, under the same slug. Still neither the
    // other picture nor the text may go out with their token.
    expect([uploads, sent()]).toEqual([["a.png"], []]);
    pool.disconnectAll();
    signIn("me");
    await connect();
    await clock.pass(second);
    // Back with its author the message is whole, with both attachments in the order of the
    // pictures.
    expect(sent()).toEqual([message("For us\n[attachment:att_a.png] [attachment:att_b.png]", "k-1")]);
  });

  it.each([
    ["are answered with an error", { status: 500 }],
    ["break off", null],
  ])("has failed for its author when its uploads %s, and lets the others go on long before", async (_, failure) => {
    const uploaded = { body: { attachment: { id: "att_1" } } };
    server.answerUpload = () => failure;
    acknowledgeAll();
    await connect();
    pool.sendToChannel("general", message("Look", "k-1"), [picture("a.png")]);
    for (const key of ["k-2", "k-3"]) pool.sendToChannel("general", message("Nice?", key));
    await clock.pass(5 * second);
    // The line is fine and only the uploads fail, so after a few seconds the two others may
    // overtake. `k-1` isn't given up yet at this point and is still being tried.
    expect(sent()).toEqual([message("Nice?", "k-2"), message("Nice?", "k-3")]);
    expect(pool.unsentMessages("general")).toMatchObject([{ clientRequestId: "k-1", refused: false }]);
    await clock.pass(minute);
    // The pages hear of the failure in the form of an acknowledgement that wasn't applied, just as
    // if the engine had refused the message.
    expect(channelEvents()).toContainEqual(expect.objectContaining({ clientRequestId: "k-1", applied: false }));
    expect(pool.unsentMessages("general")).toMatchObject([{ clientRequestId: "k-1", refused: true }]);
    server.answerUpload = () => uploaded;
    // Its author has read that it failed: no later connection sends it by itself.
    server.latest("general").socket.close(1001);
    await clock.pass(minute);
    expect([server.sockets.length, sent().length]).toEqual([2, 2]);
    // Sent again by its author under the same key, which clears the refusal and starts the upload
    // anew.
    pool.sendToChannel("general", message("Look", "k-1"), [picture("a.png")]);
    await clock.pass(second);
    expect(sent().at(-1)).toEqual(message("Look\n[attachment:att_1]", "k-1"));
  });

  it("keeps its place and has not failed while a dead line breaks its uploads off, however often", async () => {
    server.answerUpload = () => null;
    // Pings stay unanswered too, so the broken uploads are put down to the line and not to the
    // message. Neither message counts as failed after three minutes, and the second doesn't
    // overtake.
    server.answersPings = false;
    acknowledgeAll();
    await connect();
    pool.sendToChannel("general", message("Look", "k-1"), [picture("a.png")]);
    pool.sendToChannel("general", message("Nice?", "k-2"));
    await clock.pass(3 * minute);
    expect([sent(), pool.unsentMessages("general").map(({ refused }) => refused)]).toEqual([[], [false, false]]);
    server.answersPings = true;
    server.answerUpload = () => ({ body: { attachment: { id: "att_1" } } });
    await clock.pass(minute);
    expect(sent()).toEqual([message("Look\n[attachment:att_1]", "k-1"), message("Nice?", "k-2")]);
  });

  it("has failed for its author when the engine never answers, until they or the next connection send it again", async () => {
    await connect();
    pool.sendToChannel("general", message("Hello?", "k-1"));
    const isRefused = () => pool.unsentMessages("general").map(({ refused }) => refused);
    await clock.pass(minute);
    expect(isRefused()).toEqual([false]);
    // One minute without an answer is still patience, after three the message counts as failed.
    // The socket itself answered its pings all the time, so no reconnect has sent it again
    // meanwhile.
    await clock.pass(2 * minute);
    expect(isRefused()).toEqual([true]);
    const failure = { type: "command_ack", commandType: "channel.message", applied: false };
    expect(channelEvents()).toContainEqual({ slug: "general", clientRequestId: "k-1", ...failure });
    pool.sendToChannel("general", message("Hello?", "k-1"));
    expect(isRefused()).toEqual([false]);
    acknowledgeAll();
    // The open socket was made before `acknowledgeAll` and would stay silent. Its successor gets
    // the message again and answers.
    server.latest("general").socket.terminate();
    await clock.pass(second);
    expect(getOfflineQueue()).toEqual([]);
  });

  it("goes out once when it has no key, and only on a socket that is open", async () => {
    // This id isn't usable as a key, so the message is sent without one. No acknowledgement could
    // ever name it, and therefore it leaves the queue on being sent.
    queueMessage("not a key!", "general", "old text");
    await connect();
    await clock.pass(minute);
    expect(sent()).toEqual([{ type: "message", content: "old text" }]);
    expect(getOfflineQueue()).toEqual([]);
  });
});

describe("what the user hears of", () => {
  const from = (authorId: string, more: object = {}) => ({
    type: "message",
    authorId,
    authorName: "Ada",
    content: "Hi",
    ...more,
  });
  const titles = () => desk.notifications.map(({ title }) => title);

  it("hears of channels that somebody has added the user to, and of what was written there before", async () => {
    await connect("heard", "opened-by-a-page");
    server.latest("heard").tell(from("ada"));
    await clock.pass(0);
    // At once, a second notification of a channel would be left out in any case.
    vi.spyOn(systemClock, "now").mockReturnValue(systemClock.now() + minute);
    // One line of the engine's activity list, from which the pool learns what was written before
    // it had a socket in the channel.
    const row = (actor_id: string, summary: string, more: object = {}) => ({
      ...{ actor_id, actor_name: "Ada", actor_type: "user", summary, mentioned_user_ids: [], ...more },
    });
    server.channels.push({ slug: "quiet" }, { slug: "only-mentions" });
    setChannelMentionOnly("only-mentions", true);
    server.dms.push({ slug: "dm-ada", peer_name: "Ada" });
    // Newest first, and the choice depends on that. The user's own `Yes` is passed over, so a
    // normal channel shows `Are you there?`. A channel limited to mentions shows the newer of the
    // two that name the user, which is a thread reply.
    const newestFirst = [
      row("me", "Yes"),
      row("ada", "Are you there?"),
      row("ada", "@me look at this", { parent_id: "m1", mentioned_user_ids: ["me"] }),
      row("ada", "@me long ago", { mentioned_user_ids: ["me"] }),
    ];
    server.answerList = () => ({ body: { channels: server.channels, dms: server.dms, activities: newestFirst } });
    // `heard` has already notified through its socket, so its count of 3 brings nothing more, and
    // `quiet` has nothing unread. The other three get one notification each, two of them for
    // channels that had no socket before.
    await pool.meetChannels({ heard: 3, "opened-by-a-page": 1, quiet: 0, "only-mentions": 2, "dm-ada": 1 });
    await clock.pass(0);
    expect(Object.keys(pool.getConnectionStates())).toEqual([
      "heard",
      "opened-by-a-page",
      "quiet",
      "only-mentions",
      "dm-ada",
    ]);
    expect(desk.notifications).toMatchObject([
      { title: "Ada in #heard", body: "Hi" },
      { title: "Ada in #opened-by-a-page", body: "Are you there?" },
      { title: "Ada in #only-mentions (thread reply)", body: "@me look at this" },
      { title: "Ada", body: "Are you there?", tag: "channel-dm-ada" },
    ]);
  });

  it("counts messages of others, and is quiet about what was missed", async () => {
    await connect("news", "other");
    server
      .latest("news")
      .tell(
        from("ada", { replayed: true }),
        { type: "agent_complete", agentSlug: "scout", replayed: true },
        from("me"),
        from("ada", { authorType: "system" }),
        { type: "ask_user", requestId: "q1", agentSlug: "scout", replayed: true, payload: { title: "Which one?" } },
        { type: "ask_user", requestId: "q2", agentSlug: "clerk", replayed: true, payload: { title: "When?" } },
        { type: "ask_user_resolved", requestId: "q2", replayed: true },
        { type: "replay_complete", streamSeq: 9 },
        from("ada"),
      );
    // Frames that are no record or no JSON at all have to be passed over without harming the
    // socket or the counts.
    for (const text of ["null", "{", "[]"]) server.latest("news").socket.send(text);
    server.latest("other").tell({ type: "task_updated", task: { title: "Ship", status: "completed" } });
    await clock.pass(0);
    // Ada's two messages are the ones from another person, one replayed and one live. The replayed
    // one raises no notification: `Ada in #news` appears once below.
    expect(pool.getUnreadCounts()).toEqual({ news: 2 });
    // The question of `scout` is announced although it was missed, for it is still open at the end
    // of the replay. That of `clerk` was resolved within it. The titles are sorted because two
    // sockets deliver in no fixed order.
    expect(titles().toSorted()).toEqual([
      "#other — Task Completed",
      "Ada in #news",
      "⚠️ @scout needs your input — #news",
    ]);
    pool.markChannelRead("news");
    expect(pool.getUnreadCounts()).toEqual({});
  });

  it("counts nothing in the channel that the user looks at", async () => {
    await connect("general");
    // Shown, focused and with the channel active, the message counts as read. Hiding the window is
    // enough to make the next one count, although the active channel is still the same.
    window.show();
    window.focus();
    setActiveChannel("general");
    server.latest("general").tell(from("ada"));
    await clock.pass(0);
    expect(pool.getUnreadCounts()).toEqual({});
    window.hide();
    server.latest("general").tell(from("ada"));
    await clock.pass(0);
    expect(pool.getUnreadCounts()).toEqual({ general: 1 });
    setActiveChannel(null);
  });

  it("lets only an agent that was not demoted break through quiet hours", async () => {
    setAgentDemoted("clerk", true);
    await connect("a", "b");
    server.latest("a").tell({ type: "ask_user", agentSlug: "scout", urgent: false });
    server.latest("b").tell({ type: "ask_user", agentSlug: "clerk", urgent: true });
    await clock.pass(0);
    // The `urgent` field of the frames doesn't decide: `scout` breaks through with false, and the
    // demoted `clerk` gets an ordinary notification with true.
    expect(desk.notifications.map(({ tag }) => tag).toSorted()).toEqual(["channel-b", "urgent-a"]);
  });

  it("has the engine's counts read again at a reconnect, and once more when the missed frames are there", async () => {
    const onReconnect = vi.fn();
    pool.setUnreadHooks({ onReconnect });
    await connect();
    server.latest("general").tell({ type: "connected", streamSeq: 1 });
    await clock.pass(0);
    expect(onReconnect).not.toHaveBeenCalled();
    server.latest("general").socket.terminate();
    await clock.pass(second);
    // The new socket hasn't received a single frame yet, so opening it again is what sets off the
    // first call. The second follows `replay_complete`, when the missed frames have been counted
    // here as well.
    expect(onReconnect).toHaveBeenCalledTimes(1);
    server.latest("general").tell({ type: "replay_complete", streamSeq: 1 });
    await clock.pass(0);
    expect(onReconnect).toHaveBeenCalledTimes(2);
  });
});
