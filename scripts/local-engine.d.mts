/*
 * Types the calls with which a start script finds or opens the engine of a folder, then gets the
 * environment for its client.
 */
import type { ChildProcess } from "node:child_process";

export interface EngineAddresses {
  url: string;
  httpsUrl: string;
}

export function clientEnvironment(
  home: string,
  engine: EngineAddresses,
  env?: NodeJS.ProcessEnv,
): Record<"QOR_ENGINE_URL" | "QOR_ENGINE_PLAIN_URL" | "NODE_EXTRA_CA_CERTS", string>;

export function openEngine(
  home: string,
  program: {
    /**
     * `ready` gives null when the program ends before it has told its addresses.
     */
    start(args: string[]): { child: ChildProcess; ready: Promise<EngineAddresses | null> };
    isEnding(): boolean;
    failed(): void;
    starters?: number[];
  },
): Promise<(EngineAddresses & { wasRunning: boolean }) | null>;
