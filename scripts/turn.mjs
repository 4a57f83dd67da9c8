// One start after the other: two at once would write into each other's files. Needs no package, as it guards their coming.
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { connect, createServer } from "node:net";
import { join, relative } from "node:path";
import { setTimeout as delay } from "node:timers/promises";

/** Longer names of sockets are cut off; from the project's own folder, where npm runs, they are short. */
const addressOf = (folder, name) =>
  process.platform === "win32" ? `\\\\.\\pipe\\tamberlyn-${name}` : relative(process.cwd(), join(folder, name));

const answers = (address) =>
  new Promise((resolve) => {
    const socket = connect(address);
    socket.on("error", ({ code }) => resolve(!["ECONNREFUSED", "ENOENT"].includes(code)));
    socket.on("connect", () => resolve(true)).on("connect", () => socket.destroy());
  });

/** Whether another one has its turn, or is just asking for it. Removes what killed ones have left behind. */
async function isTaken(folder, own) {
  for (const name of readdirSync(folder)) {
    if (name === own) continue;
    if (await answers(addressOf(folder, name))) return true;
    rmSync(join(folder, name), { force: true });
  }
  return false;
}

/** Gives the way to end the turn, or null while another one has it. */
async function tryTurn(folder) {
  const name = randomUUID().slice(0, 8);
  const server = createServer((socket) => socket.on("error", () => {}).destroy()).unref();
  const end = () => {
    process.off("exit", end);
    server.close();
    rmSync(join(folder, name), { force: true });
  };
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    if (await isTaken(folder)) return null;
    // Whoever may enter the folder can ask there, another user than this one as well.
    const path = addressOf(folder, name);
    await once(server.listen({ path, readableAll: true, writableAll: true }), "listening");
    process.on("exit", end);
    if (process.platform === "win32") writeFileSync(join(folder, name), "");
    // Of two that ask at once, at least the later one sees the other here. Somebody may have found this socket before it
    // answered, and have removed it.
    if (!(await isTaken(folder, name)) && existsSync(join(folder, name))) return end;
    end();
    return null;
  } catch {
    // Where nobody can write, the others change nothing either.
    return end;
  }
}

/**
 * Waits until no other start is at work in this folder. Gives the way to let the next one go on. A turn is a socket that
 * answers, as the system ends that with its process. A process number would not do: a container that is started again, or a
 * computer, gives out the same ones.
 */
export async function takeTurn(folder) {
  for (let tries = 0; ; tries++) {
    const end = await tryTurn(folder);
    if (end) return end;
    if (tries === 1) console.log("Another start is not ready yet; this one waits for it.");
    // Those that wait come back at different moments.
    await delay(50 + Math.random() * 100);
  }
}
