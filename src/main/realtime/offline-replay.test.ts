/*
 * Drives the offline replay with a test clock and a scripted engine, and checks what is sent,
 * when, and what stays queued. Each test hands connect a queue and an answer function; connect
 * starts the replay, records the frames with their times, and feeds replies back through onFrame.
 * Sending begins on a timer, so nothing leaves until the test lets the clock pass. The queue array
 * is changed in place, so a second connect over the same array stands for the next socket.
 */
import { expect, it, vi } from "vitest";
import type { OfflineQueueRow } from "../store/local-store";
import { TestClock } from "../test-clock";
import { createOfflineReplay, type OfflineReplayOptions, type QueuedMessageFrame } from "./offline-replay";
import { isClientRequestId } from "./stream-cursor";

const row = (id: string, parent_id: string | null = null) => ({
  id,
  channel_slug: "general",
  content: `text of ${id}`,
  parent_id,
  created_at: 0,
});
const rows = (count: number) => Array.from({ length: count }, (_, index) => row(`k-${index}`));

type Answer = (frame: QueuedMessageFrame) => object | null;

/** A replay on one socket, over a queue that a later socket goes on with. */
function connect(queue: OfflineQueueRow[], answer: Answer, more: Partial<OfflineReplayOptions> = {}) {
  const clock = new TestClock();
  const begin = clock.now();
  const sent: { at: number; frame: QueuedMessageFrame }[] = [];
  const onGiveUp = vi.fn();
  const replay = createOfflineReplay({
    ...clock,
    getQueue: () => queue,
    remove: (id) =>
      queue.splice(
        queue.findIndex((queued) => queued.id === id),
        1,
      ),
    isValidId: isClientRequestId,
    transmit(frame) {
      sent.push({ at: clock.now() - begin, frame });
      const reply = answer(frame);
      // The reply comes after transmit has returned, as it would over a socket. A null reply
      // stands for an engine that stays silent.
      if (reply) queueMicrotask(() => replay.onFrame({ clientRequestId: frame.clientRequestId, ...reply }));
    },
    onGiveUp,
    ...more,
  });
  replay.start();
  return { clock, sent, replay, onGiveUp, keys: () => sent.map(({ frame }) => frame.clientRequestId) };
}

const acknowledge = () => ({ type: "command_ack" });

/** The engine's own limit: a burst, refilled by so many a second. */
function limited(burst: number, perSecond: number, now: () => number): Answer {
  // An allowance that refills with time. With a burst of 3 and 1 a second, sends 200 ms apart
  // leave 2, 1.2 and 0.4; the fourth finds 0.6, is refused and told to wait 1000 ms.
  let allowance = burst;
  let countedAt = now();
  return () => {
    allowance = Math.min(burst, allowance + ((now() - countedAt) / 1000) * perSecond);
    countedAt = now();
    if (allowance < 1) return { type: "error", code: "rate_limited", retryAfterMs: 1000 / perSecond };
    allowance--;
    return acknowledge();
  };
}

it("delivers a long queue without ever touching the engine's limit", async () => {
  const queue = rows(150);
  let answer: Answer = acknowledge;
  // The limit needs the clock that connect makes, so the answer is looked up at each send and
  // replaced below before the clock first moves.
  const { clock, sent, keys } = connect(queue, (frame) => answer(frame));
  answer = limited(100, 10, clock.now);
  await clock.pass(40_000);
  expect(queue).toEqual([]);
  expect(new Set(keys()).size).toBe(150);
  expect(sent).toHaveLength(150);
  // One frame each 200 ms gives sends at 0, 200, 400, 600 and 800 ms. That is 5 a second against a
  // refill of 10, and 150 messages take about 30 of the 40 seconds.
  expect(sent.filter(({ at }) => at < 1000)).toHaveLength(5);
});

it("tries refused messages again until a strict engine has taken them all", async () => {
  const queue = rows(12);
  let answer: Answer = acknowledge;
  // A refused send counts as an attempt too, so the higher limit leaves room for refusals.
  const { clock, sent } = connect(queue, (frame) => answer(frame), { maxAttempts: 50 });
  answer = limited(3, 1, clock.now);
  await clock.pass(60_000);
  expect(queue).toEqual([]);
  expect(sent.length).toBeGreaterThan(12);
});

