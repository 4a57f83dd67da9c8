/*
 * Checks reading, polling, the list and the availability probe. Reads and lists go to a fake
 * engine whose answers each test scripts, so status codes and headers pass through the real
 * request code. The polling tests need no engine: they hand in their own reads and an environment
 * whose timer runs only when the test calls it, which lets waits of up to a minute be compared as
 * numbers.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { afterAll, beforeEach, describe, expect, it } from "vitest";
import { startFakeEngine } from "../../../core/session/testing/fake-engine";
import { MISSION_ID, wireMission, wireRead } from "../testing/sample-mission";
import type { MissionReadResult, PollEnvironment } from ".";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Imported dynamically, since static imports would be evaluated before the engine's address is set
 * above. The type import at the top is erased and loads nothing.
 */
const { createMissionSources, pollMission, readMission, recentMissions, recordMissionRead } = await import(".");
const { probeMissionsAvailable } = await import("./probe-missions");
const { areMissionsAvailable, setMissionsAvailable } = await import("./missions-available");
afterAll(engine.stop);

/**
 * Swaps the first character of the sample id, so the ids differ in that place and charAt(0) is
 * enough to tell them apart below.
 */
const idOf = (digit: number) => MISSION_ID.replace(/^./, String(digit));
/**
 * Holds only what polling looks at, hence the cast. Recording such a read needs no more than its
 * ok.
 */
const good: MissionReadResult = { ok: true, data: { mission: { terminal: false } } } as MissionReadResult;

it.each([
  [404, {}, {}, ["not_found", false, null]],
  [410, {}, {}, ["gone", false, null]],
  [429, {}, { "Retry-After": " 7 " }, ["error", true, 7000]],
  [500, {}, { "Retry-After": "Wed, 21 Oct 2026 07:28:00 GMT" }, ["unreachable", true, null]],
  [502, {}, {}, ["error", false, null]],
  [502, { retryable: true }, {}, ["error", true, null]],
  [503, { code: "not_configured" }, {}, ["error", false, null]],
  [200, wireRead({ cwl_mission_id: idOf(9) }), {}, ["error", true, null]],
])("says what a read answered with %i means (%#)", async (status, json, headers, expected) => {
  engine.answer([{ status, json, headers }]);
  // The id is passed in capitals, yet the path and the id in a good answer are compared in the
  // sample's own spelling.
  const result = await readMission(MISSION_ID.toUpperCase());
  // A success would yield true here, which matches none of the expected lists.
  expect(result.ok || [result.failure, result.retryable, result.retryAfterMs]).toEqual(expected);
  expect(engine.requests[0]?.path).toBe(`/api/user/missions/${MISSION_ID}`);
});

