/*
 * Runs agents as child processes of the desktop and answers whether they still run. A launch
 * passes its checks, waits until leftovers of an earlier run have been dealt with, obtains a
 * credential and then spawns the program with it. Its entry in an in-memory map is what the status
 * and stop calls read, while a registry record of the same child outlasts this process for the
 * next start to examine. The child's own events keep both up to date.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { AgentLaunchResult, LocalLaunchStatus } from "../../shared/bridge";
import { LAUNCH_FAILURES } from "../../shared/launch-failures";
import { messageOf } from "../../shared/message-of";
import { desktop } from "../../shell";
import { bestEffort } from "../best-effort";
import { endsAtQuit } from "../boot/lifetimes";
import { netFetch, spawnSanitized } from "../egress/egress";
import { registerSecret } from "../egress/egress-guard";
import { ENGINE_URL } from "../egress/engine-url";
import { log } from "../egress/log";
import { clearToken, getToken } from "../session/admin-token";
import { getAuth } from "../store/local-store";
import { sweepSessions } from "./host-sessions";
import { type MintDesk, mintCredential } from "./launch-credential";
import { createRegistry, type LauncherChildRegistry, makeProbe, type Probe, reapOrphans } from "./launcher-orphans";

/** Makes agents of the engine live on this computer, each as a program of its own with a credential of its own. */

export interface LauncherDesk extends MintDesk {
  execPath: string;
  /** The program that hosts an agent. */
  bundlePath: string;
  spawn: typeof spawnSanitized;
  registry: LauncherChildRegistry;
  probe: Probe;
  killPid(pid: number): void;
  reapEnabled: boolean;
  /** When this desktop started. */
  bootTime: number;
  sweepSessions(agentId: string): unknown;
}

/**
 * An entry stays in the map after its program has ended, so the exit code can still be asked for.
 * The next launch of the same agent replaces it.
 */
interface Launched {
  child: ReturnType<typeof spawnSanitized>;
  hasExited: boolean;
  exitCode: number | null;
}

const HOST_MESSAGE = "--host";
const refuse = (error: string) => ({ ok: false, error }) as const;

/**
 * Its maps live in this closure, so two launchers would not see each other's programs.
 */
