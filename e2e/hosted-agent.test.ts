/*
 * Runs code sessions and a hosted agent from the client and checks that they end with the page,
 * with the client, or after the client was killed. The tests build on one another: the first binds
 * the project folder, and the last uses that binding again. Restarts keep the same data folder, so
 * the client finds its sign-in and its bound folder there. Started programs are found through
 * Linux's /proc, so those checks run on Linux alone.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { standInEnvironment } from "../scripts/claude-stand-in/environment.mjs";
import { askByPress, askHost, type Client, endAll, seesText, signIn, startClient } from "./client";
import { losesDrawn, pressDrawn } from "./drawn";
import { eventually } from "./stage";

/** Claude Code's place is taken by a program of ours; the engine speaks https, as programs that host agents want it. */
const folder = realpathSync(mkdtempSync(join(tmpdir(), "tamberlyn-code-")));
const project = join(folder, "home", "project");
let engine: RunningEngine;
let client: Client;
let env: Record<string, string>;

beforeAll(async () => {
  // The folder must exist before the picker opens, since the test chooses it there from the list.
  mkdirSync(project, { recursive: true });
  engine = await startEngine({ dataDir: join(folder, "engine"), quiet: true, agentSpeed: 100 });
  // Written before the client starts, because Node reads extra certificates when a process begins.
  writeFileSync(join(folder, "engine.pem"), engine.certificate);
  env = {
    HOME: join(folder, "home"),
    NODE_EXTRA_CA_CERTS: join(folder, "engine.pem"),
    ...standInEnvironment(join(folder, "claude")),
  };
  client = await startClient({ engineUrl: engine.httpsUrl, env });
  const admin = engine.people.find(({ role }) => role === "admin");
  await signIn(client.page, admin?.email ?? "", admin?.password ?? "");
  await seesText(client.page, "Channels");
});
afterAll(async () => {
  await endAll([client], engine, join(folder, "engine"));
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

async function bindProject(): Promise<string> {
  // Not awaited yet: the answer comes after the presses below, and waiting here would block them.
  const picking = askHost(client.page, "codeRootPick", "p1");
  await pressDrawn(client.page, "button", "▸ project");
  // The entry vanishes once the project folder itself is open. Pressing the next button earlier
  // could choose the folder above it.
  await losesDrawn(client.page, "button", "▸ project");
  await pressDrawn(client.page, "button", "Choose this folder");
  const answer = await picking;
  if (!answer.ok || !answer.root) throw new Error(JSON.stringify(answer));
  return answer.root.rootId;
}

test("a code session ends with the page that could show it", async () => {
  const rootId = await bindProject();
  const start = () => askByPress(client.page, "codeSessionStart", "p1", rootId, "hang");
  expect(await start()).toMatchObject({ ok: true, mode: "untrusted" });
  // The first session is still at work, so a second one is refused.
  expect(await start()).toEqual({ ok: false, code: "session-active" });
  await client.page.reload();
  // The old session needs a moment to end after the reload; until then a start may still be
  // refused, so it is tried again.
  await eventually(async () => expect(await start()).toMatchObject({ ok: true }));
});

test("an agent that is hosted here answers in its chat, and ends with the client", async () => {
  const launched = await askByPress(client.page, "agentLaunchHere", "agt_workbench", "--host", {
    persistSessions: true,
  });
  expect(launched).toEqual({ ok: true, pid: expect.any(Number) });
  const auth = await askHost(client.page, "getAuth");
  // Asks the engine directly with the client's own token, past the client's window. Without a
  // sign-in, the token is simply undefined and the request goes out all the same.
  const ask = () =>
    fetch(`${engine.url}/api/chat/workbench`, {
      method: "POST",
      headers: { Authorization: `Bearer ${Reflect.get(Object(auth), "token")}`, "Content-Type": "application/json" },
      body: JSON.stringify({ message: "What lies on the bench?" }),
    }).then((answer) => answer.text());
  // The launch reports a process number before the agent is necessarily ready to answer, hence the
  // repeated question.
  await eventually(async () => expect(await ask()).toContain("What lies on the bench?"));
  expect(await askHost(client.page, "agentLaunchStatus", "agt_workbench")).toMatchObject({ running: true });

  // Kept aside because the variable for the client is about to be replaced.
  const { dataFolder } = client;
  await client.stop();
  if (process.platform === "linux") await eventually(() => expect(left()).toEqual([]));
  client = await startClient({ engineUrl: engine.httpsUrl, env, dataFolder });
  expect(await askHost(client.page, "agentLaunchStatus", "agt_workbench")).toEqual({ running: false });
});

/** The programs that the client has started, known by the folder that each was given as its home. */
const left = () =>
  readdirSync("/proc").filter((pid) => {
    // A process can end between the listing and the reading, and some entries are no processes at
    // all. Both make the read throw and count as not ours.
    try {
      // Entries in environ end with a zero byte. Including it keeps a longer path that begins with
      // the same folder from matching.
      const isOurs = readFileSync(`/proc/${pid}/environ`, "utf8").includes(`HOME=${env.HOME}\0`);
      return isOurs && /launch-agent|claude-stand-in/.test(readFileSync(`/proc/${pid}/cmdline`, "utf8"));
    } catch {
      return false;
    }
  });

test.runIf(process.platform === "linux")("a client that is killed leaves nothing at work for long", async () => {
  // The folder was bound in the first test and is still known after the restart.
  const roots = await askHost(client.page, "codeRootList", "p1");
  const rootId = roots.ok ? (roots.roots[0]?.rootId ?? "") : "";
  expect(await askByPress(client.page, "codeSessionStart", "p1", rootId, "hang")).toMatchObject({ ok: true });
  expect(await askByPress(client.page, "agentLaunchHere", "agt_workbench", "--host")).toMatchObject({ ok: true });
  // One program for the code session and one for the agent. Seeing both first gives the empty list
  // at the end its meaning.
  await eventually(() => expect(left()).toHaveLength(2));
  const { dataFolder } = client;
  // This signal cannot be caught, so the client gets no chance to end its programs itself.
  await client.stop("SIGKILL");
  // The tool hears that nobody listens; the agent's program is ended by the next start.
  client = await startClient({ engineUrl: engine.httpsUrl, env, dataFolder });
  await eventually(() => expect(left()).toEqual([]));
});
