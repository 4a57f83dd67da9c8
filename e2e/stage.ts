import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, vi } from "vitest";
import { type EngineOptions, type RunningEngine, startEngine } from "../engine";
import { type Client, type ClientOptions, forget, startClient } from "./client";
import { startWire, type Wire } from "./wire";

/** An engine, the wire to it and a client at its other end, for all tests of a file. */
export class Stage {
  engine!: RunningEngine;
  wire!: Wire;
  client!: Client;
  private readonly folder = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));

  constructor(
    private readonly engineOptions: Partial<EngineOptions>,
    private readonly clientOptions: Partial<ClientOptions> = {},
  ) {
    beforeAll(async () => {
      this.engine = await startEngine({ dataDir: this.folder, quiet: true, ...this.engineOptions });
      this.wire = await startWire(this.engine.url);
      this.client = await this.start();
    });
    afterAll(async () => {
      await this.client?.stop();
      if (this.client) forget(this.client);
      await this.wire?.cut();
      await this.engine?.close();
      rmSync(this.folder, { recursive: true, force: true });
    });
  }

  get page() {
    return this.client.page;
  }

  start(options: Partial<ClientOptions> = {}): Promise<Client> {
    return startClient({ engineUrl: this.wire.url, ...this.clientOptions, ...options });
  }

  /** Starts the client again as the same user of this machine, once it has been stopped. */
  async startAgain(options: Partial<ClientOptions> = {}): Promise<void> {
    this.client = await this.start({ dataFolder: this.client.dataFolder, ...options });
  }
}

/** Waits until the check holds; a loaded machine takes its time. */
export const eventually = <T>(check: () => T | Promise<T>): Promise<T> => vi.waitFor(check, { interval: 100 });
