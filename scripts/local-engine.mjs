// The local engine under `npm start`: one for each folder, and started again when it crashes.
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { request } from "node:https";
import { join } from "node:path";

const CRASHES_BORNE = 3;
const CRASHES_WITHIN_MS = 60_000;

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

/** The certificate in a file of its own, as programs want it that are to trust the engine. */
export function certificateFileOf(home) {
  const { cert } = JSON.parse(readFileSync(join(home, "engine", "certificate.json"), "utf8"));
  const file = join(home, "engine-certificate.pem");
  writeFileSync(file, cert);
  return file;
}

/**
 * Gives the engine's address, and whether another start in this folder had it running already. `start` runs the program
 * with the arguments that it gets; `isEnding` says when its end is wanted.
 */
export async function openEngine(home, { start, isEnding }) {
  const data = join(home, "engine");
  const noteFile = join(home, "running.json");
  try {
    const { url, httpsUrl } = JSON.parse(readFileSync(noteFile, "utf8"));
    const { cert } = JSON.parse(readFileSync(join(data, "certificate.json"), "utf8"));
    if (await answersWith(cert, httpsUrl)) return { url, httpsUrl, wasRunning: true };
  } catch {
    // Nothing has run here yet, or it left half a note.
  }

  let crashes = [];
  const run = async (ports) => {
    const { child, ready } = start(["--data", data, ...ports]);
    const news = await ready;
    if (!news) return null;
    writeFileSync(noteFile, JSON.stringify(news), { mode: 0o600 });
    child.once("exit", () => {
      rmSync(noteFile, { force: true });
      if (!isEnding()) void runAgain(news);
    });
    return news;
  };
  // The client knows the address that it was started with, and no other.
  const runAgain = async ({ url, httpsUrl }) => {
    crashes = [...crashes.filter((at) => performance.now() - at < CRASHES_WITHIN_MS), performance.now()];
    const ports = ["--port", new URL(url).port, "--https-port", new URL(httpsUrl).port];
    const isBack = crashes.length <= CRASHES_BORNE && (await run(ports));
    if (isBack) console.log("The local engine had ended by itself and runs again.");
    else if (!isEnding())
      console.log("The local engine has ended. End the client and start it again to bring it back.");
  };
  const news = await run([]);
  return news && { ...news, wasRunning: false };
}
