// The local engine under `npm start`: one for each folder, and started again when it crashes.
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { request } from "node:https";
import { createServer } from "node:net";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { isRunning } from "./starter.mjs";

/** Each crash within a minute, and each start that fails, doubles the pause before the next one. */
const FIRST_PAUSE_MS = 100;
const LONGEST_PAUSE_MS = 30_000;
const CRASHES_COUNT_FOR_MS = 60_000;
const LOOK_EVERY_MS = 5_000;
/** How long a start may take to end whose npm has ended, on a busy machine. */
const LONGEST_END_MS = 30_000;

/** Whether the engine of this folder answers there: any other program may have taken its port, but has not its key. */
function answersWith(certificate, httpsUrl) {
  return new Promise((resolve) => {
    const options = { ca: certificate, signal: AbortSignal.timeout(2000) };
    request(`${httpsUrl}/api/health`, options, (answer) => {
      answer.resume();
      resolve(answer.statusCode === 200);
    })
      .on("error", () => resolve(false))
      .end();
  });
}

const isFree = (port) =>
  new Promise((resolve) => {
    const server = createServer();
    server.once("error", () => resolve(false));
    server.listen(port, "127.0.0.1", () => server.close(() => resolve(true)));
  });

const portsOf = ({ url, httpsUrl }) => [url, httpsUrl].map((address) => new URL(address).port);
const asArguments = ([http, https]) => ["--port", http, "--https-port", https];

/**
 * What a client needs to speak with the engine of this folder. It knows that by its key, so whoever listens at the port of
 * an engine that has crashed gets no credential.
 */
export function clientEnvironment(home, { url, httpsUrl }, { NODE_EXTRA_CA_CERTS: others } = process.env) {
  const { cert } = JSON.parse(readFileSync(join(home, "engine", "certificate.json"), "utf8"));
  const file = join(home, "engine-certificate.pem");
  // The first is the engine's. Its user may have to trust a company's as well.
  const isOther = others && others !== file && existsSync(others);
  const trusted = isOther ? `${cert}\n${readFileSync(others, "utf8")}` : cert;
  // Usually it stands there already, and then the folder may be one that can only be read.
  if (!existsSync(file) || readFileSync(file, "utf8") !== trusted) writeFileSync(file, trusted);
  return { QOR_ENGINE_URL: httpsUrl, QOR_ENGINE_PLAIN_URL: url, NODE_EXTRA_CA_CERTS: file };
}

/**
 * Gives the engine's address, and whether another start in this folder had it running already. One that has run here before
 * may still be starting then: the client starts beside it. `start` runs the program with the arguments that it gets;
 * `isEnding` says when its end is wanted, and `failed` is told that it did not start. `starters` are the processes with
 * which this start ends.
 */
export async function openEngine(home, { start, isEnding, failed, starters = [] }) {
  const data = join(home, "engine");
  const noteFile = join(home, "running.json");
  let crashes = [];
  const run = async (ports) => {
    const { child, ready } = start(["--data", data, ...ports]);
    const news = await ready;
    if (!news) return null;
    try {
      writeFileSync(noteFile, JSON.stringify({ ...news, start: process.pid, starters }), { mode: 0o600 });
    } catch {
      // On a full disk only the next start misses it.
    }
    child.once("exit", () => !isEnding() && void runAgain(news));
    return news;
  };
  // The client knows the address that it was started with, and no other.
  const runAgain = async (news) => {
    crashes = [...crashes.filter((at) => performance.now() - at < CRASHES_COUNT_FOR_MS), performance.now()];
    let pause = FIRST_PAUSE_MS * 2 ** (crashes.length - 1);
    for (let tries = 0; ; tries++) {
      await delay(Math.min(pause, LONGEST_PAUSE_MS));
      if (isEnding()) return;
      if (await run(asArguments(portsOf(news)))) break;
      // What ended it may go on for a while: no memory, no room, another program at its port.
      if (!tries && !isEnding()) console.log("The local engine has ended and can't start now. Tamberlyn tries again.");
      pause *= 2;
    }
    console.log("The local engine had ended by itself and runs again.");
  };
  // It belongs to another start, which may be ending already, while this one's client stays.
  const lookAfter = async (engine, cert) => {
    for (let wasSilent = false; ; ) {
      await delay(LOOK_EVERY_MS, undefined, { ref: false });
      if (isEnding()) return;
      const isSilent = !(await answersWith(cert, engine.httpsUrl));
      // The other start may just be bringing it back.
      if (isSilent && wasSilent && (await run(asArguments(portsOf(engine))))) return;
      wasSilent = isSilent;
    }
  };

  let last = null;
  try {
    const { url, httpsUrl, start: other, starters: others = [] } = JSON.parse(readFileSync(noteFile, "utf8"));
    const certificate = JSON.parse(readFileSync(join(data, "certificate.json"), "utf8"));
    const isThere = () => answersWith(certificate.cert, httpsUrl);
    if ((await isThere()) && !others.every(isRunning)) {
      // The other start has not noticed yet that it is over: its window would come to the front and go.
      const end = performance.now() + LONGEST_END_MS;
      while (isRunning(other) && performance.now() < end) await delay(100);
    }
    if (await isThere()) {
      void lookAfter({ url, httpsUrl }, certificate.cert);
      return { url, httpsUrl, wasRunning: true };
    }
    // The engine will replace any other, and its client has to begin with the new one.
    const { canServe } = await import("../dist/node/can-serve.js");
    if (canServe(certificate)) last = { url, httpsUrl };
  } catch {
    // Nothing has run here yet, or it left half a note.
  }

  if (last && (await Promise.all(portsOf(last).map(isFree))).every(Boolean)) {
    void run(asArguments(portsOf(last))).then((news) => news ?? failed());
    return { ...last, wasRunning: false };
  }
  const news = await run([]);
  if (!news) failed();
  return news && { ...news, wasRunning: false };
}
