import type { HestomarTunnelDown } from "../../shared/bridge";
import { messageOf } from "../../shared/message-of";
import { type SpawnSanitizedOptions, spawnSanitized } from "../egress/egress";
import { log } from "../egress/log";
import { HESTOMAR_BASE } from "./hestomar-rest";

type Program = ReturnType<typeof spawnSanitized>;

const READY_TIMEOUT_MS = 30_000;
const MOST_SELF_HEALS = 5;
const FIRST_DELAY_MS = 5_000;
/** Longer than any line that is waited for. */
const LONGEST_LINE = 4_096;

/** The service's own address stands in its errors, and is nobody's tunnel. */
const QUICK_ADDRESS = /https:\/\/(?!api\.)[a-z0-9][a-z0-9-]*\.trycloudflare\.com/i;
const DURABLE_READY = /\bregistered tunnel connection|connection [0-9a-f-]+ registered\b/i;

export const quickAddressIn = (text: string): string | null => QUICK_ADDRESS.exec(text)?.[0] ?? null;
export const saysDurableReady = (text: string): boolean => DURABLE_READY.test(text);

/** The bare host of an address that somebody pasted. */
export const normalizeHost = (text: string): string =>
  text
    .trim()
    .replace(/^https?:\/\//i, "")
    .replace(/[:/?#].*$/s, "");

interface Launch {
  args: string[];
  env?: SpawnSanitizedOptions;
  /** Finds the public address in what the client prints. */
  find(text: string): string | null;
  words: {
    notStarted(message: string): string;
    late: string;
    failed(message: string): string;
    ended(code: number | null): string;
  };
}

export interface TunnelNeeds {
  spawn?: typeof spawnSanitized;
  tellDown(event: HestomarTunnelDown): void;
  isConnecting(): boolean;
  /** The tunnel is gone, and what was held with it. */
  dropped(): void;
}

/** The one tunnel through which the agents' tools reach Hestomar on this computer. It ends with the host. */
export function createTunnel({ spawn = spawnSanitized, tellDown, isConnecting, dropped }: TunnelNeeds) {
  let child: Program | null = null;
  let selfHeals = 0;
  let healing: NodeJS.Timeout | undefined;

  const isAlive = () => child !== null && !child.killed && child.exitCode === null && child.signalCode === null;

  /** It forgets the child first, so that its end is no surprise to anybody. */
  function kill(): void {
    clearTimeout(healing);
    const ending = child;
    child = null;
    dropped();
    try {
      if (ending && !ending.killed) ending.kill();
    } catch {
      // It has ended by itself.
    }
  }

  function start({ args, env, find, words }: Launch): Promise<string> {
    kill();
    return new Promise((resolve, reject) => {
      let started: Program;
      try {
        started = spawn("cloudflared", args, { ...env, stdio: ["ignore", "pipe", "pipe"], windowsHide: true });
      } catch (error) {
        reject(new Error(words.notStarted(messageOf(error))));
        return;
      }
      child = started;
      let isSettled = false;
      const settle = (finish: () => void) => {
        if (isSettled) return;
        isSettled = true;
        clearTimeout(timer);
        finish();
      };
      const fail = (message: string) =>
        settle(() => {
          if (child === started) kill();
          reject(new Error(message));
        });
      const timer = setTimeout(() => fail(words.late), READY_TIMEOUT_MS);
      for (const output of [started.stdout, started.stderr]) {
        let line = "";
        output?.on("data", (chunk) => {
          if (isSettled || child !== started) return;
          const text = line + String(chunk);
          const address = find(text);
          if (address) settle(() => resolve(address));
          line = text.slice(text.lastIndexOf("\n") + 1).slice(-LONGEST_LINE);
        });
      }
      // Stays after the start: an error that nobody hears would end the host.
      started.on("error", (error) => fail(words.failed(error.message)));
      started.on("exit", (code) => settle(() => reject(new Error(words.ended(code)))));
    });
  }

  /** From here on an end that nobody asked for is told, and a few times the pages are asked to connect again. */
  function watch(): void {
    const watched = child;
    watched?.once("exit", (code) => {
      if (child !== watched) return;
      child = null;
      dropped();
      clearTimeout(healing);
      const down = { code: typeof code === "number" ? code : null, reconnect: false };
      if (selfHeals >= MOST_SELF_HEALS) {
        log.warn("[hestomar] tunnel died again; self-heal cap reached — reconnect from the Hestomar app");
        tellDown({ ...down, exhausted: true });
        return;
      }
      const attempt = ++selfHeals;
      const delay = FIRST_DELAY_MS * 2 ** (attempt - 1);
      log.warn(
        `[hestomar] tunnel exited unexpectedly (code ${down.code}); self-heal ${attempt}/${MOST_SELF_HEALS} in ${delay}ms`,
      );
      tellDown(down);
      healing = setTimeout(() => {
        if (!child && !isConnecting()) tellDown({ ...down, reconnect: true, attempt });
      }, delay);
    });
  }

  return {
    isAlive,
    kill,
    watch,
    /** At a new address each time. */
    startQuick: () =>
      start({
        args: ["tunnel", "--url", HESTOMAR_BASE, "--no-autoupdate"],
        find: quickAddressIn,
        words: {
          notStarted: (message) => `Could not run cloudflared (${message}). Check that cloudflared is installed.`,
          late: "Timed out waiting for cloudflared to create the tunnel (30s).",
          failed: (message) => `cloudflared error: ${message}. Is cloudflared installed?`,
          ended: (code) => `cloudflared exited early (code ${code}).`,
        },
      }),
    startDurable: (token: string, hostname: string) =>
      start({
        args: ["tunnel", "run", "--no-autoupdate"],
        env: { extraEnv: { TUNNEL_TOKEN: token }, extraEnvCapability: "hestomar-tunnel" },
        find: (text) => (saysDurableReady(text) ? `https://${hostname}` : null),
        words: {
          notStarted: (message) => `Could not run cloudflared (${message}).`,
          late: "Timed out waiting for the durable tunnel to connect (30s).",
          failed: (message) => `cloudflared error: ${message}.`,
          ended: (code) => `durable cloudflared exited early (code ${code}).`,
        },
      }),
  };
}
