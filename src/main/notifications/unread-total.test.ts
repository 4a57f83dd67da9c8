/*
 * Runs the unread counter against a fake engine whose answers the tests release by hand, so that
 * reads, new messages and further requests can fall between a question and its answer. The `scene`
 * object holds the clock, the socket counts, the requests and the reported channels, and tests
 * change it between steps. The last test feeds bodies straight to `parseServerCounts`.
 */
import { expect, it } from "vitest";
import type { UnreadCounts } from "../../shared/bridge";
import { createTrayUnread, parseServerCounts } from "./unread-total";

/** A counter whose engine answers when the test says so. */
function counter(auth: { token: string; base: string } | null = { token: "jwt", base: "https://engine" }) {
  const scene = {
    time: 0,
    added: [] as UnreadCounts[],
    local: {} as UnreadCounts,
    requests: [] as {
      url: string;
      authorization: string | null;
      answer(unreads: UnreadCounts, status?: number): Promise<void>;
    }[],
  };
  const unread = createTrayUnread({
    now: () => scene.time,
    getAuth: () => auth,
    getLocalCounts: () => scene.local,
    onNewChannels: (unreads) => scene.added.push(unreads),
    // The promise stays open until the test calls `answer`, which is how a request can be kept in
    // flight while other things happen.
    request: (url, { headers }) =>
      new Promise((resolve) => {
        const answer = async (unreads: UnreadCounts, status = 200) => {
          resolve(Response.json({ unreads }, { status }));
          // A timer turn lets the counter finish reading the body and start a follow-up request
          // before the test goes on.
          await new Promise((done) => setTimeout(done));
        };
        scene.requests.push({ url, authorization: new Headers(headers).get("authorization"), answer });
      }),
  });
  // Looks up the newest request at the moment of the call; an older one must be kept by the test
  // itself, as `crossing` is below.
  const answer = (unreads: UnreadCounts, status?: number) => scene.requests.at(-1)?.answer(unreads, status);
  return Object.assign(scene, { unread, answer });
}

it("tells of channels that an earlier answer did not name, and of none after a sign-in", async () => {
  const scene = counter();
  const { unread } = scene;
  const ask = async (unreads: UnreadCounts) => {
    const refreshed = unread.refresh({ force: true });
    await scene.answer(unreads);
    await refreshed;
  };
  await ask({ a: 1 });
  await ask({ a: 1, b: 2, c: 0 });
  await ask({ a: 2, b: 2, c: 1 });
  // Without this, the next answer would add nothing, since `a` was named before. The answer before
  // it reported nothing either: `c` had been named already, with a count of 0.
  unread.forget("a");
  await ask({ a: 3, b: 2, c: 1 });
  // After a reset there is no earlier answer to compare with, so `x` goes unreported.
  unread.reset();
  await ask({ x: 4 });
  expect(scene.added).toEqual([{ b: 2, c: 0 }, { a: 3 }]);
});

it("takes the engine's counts and adds what came after them", async () => {
  const scene = counter();
  const { unread } = scene;
  scene.local = { a: 1 };
  expect(unread.total()).toBe(1);
  const refreshed = unread.refresh();
  await scene.answer({ a: 2, b: 1 });
  expect(await refreshed).toBe(true);
  expect(scene.requests).toMatchObject([
    { url: "https://engine/api/channels/me/channel-unreads", authorization: "Bearer jwt" },
  ]);
  // The local 1 was there when the engine was asked, so it is the baseline and adds nothing: 2 + 1
  // = 3.
  expect(unread.total()).toBe(3);
  scene.local = { a: 2 };
  // One message beyond the baseline of 1 raises `a` from 2 to 3.
  expect(unread.counts()).toEqual({ a: 3, b: 1 });
  void unread.refresh({ force: true });
  await scene.answer({ a: 3, b: 1 });
  expect(unread.total()).toBe(4);
  void unread.refresh({ force: true });
  await scene.answer({}, 500);
  // A failed answer changes neither the counts nor the baseline.
  expect(unread.total()).toBe(4);
  void unread.refresh({ force: true });
  await scene.answer({});
  expect(unread.total()).toBe(0);
  unread.reset();
  // Without engine counts only the local ones are left, here `a: 2`.
  expect(unread.total()).toBe(2);
});

it("shows the first message after a read that an answer crossed", async () => {
  const scene = counter();
  scene.local = { a: 3 };
  void scene.unread.refresh();
  await scene.answer({ a: 3 });
  void scene.unread.refresh({ force: true });
  const crossing = scene.requests.at(-1);
  scene.local = {};
  // A request is in flight, so this sends none yet; it removes `a` from counts and baseline and
  // makes the crossing answer outdated.
  void scene.unread.markRead("a");
  expect(scene.unread.total()).toBe(0);
  await crossing?.answer({ a: 3 });
  expect(scene.unread.total()).toBe(0);
  scene.local = { a: 1 };
  // Had the baseline of 3 survived the read, this message would be taken as already counted and
  // the total would stay 0.
  expect(scene.unread.total()).toBe(1);
});

it("counts missed messages once, although the engine was asked before they were replayed", async () => {
  const scene = counter();
  void scene.unread.refresh({ force: true });
  scene.local = { a: 5 };
  for (const _ of [1, 2, 3]) void scene.unread.refresh({ force: true });
  // The first question went out with an empty baseline, so this answer alone would give 5 + 5 =
  // 10. The follow-up starts with a baseline of 5 and corrects that; the three forced calls share
  // it.
  await scene.answer({ a: 5 });
  expect(scene.requests).toHaveLength(2);
  await scene.answer({ a: 5 });
  expect([scene.unread.total(), scene.requests.length]).toEqual([5, 2]);
});

it("asks no more than once a second by itself, and never without a session", async () => {
  const scene = counter();
  void scene.unread.refresh();
  await scene.answer({});
  // The gap is counted from the start of the last request, at 0: 999 is still too early, 1000 is
  // enough.
  scene.time = 999;
  expect(await scene.unread.refresh()).toBe(false);
  scene.time = 1000;
  void scene.unread.refresh();
  expect(scene.requests).toHaveLength(2);

  const signedOut = counter(null);
  signedOut.local = { a: 1 };
  expect(await signedOut.unread.refresh({ force: true })).toBe(false);
  expect([signedOut.requests, signedOut.unread.total()]).toEqual([[], 1]);
});

// The mark lifts `a` from 0 to 1 but leaves `b` at 2. Fractions are rounded down, so 0.5 becomes 0
// and is dropped like negative and non-finite values.
it.each([
  [
    { unreads: { a: 0, b: 2 }, markedUnread: { a: {}, b: {} } },
    { a: 1, b: 2 },
  ],
  [{ unreads: { a: "3", b: 1.9, c: -1, d: 0.5, e: "many", f: Number.POSITIVE_INFINITY } }, { a: 3, b: 1 }],
  [null, {}],
  [{ unreads: 7 }, {}],
])("reads %j as %j", (body, counts) => {
  expect(parseServerCounts(body)).toEqual(counts);
});
