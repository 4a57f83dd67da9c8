/*
 * Puts two clients and an engine, each in a process of its own, through cut connections and
 * restarts while messages are written at random, then checks what is left. The clients reach the
 * engine through the weather's port; sign-in, history and read marks go to the engine directly.
 * Once the writing stops, the test waits until nothing is missing, asks the running engine for the
 * unread counts, kills it and compares its database with what both people wrote and saw.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import Database from "better-sqlite3";
import { expect, onTestFinished, test } from "vitest";
import { freePort } from "./client";
import { StormPerson, shown } from "./storm-person";
import { buildPrograms, isRecord, type Program, startProgram } from "./storm-program";
import { startWeather } from "./storm-weather";

/** STORM_MINUTES asks for a longer storm, and for one in real time; the short one lets the time of all who take part run faster. */
const minutes = Number(process.env.STORM_MINUTES ?? 0);
/**
 * Without STORM_MINUTES the clients' timers and the pauses here run five times faster: pause(10)
 * takes 2 real seconds.
 */
const speed = minutes ? 1 : 5;
const pause = (seconds: number) => delay((seconds * 1000) / speed);
/**
 * Real milliseconds, not divided by the speed. In the short storm the pauses of one round of six
 * troubles add up to 16.6 s (six of 2 s, three restarts of 1 s, a refusal of 1.6 s), which leaves
 * 5.4 s for the engine to start twice.
 */
const stormMs = minutes ? minutes * 60_000 : 22_000;
const calmMs = minutes ? 180_000 : 90_000;

const names = ["ada", "ben"];
const channels = Array.from({ length: 10 }, (_, index) => `storm-${index}`);
const people = names.map((name) => ({ name, email: `${name}@storm.example`, password: "thunder and lightning" }));
const any = <T>(list: T[]): T => {
  const one = list[Math.floor(Math.random() * list.length)];
  if (one === undefined) throw new Error("nothing to choose from");
  return one;
};