export function createAgentLauncher(desk: LauncherDesk) {
  const launches = new Map<string, Launched>();
  /** Their credential is on its way: a second launch would start a second program that nothing here could end. */
  const starting = new Set<string>();

  // Begins at once, without holding up the caller. A failure is logged and swallowed here, so the
  // launches that await this promise are not refused because of it.
  const reaping = desk.reapEnabled
    ? reapOrphans({ ...desk, kill: desk.killPid, log: (line) => log.info(line) }).catch((error) =>
        log.warn("[launcher-orphans] could not look for them:", messageOf(error)),
      )
    : Promise.resolve();

  // An agent without an entry gives undefined, which is not false, so it counts as not running.
  const runs = (agentId: string) => launches.get(agentId)?.hasExited === false;

  // A failed mint or spawn comes back as a refusal with its message, not as a rejected promise.
  async function launchAgentHere(
    agentId: string,
    message: string,
    options?: { persistSessions?: boolean },
  ): Promise<AgentLaunchResult> {
    if (!agentId) return refuse("agentId is required");
    if (!message.trim()) return refuse("message is required");
    if (runs(agentId) || starting.has(agentId))
      return refuse("an instance launched from this desktop is still running");
    if (!existsSync(desk.bundlePath)) return refuse(`${LAUNCH_FAILURES.noHarness} (build it with npm start)`);
    // Any message other than the host one drops the wish to keep sessions without an error.
    const keepsSessions = message === HOST_MESSAGE && options?.persistSessions === true;
    // No await lies between the check above and this line, so two calls at the same moment cannot
    // both pass.
    starting.add(agentId);
    try {
      // The reaper removes records by process number. A child started meanwhile could be given the
      // number of an old record and lose its own.
      await reaping;
      const credential = await mintCredential(agentId, desk);
      registerSecret(`launch-credential.${agentId}`, credential);
      return { ok: true, pid: start(agentId, [message, ...(keepsSessions ? ["--sessions"] : [])], credential) };
    } catch (error) {
      return refuse(messageOf(error) || "mint failed");
    } finally {
      // After a successful start the map entry already exists, so the agent goes from starting to
      // running with no gap for a second launch.
      starting.delete(agentId);
    }
  }

  // Runs without awaiting, so the listeners are attached before Node can deliver an event of the
  // new child.
  function start(agentId: string, args: string[], credential: string) {
    const child = desk.spawn(desk.execPath, [desk.bundlePath, ...args], {
      stdio: "ignore",
      windowsHide: true,
      extraEnvCapability: "agent-launch",
      extraEnv: {
        QOR_AGENT_IDENTITY_CREDENTIAL: credential,
        QOR_ENGINE_URL: desk.apiBase,
        QOR_AGENT_ID: agentId,
      },
    });
    const launched: Launched = { child, hasExited: false, exitCode: null };
    launches.set(agentId, launched);
    const { pid } = child;
    // Marks the entry of this very child, not whatever the map holds by then, so a late exit
    // cannot touch a newer launch.
    child.on("exit", (code) => {
      launched.hasExited = true;
      launched.exitCode = code;
      log.info(`[agent-launcher] harness for ${agentId} exited (${code})`);
      if (pid !== undefined) desk.registry.remove(pid);
    });
    child.on("error", (error) => {
      // With a number it did start, and only a signal to it has failed.
      if (pid !== undefined) return log.warn(`[agent-launcher] harness for ${agentId}:`, error.message);
      log.error(`[agent-launcher] harness for ${agentId} failed to start: ${error.message || "spawn error"}`);
      // Removes the entry only while it is still this launch's own.
      if (launches.get(agentId) === launched) launches.delete(agentId);
    });
    // There is no process to record. The error event follows later and takes the entry out again.
    if (pid === undefined) return null;
    // Number and start time together identify this desktop, since a number alone may be given to
    // another process later.
    const owner = { ownerPid: process.pid, ownerStartedAt: desk.bootTime };
    // The time is taken just after the spawn. The reaper accepts a difference of up to 10,000 ms
    // from what the system reports.
    desk.registry.add({ agentId, pid, execPath: desk.execPath, startedAt: Date.now(), ...owner });
    return pid;
  }

  function localLaunchStatus(agentId: string): LocalLaunchStatus {
    const launched = launches.get(agentId);
    if (!launched) return { running: false };
    // The exit code is null while the program runs, and also when a signal ended it.
    return { running: !launched.hasExited, pid: launched.child.pid ?? null, exitCode: launched.exitCode };
  }

  /** Nothing that was said is kept after an explicit stop. */
  function stopLocalLaunch(agentId: string): { ok: boolean; stopped: boolean } {
    const launched = launches.get(agentId);
    if (!launched || launched.hasExited) return { ok: true, stopped: false };
    let stopped = false;
    bestEffort(() => {
      // True means that the signal was sent, not that the program is gone. Until its exit event
      // arrives, a new launch is still refused.
      stopped = launched.child.kill();
    });
    if (stopped) bestEffort(() => desk.sweepSessions(agentId));
    return { ok: stopped, stopped };
  }

  function stopAllLocalLaunches(): { stopped: number } {
    let stopped = 0;
    for (const [agentId, { child, hasExited }] of launches) {
      if (hasExited) continue;
      bestEffort(() => {
        if (!child.kill()) return;
        stopped += 1;
        // The exit event may come too late during a quit, so the record is removed here. When the
        // signal could not be sent it stays, for the next start to look at.
        if (child.pid !== undefined) desk.registry.remove(child.pid);
      });
      log.info(`[agent-launcher] stopped harness for ${agentId} on quit`);
    }
    return { stopped };
  }

  return { launchAgentHere, localLaunchStatus, stopLocalLaunch, stopAllLocalLaunches };
}

/** The launcher of this run. It first ends what a crashed one has left behind. */
export function startAgentLauncher() {
  const { app } = desktop();
  const launcher = createAgentLauncher({
    apiBase: ENGINE_URL,
    netFetch,
    getToken,
    clearToken,
    getUserToken: () => getAuth("jwt_token"),
    execPath: process.execPath,
    bundlePath: join(app.folder("appRoot"), "dist/harness/launch-agent.js"),
    spawn: spawnSanitized,
    registry: createRegistry(join(app.folder("userData"), "launcher-children.json")),
    probe: makeProbe(spawnSanitized),
    // Throws when no such process exists, and the reaper then leaves the number out of its killed
    // list.
    killPid: (pid) => void process.kill(pid),
    reapEnabled: process.env.QOR_LAUNCHER_REAP !== "0",
    bootTime: Date.now() - process.uptime() * 1000,
    sweepSessions,
  });
  endsAtQuit("agents", "hosted agents", launcher.stopAllLocalLaunches);
  return launcher;
}