it("keeps quiet for as long as the engine asks, then repeats the same key", async () => {
  const queue = rows(1);
  // The reason stands in `error` here and in `code` elsewhere; the replay accepts both. The pause
  // ends at 2000 ms, between the two looks at 1900 and 2300.
  const answers = [{ type: "error", error: "rate_limited", retryAfterMs: 2000 }, acknowledge()];
  const { clock, keys } = connect(queue, () => answers.shift() ?? null);
  await clock.pass(1900);
  expect([keys(), queue.length]).toEqual([["k-0"], 1]);
  await clock.pass(400);
  expect([keys(), queue.length]).toEqual([["k-0", "k-0"], 0]);
});

it.each<[string, Answer, number, string]>([
  ["is never answered", () => null, 3, "attempts"],
  ["is refused", () => ({ type: "error", code: "idempotency_conflict" }), 1, "idempotency_conflict"],
])("gives a message up for this connection when it %s", async (_, answer, sends, reason) => {
  const queue = [row("k", "root")];
  const { clock, sent, onGiveUp } = connect(queue, answer, { ackTimeoutMs: 1000, maxAttempts: 3 });
  await clock.pass(20_000);
  const frame = { type: "message", content: "text of k", parentId: "root", clientRequestId: "k" };
  expect(sent.map((send) => send.frame)).toEqual(Array(sends).fill(frame));
  expect(onGiveUp.mock.calls).toEqual([["k", reason]]);
  // Giving up only ends the sending on this socket: the row stays in the queue in both cases.
  expect(queue).toHaveLength(1);
});

it("does not give a message up while what was missed still comes in ahead of the answers", async () => {
  const { clock, replay, onGiveUp } = connect(rows(1), () => null, { ackTimeoutMs: 1000, maxAttempts: 3 });
  // Each replayed frame puts off giving up by another 1000 ms, and the next one comes after 900.
  // So the message is sent beyond its three attempts until these frames stop.
  for (let second = 0; second < 20; second++) {
    replay.onFrame({ type: "message", replayed: true });
    await clock.pass(900);
  }
  expect(onGiveUp).not.toHaveBeenCalled();
  await clock.pass(3000);
  expect(onGiveUp).toHaveBeenCalledWith("k-0", "attempts");
});

it("leaves what was not acknowledged to the next socket", async () => {
  const queue = rows(3);
  const { clock, replay, keys } = connect(queue, () => null);
  await clock.pass(300);
  replay.stop();
  // A stopped replay takes no acknowledgement, so even k-0, which was sent, stays queued for the
  // next socket.
  expect(replay.onFrame({ type: "command_ack", clientRequestId: "k-0" })).toBe(false);
  await clock.pass(60_000);
  expect([keys(), queue.length]).toEqual([["k-0"], 3]);
});

it("keeps the order of writing, whatever is refused for a while or written meanwhile", async () => {
  const queue = rows(4);
  // The second and third sends are both k-1: it is refused at 200 ms, tried again at 1100, and
  // then put off by a fifth of the 15-second timeout. The messages behind it wait all that time,
  // and so does the late one.
  const refusals = [null, "rate_limited", "idempotency_in_progress", null];
  const stored: unknown[] = [];
  const { clock, replay } = connect(queue, ({ clientRequestId }) => {
    const code = refusals.shift();
    if (code) return { type: "error", code, retryAfterMs: 900 };
    stored.push(clientRequestId);
    return acknowledge();
  });
  await clock.pass(300);
  replay.add(row("late"));
  await clock.pass(10_000);
  expect(stored).toEqual(["k-0", "k-1", "k-2", "k-3", "late"]);
  // Nothing else waits now, so add sends within the call itself and the clock need not pass.
  replay.add(row("now"));
  expect(stored.at(-1)).toBe("now");
});

it("does not hold everything up for a message that the engine never answers", async () => {
  const { clock, keys } = connect(rows(2), ({ clientRequestId }) => (clientRequestId === "k-0" ? null : acknowledge()));
  await clock.pass(31_000);
  // Two timeouts of a little over 15 seconds have to run out before k-0 stops holding up the rest.
  // Its third send still goes first, and k-1 follows at the next tick.
  expect(keys()).toEqual(["k-0", "k-0", "k-0", "k-1"]);
});