test(
  "after the worst of connections every message is there once, in one order, and every count is right",
  async () => {
    const dataDir = mkdtempSync(join(tmpdir(), "tamberlyn-storm-engine-"));
    const port = await freePort();
    const engineUrl = `http://127.0.0.1:${port}`;
    let engine: Program | null = null;
    const startEngine = async () => {
      // The same folder and port at each start: a restarted engine finds its database again, and
      // the weather goes on connecting to the same place.
      const started = startProgram("storm-engine", {
        dataDir,
        port,
        extra: { people, channels: channels.map((name) => ({ name })) },
      });
      // Set before the engine is ready, so that killEngine also reaches one that is still
      // starting.
      engine = started;
      await new Promise((resolve, reject) => {
        started.process.once("message", resolve);
        // Stays attached after the start; when the engine is killed later, the promise is long
        // settled and the rejection has no effect.
        started.process.once("exit", () => reject(new Error(`the engine did not start: ${started.output()}`)));
      });
    };
    const killEngine = async () => engine?.kill();
    await buildPrograms();
    await startEngine();
    const weather = await startWeather(port);
    const crowd = await Promise.all(
      people.map(async ({ name, ...account }) => {
        const { token, user } = await signIn(engineUrl, account);
        return new StormPerson(name, { engineUrl: weather.url, token, user, speed }, engineUrl);
      }),
    );
    // Registered before the clients are opened, so that their processes and folders go away even
    // if the test fails halfway.
    onTestFinished(async () => {
      await Promise.all([...crowd.map((person) => person.leave()), killEngine()]);
      weather.stop();
      rmSync(dataDir, { recursive: true, force: true });
    });
    for (const person of crowd) person.open();

    // Every 8 ms in the short storm, 40 ms in a real one. A person whose client is down writes
    // nothing, so nothing is added to what was sent.
    const talk = setInterval(() => any(crowd).write(any(channels)), 40 / speed);
    const glances = setInterval(() => void any(crowd).read(any(channels)), 7500 / speed);
    const restart = async (end: () => Promise<unknown>, begin: () => unknown) => {
      await end();
      await pause(5);
      await begin();
    };
    // Taken in this order, round after round, so each kind of trouble gets its turn; only the
    // victim and the status are left to chance.
    const troubles = [
      async () => weather.cut(),
      () => restart(killEngine, startEngine),
      async () => weather.deaden(),
      async () => {
        weather.refuseWith(any([429, 503]));
        await pause(8);
        weather.refuseWith(null);
      },
      () => {
        const unlucky = any(crowd);
        return restart(unlucky.kill, () => unlucky.open());
      },
      async () => {
        weather.cut();
        await restart(killEngine, startEngine);
      },
    ];
    const end = Date.now() + stormMs;
    for (let next = 0; Date.now() < end; next++) {
      await pause(10);
      await troubles[next % troubles.length]?.();
    }
    clearInterval(talk);
    clearInterval(glances);

    const sent = crowd.flatMap((person) => person.sent);
    // Unconfirmed messages plus those not yet shown, over both people: with 600 sent, somebody who
    // shows 598 and waits for one confirmation adds 3.
    const missing = () =>
      crowd.reduce((sum, person) => sum + person.waiting + Math.max(0, sent.length - countShown(person)), 0);
    // A slow machine may take its time, as long as it gets on.
    for (let before = missing(); before > 0; before = missing())
      await expect.poll(missing, { timeout: calmMs }).toBeLessThan(before);
    expect(crowd.map(countShown)).toEqual([sent.length, sent.length]);
    // Asked while the engine still runs; the database is opened only after the kill.
    const right = await Promise.all(crowd.map((person) => person.rightCounts()));
    await expect.poll(() => Promise.all(crowd.map((person) => person.counts()))).toEqual(right);
    await killEngine();

    const [ada, ben] = crowd;
    const stored = new Database(join(dataDir, "engine.db"));
    onTestFinished(() => void stored.close());
    expect(sent.length).toBeGreaterThan(500);
    expect(crowd.map(({ faults }) => faults)).toEqual([[], []]);
    for (const { log } of crowd) expect(log).not.toContain("event failed");
    for (const slug of channels) {
      const inOrder = stored
        .prepare<[string], { content: string }>(
          "SELECT content FROM messages WHERE channel_id = (SELECT id FROM channels WHERE slug = ?) ORDER BY created_at",
        )
        .all(slug)
        .map(({ content }) => content);
      // The space after the name belongs to the prefix that each message was written with. Equal
      // lists mean that nothing was lost, stored twice or put out of its turn.
      for (const { name, sent: written } of crowd)
        expect(inOrder.filter((content) => content.startsWith(`${name} `))).toEqual(
          written.filter((message) => message.slug === slug).map(({ content }) => content),
        );
      expect(ada && shown(ada, slug)).toEqual(inOrder);
      expect(ben && shown(ben, slug)).toEqual(inOrder);
    }
    // Counts what others wrote after the person's last reading. A channel with none yields no row,
    // just as rightCounts drops zeros, so the two can be compared as they are.
    const unread = stored.prepare<[string], { slug: string; count: number }>(
      `SELECT c.slug, count(*) AS count FROM members m
       JOIN channels c ON c.id = m.channel_id
       JOIN messages x ON x.channel_id = c.id AND x.created_at > m.last_read_at AND x.author_id <> m.member_id
     WHERE m.member_id = (SELECT id FROM users WHERE name = ?) GROUP BY c.slug`,
    );
    for (const [index, { name }] of people.entries())
      expect(right[index]).toEqual(Object.fromEntries(unread.all(name).map(({ slug, count }) => [slug, count])));
  },
  stormMs + 5 * calmMs,
);

/**
 * Messages are kept by id, so one that arrives both from the history and as a frame counts once.
 */
const countShown = ({ seen }: StormPerson) => [...seen.values()].reduce((sum, { size }) => sum + size, 0);

async function signIn(url: string, account: object) {
  const response = await fetch(`${url}/api/auth/login`, { method: "POST", body: JSON.stringify(account) });
  const body: unknown = await response.json();
  if (!isRecord(body) || typeof body.token !== "string" || !isRecord(body.user)) throw new Error("no session");
  return { token: body.token, user: body.user };
}
