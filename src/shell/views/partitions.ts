import { rmSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { Protocol } from "puppeteer-core";
import { type BrowserOptions, BrowserProcess } from "../browser/browser-process";
import type { PartitionCookies, ViewCookie } from "../types";

/** A browser without a display for each storage partition: nothing that a tool stores meets another tool or the client. */
export class Partitions {
  private readonly running = new Map<string, BrowserProcess>();

  constructor(
    private readonly folder: string,
    private readonly options: Pick<BrowserOptions, "browserPath" | "engineKey" | "isDark" | "pixelRatio">,
  ) {}

  browserOf(partition: string, isForTools = true): BrowserProcess {
    const known = this.running.get(partition);
    if (known) return known;
    // Only these outlast the program, also when it ended without clearing up: somebody else may use the name next.
    if (!partition.startsWith("persist:")) rmSync(this.folderOf(partition), { recursive: true, force: true });
    const browser = new BrowserProcess({
      ...this.options,
      profile: this.folderOf(partition),
      isHeadless: true,
      debugPort: null,
      isForTools,
      // A tool may take its secret in an address.
      hasDiskCache: false,
      // The page that asks for a window is heard by its view; the window itself never comes.
      onPopup: () => {},
      onBlankWindow: () => {},
    });
    this.running.set(partition, browser);
    return browser;
  }

  private folderOf(partition: string): string {
    return join(this.folder, encodeURIComponent(partition));
  }

  cookies(partition: string): PartitionCookies {
    const write = async (cookie: Protocol.Network.CookieParam) => {
      const root = await this.browserOf(partition).wake();
      await root.send("Storage.setCookies", { cookies: [cookie] });
    };
    return {
      async set({ isHttpOnly, isSecure, ...cookie }: ViewCookie) {
        await write({ ...cookie, path: "/", httpOnly: isHttpOnly, secure: isSecure, sameSite: "Lax" });
      },
      remove: (url, name) => write({ url, name, value: "", path: "/", expires: 1 }),
      get: async (url, name) => {
        const root = await this.browserOf(partition).wake();
        const { cookies } = await root.send("Storage.getCookies", {});
        const { hostname } = new URL(url);
        return cookies.find((cookie) => cookie.name === name && cookie.domain === hostname)?.value ?? null;
      },
    };
  }

  /** The browser ends first: it would write back what it still knows. */
  async clear(partition: string): Promise<void> {
    await this.running.get(partition)?.close();
    this.running.delete(partition);
    await rm(this.folderOf(partition), { recursive: true, force: true, maxRetries: 5 });
  }

  async close(): Promise<void> {
    await Promise.all([...this.running.values()].map((browser) => browser.close()));
  }
}