const picture = { fileName: "a.png", fileType: "image/png", fileSize: 1, content: "", width: 1, height: 1 };

it("does not send what its author takes back while its pictures are on their way", async () => {
  const { clock, replay, keys } = connect([{ ...row("look"), pictures: [picture] }, row("nice")], acknowledge, {
    // The row comes back without `pictures`, which is what makes the replay send it and not upload
    // it again. Here the entry is gone by then, so the result is dropped.
    async upload({ pictures: _, ...message }) {
      replay.drop("look");
      return message;
    },
  });
  await clock.pass(1000);
  expect(keys()).toEqual(["nice"]);
});

it("uploads pictures again, ever less often, and lets them hold up only for two tries what was written after them", async () => {
  const uploads: number[] = [];
  const { clock, sent, keys } = connect([{ ...row("look"), pictures: [picture] }, row("nice")], acknowledge, {
    async upload({ pictures: _, ...message }) {
      // `begin` is set only after connect, which works because no upload starts before the clock
      // passes.
      uploads.push(clock.now() - begin);
      if (uploads.length <= 4) throw new Error("the upload broke off");
      return message;
    },
  });
  const begin = clock.now();
  await clock.pass(60_000);
  // The waits after a failure are 3, 6, 12 and 24 seconds. The failure at 21 seconds is not the
  // last, since uploads may go on failing until about 30 seconds after the first began.
  expect(uploads.map((at) => Math.round(at / 1000))).toEqual([0, 3, 9, 21, 45]);
  expect(keys()).toEqual(["nice", "look"]);
  expect(sent[0]?.at).toBeLessThan(4000);
});

it("lets an author know after two minutes that nobody answers the upload of their picture", async () => {
  const { clock, onGiveUp } = connect([{ ...row("look"), pictures: [picture] }], acknowledge, {
    upload: () => new Promise((_, reject) => clock.setTimer(() => reject(new Error("no answer")), 60_000)),
  });
  // The first upload fails at 60 seconds, but one failure is not enough to give up. The second
  // starts at 63 and fails at 123, past the 30-second mark, which ends it.
  await clock.pass(65_000);
  expect(onGiveUp).not.toHaveBeenCalled();
  await clock.pass(60_000);
  expect(onGiveUp.mock.calls).toEqual([["look", "uploads"]]);
});

it("waits for large pictures on their way, but not for ever", async () => {
  // A million bytes at 50 a millisecond add 20 seconds to the 30 of two timeouts, so the later
  // message is held up until 50 seconds: not yet at 45, but sent by 55.
  const large = { ...picture, fileSize: 1_000_000 };
  const { clock, keys } = connect([{ ...row("look"), pictures: [large] }, row("nice")], acknowledge, {
    upload: () => new Promise(() => {}),
  });
  await clock.pass(45_000);
  expect(keys()).toEqual([]);
  await clock.pass(10_000);
  expect(keys()).toEqual(["nice"]);
});

it("sends a message without a usable key once, and only then forgets it", async () => {
  const queue = [row("not a key!"), row("k")];
  // Raising inside transmit skips the removal, so even the message without a usable key stays for
  // the next connection.
  const broken = connect(queue, () => {
    throw new Error("the socket is not open");
  });
  await broken.clock.pass(5000);
  expect(queue).toHaveLength(2);
  const { clock, sent } = connect(queue, () => null);
  await clock.pass(5000);
  expect(sent.map(({ frame }) => frame)).toEqual([
    { type: "message", content: "text of not a key!" },
    { type: "message", content: "text of k", clientRequestId: "k" },
  ]);
  expect(queue).toMatchObject([{ id: "k" }]);
});

it("goes on when a message that is out cannot be taken off the queue", async () => {
  // The entry is dropped before the send, so a failed removal neither repeats the message on this
  // socket nor stops the one behind it.
  const remove = () => {
    throw new Error("the disk is full");
  };
  const { clock, sent } = connect([row("not a key!"), row("k")], () => null, { remove });
  await clock.pass(5000);
  expect(sent).toHaveLength(2);
});