describe("following a mission", () => {
  const waits: number[] = [];
  const scene = { visible: true, show: () => {}, tick: () => {} };
  const environment: PollEnvironment = {
    setTimer(run, ms) {
      scene.tick = run;
      // push gives the new length, so the first timer is 1 and each has its own number.
      return waits.push(ms);
    },
    clearTimer() {},
    isVisible: () => scene.visible,
    onVisible(listener) {
      scene.show = listener;
      return () => {};
    },
  };
  beforeEach(() => {
    waits.length = 0;
    scene.visible = true;
  });
  // Lets one timer turn pass, by which time the promise steps of an answered read have run.
  const settle = () => new Promise((done) => setTimeout(done));

  it("waits longer after each failure, as long as the engine asks, and never more than a minute", async () => {
    const failure: MissionReadResult = { ok: false, failure: "unreachable", retryable: true, retryAfterMs: null };
    // The first failure waits 5000. The second would wait 10,000, but the engine asks for 15,000.
    // The third is asked for 90,000 and is capped at 60,000. The good read sets the count back, so
    // 5000 follows. The fifth read gets the failure that is not retryable, which adds no wait.
    const results = [failure, { ...failure, retryAfterMs: 15_000 }, { ...failure, retryAfterMs: 90_000 }, good];
    const poller = pollMission(
      async () => results.shift() ?? { ...failure, retryable: false },
      () => {},
      environment,
    );
    for (const _ of [1, 2, 3, 4]) {
      await settle();
      scene.tick();
    }
    await settle();
    expect(waits).toEqual([5000, 15_000, 60_000, 5000]);
    poller.stop();
  });

  it("asks nothing while nobody sees the window", async () => {
    scene.visible = false;
    let reads = 0;
    const poller = pollMission(
      async () => {
        reads++;
        return good;
      },
      () => {},
      environment,
    );
    await settle();
    expect(reads).toBe(0);
    scene.visible = true;
    // The first tick only marked the read as due. Coming into view makes up for it at once,
    // without a timer.
    scene.show();
    await settle();
    expect(reads).toBe(1);
    poller.stop();
  });

  it("drops what a read brings that began before the wish for a new one", async () => {
    const answers: ((result: MissionReadResult) => void)[] = [];
    const heard: MissionReadResult[] = [];
    const read = () => new Promise<MissionReadResult>((answer) => answers.push(answer));
    const poller = pollMission(read, (result) => heard.push(result), environment);
    // The first read is still under way, so this starts no second one yet. Its answer is thrown
    // away when it comes, and only then does the next read begin. Had "gone" counted, polling
    // would have ended there.
    poller.refresh();
    answers[0]?.({ ok: false, failure: "gone", retryable: false, retryAfterMs: null });
    await settle();
    answers[1]?.(good);
    await settle();
    expect(heard).toEqual([good]);
    poller.stop();
  });
});

describe("without the engine's list", () => {
  it("shows the missions of this device, always in the same order", async () => {
    // Each record puts its id in front, so the stored order becomes 1, 2, 3, 4.
    for (const digit of [4, 3, 2, 1]) recordMissionRead(idOf(digit), good);
    engine.answer(({ path }) => {
      // Only the list request carries a query. Its failure sends the load to the stored ids, where
      // 410 drops a mission and 404 keeps it with a note.
      if (path.includes("?")) return { status: 500 };
      if (path.endsWith(idOf(2))) return { status: 410 };
      if (path.endsWith(idOf(3))) return { status: 404 };
      return { json: wireRead({ cwl_mission_id: path.split("/").pop() }) };
    });
    const load = async () => (await createMissionSources().load()).items.map(({ id, note }) => [id.charAt(0), note]);
    const shown = [
      ["1", null],
      ["3", "Not available"],
      ["4", null],
    ];
    // Loading twice shows that reading for the list does not count as looking at a mission, which
    // would move it to the front.
    expect([await load(), await load()]).toEqual([shown, shown]);
    expect(recentMissions()).not.toContain(idOf(2));
  });

  it.each([
    ["no network", "drop", [], true],
    ["a clear no", { status: 404 }, [], false],
    ["a clear no of each", { status: 404 }, [1, 2], false],
  ] as const)("offers missions as before unless there is a clear no: %s", async (_, answer, recent, stays) => {
    setMissionsAvailable(true);
    for (const digit of recent) recordMissionRead(idOf(digit), good);
    // The same answer goes to the list and to each mission, so a 404 is a no from both.
    engine.answer(() => answer);
    expect(await probeMissionsAvailable()).toBe(stays);
    expect(areMissionsAvailable()).toBe(stays);
  });
});

it("lists a mission once, and follows no endless cursor", async () => {
  // Two equal missions, one empty record and an overlong cursor have to come out as a single item
  // and no next page.
  engine.answer([{ json: { missions: [wireMission(), wireMission(), {}], next_cursor: "x".repeat(600) } }]);
  const page = await createMissionSources().load();
  expect(page).toMatchObject({ nextCursor: null, origin: "server", items: [{ id: MISSION_ID }] });
  expect(page.items).toHaveLength(1);
});
