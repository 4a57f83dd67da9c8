import { mkdirSync, statSync } from "node:fs";
import { join } from "node:path";
import type { AgentMind } from "./agents/agent-mind";
import { builtInMind } from "./agents/built-in-mind";
import type { MessengerKey } from "./bridges/bridges";
import { createApi } from "./core/api";
import { readCertificate } from "./core/certificate";
import { forgetWhatGoes } from "./core/once";
import { matchesPassword } from "./core/passwords";
import { createApp, type Listener, listen } from "./core/server";
import { Sockets } from "./core/sockets";
import { DamagedDatabase } from "./core/store";
import { Engine } from "./engine";
import type { ExternalAgentSettings } from "./external-agents/external-agents";
import { registerFamilies } from "./families";
import { type OutsideTool, startOutsideTools, type ToolPorts } from "./outside/outside-tools";
import { fillWorkspace } from "./sample/fill-workspace";
import { addWorkspace, type ExtraWorkspace } from "./sample/test-workspace";

export interface EngineOptions {
  dataDir: string;
  /** 0 takes any free one. */
  port?: number;
  httpsPort?: number;
  /** How many times faster than life agents write and work; tests use a high number. */
  agentSpeed?: number;
  /** What answers in the agents' names, unless it is the built-in one. */
  mind?: AgentMind;
  /** An engine without the sample workspace. */
  isEmpty?: boolean;
  extra?: ExtraWorkspace;
  /** Origins on this machine that connectors may call, such as stand-ins for outside services. */
  letThrough?: string[];
  externalAgents?: Partial<ExternalAgentSettings>;
  /** Milliseconds by which the clock of all that is scheduled is ahead, as if the engine had been off for so long. */
  clockAhead?: number;
  /** How long a conversation stays open for the reply of an agent on somebody's machine. */
  hostPatienceMs?: number;
  /** Also starts stand-ins of the tools that the client works with, each at a port of its own; 0 takes any free one. */
  tools?: ToolPorts;
  /** Where Telegram and Slack are, when it is not their stand-ins. */
  messengers?: { [Messenger in MessengerKey]?: string };
  /** Does not print where it listens and who can sign in. */
  quiet?: boolean;
}

export interface RunningEngine {
  url: string;
  httpsUrl: string;
  /** What a program must trust to speak https with this engine. */
  certificate: string;
  /** Who can sign in with a password that is known. */
  people: { email: string; password: string; name: string; role: string }[];
  adminSecret: string;
  /** Where the stand-ins of the embedded tools are. */
  tools: { [Tool in OutsideTool]?: string };
  /** Lets time pass for all that is scheduled, as far as tests want. */
  passTime(ms: number): Promise<void>;
  close(): Promise<void>;
}

/** The certificate is made once the first start has filled the database: an empty one beside it has lost everything. */
function refuseEmptied(folder: string): void {
  const sizeOf = (name: string) => statSync(join(folder, name), { throwIfNoEntry: false })?.size;
  if (sizeOf("engine.db") === 0 && sizeOf("certificate.json")) throw new DamagedDatabase();
}

export async function startEngine(options: EngineOptions): Promise<RunningEngine> {
  mkdirSync(options.dataDir, { recursive: true, mode: 0o700 });
  refuseEmptied(options.dataDir);
  const { dataDir, mind = builtInMind, agentSpeed = 1, letThrough, clockAhead, hostPatienceMs } = options;
  const engine = new Engine(dataDir, mind, agentSpeed, letThrough, clockAhead, hostPatienceMs);
  Object.assign(engine.externalAgents.settings, options.externalAgents);
  const listeners: Listener[] = [];
  try {
    if (!options.isEmpty) await fillWorkspace(engine);
    if (options.extra) await addWorkspace(engine, options.extra);
    engine.turns.endInterrupted();
    engine.missions.work.begin();
    engine.scheduledTasks.endInterrupted();
    engine.flowRuns.resume();

    const app = createApp();
    forgetWhatGoes(app, engine.keys);
    const sockets = new Sockets();
    registerFamilies(createApi(app, engine), sockets, engine);
    await app.ready();

    const http = await listen(app, sockets.upgrade, options.port ?? 0);
    listeners.push(http);
    engine.addresses.http = `http://127.0.0.1:${http.port}`;
    const certificate = readCertificate(options.dataDir);
    const https = await listen(app, sockets.upgrade, options.httpsPort ?? 0, certificate);
    listeners.push(https);
    engine.addresses.https = `https://127.0.0.1:${https.port}`;

    const outside = options.tools ? await startOutsideTools(engine, options.tools, certificate) : null;
    void engine.bridges.begin({ ...outside?.urls, ...options.messengers });
    engine.chores.resume();
    engine.connectors.resume();
    engine.externalAgents.deliveries.resume();
    engine.scheduler.start();

    const running: RunningEngine = {
      url: engine.addresses.http,
      httpsUrl: engine.addresses.https,
      certificate: certificate.cert,
      people: await signInsOf(engine, options.extra),
      adminSecret: engine.secrets.adminSecret,
      tools: outside?.urls ?? {},
      passTime: (ms) => engine.scheduler.pass(ms),
      async close() {
        engine.lines.endAll();
        sockets.close();
        await Promise.all([...listeners.map((listener) => listener.close()), outside?.close()]);
        await app.close();
        await engine.close();
      },
    };
    if (!options.quiet) announce(running);
    return running;
  } catch (error) {
    await Promise.all(listeners.map((listener) => listener.close()));
    await engine.close();
    throw error;
  }
}

/** People whose password is known: the sample's as long as they have not changed theirs, and those that a test added. */
async function signInsOf(engine: Engine, extra: ExtraWorkspace = {}): Promise<RunningEngine["people"]> {
  const { password } = engine.secrets;
  await tryCommonPassword(engine);
  const sample = engine.people.active().filter((person) => person.has_common_password);
  return [
    ...sample.map(({ email, name, role }) => ({ email, password, name, role })),
    ...(extra.people ?? []).map(({ role = "user", ...person }) => ({ ...person, role })),
  ];
}

/**
 * To try a password takes long by design, so who has another one is not asked again until they change it. All who have the
 * common one share its hash.
 */
async function tryCommonPassword({ people, secrets, store }: Engine): Promise<void> {
  const untried = people.active().flatMap((person) => (person.has_common_password !== 0 && person.password_hash) || []);
  const hashes = [...new Set(untried)];
  const isCommon = await Promise.all(hashes.map((hash) => matchesPassword(secrets.password, hash)));
  store.write(() => {
    for (const [index, hash] of hashes.entries()) people.noteCommonPassword(hash, isCommon[index] === true);
  });
}

function announce({ url, httpsUrl, people, adminSecret, tools }: RunningEngine): void {
  const [first, ...others] = people.toSorted((one, other) => one.role.localeCompare(other.role));
  console.log(`The local engine listens on ${url} and ${httpsUrl}`);
  if (first) console.log(`  Sign in as ${first.email} with the password ${first.password}`);
  if (others.length) console.log(`  The same password serves ${others.map(({ email }) => email).join(", ")}`);
  console.log(`  Administrator's secret: ${adminSecret}`);
  if (tools.telegram && tools.slack)
    console.log(`  To write from outside: ${tools.telegram} plays Telegram, ${tools.slack} plays Slack`);
}
