/*
 * Keeps the state of the running program: its folders, its single-instance lock, links that
 * arrive, and the way it ends. Launches, its own and those that the lock passes on, go through
 * `takeLaunch`, which tells links from ordinary starts. A link that comes before anyone listens is
 * held until it is fetched. Quitting runs once, and the lock is given up last.
 */
import { mkdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Emitter } from "./emitter";
import { type HeldLock, type InstanceLock, lockInstance } from "./instance-lock";
import { appDataFolder, homeFolder, type ShellOptions, type ShellSettings, USER_DATA_ARGUMENT } from "./shell-settings";
import type { FolderName, ShellApp, Unsubscribe } from "./types";

interface AppEvents {
  "before-quit": undefined;
  "window-all-closed": undefined;
  activate: undefined;
  "second-instance": string[];
  "open-url": string;
}

/** What the system's link handler puts before the link where links are events and no arguments (macOS). */
export const OPEN_URL_ARGUMENT = "--open-url=";

export interface AppParts {
  ready(): Promise<void>;
  browserVersion(): string;
  registerScheme(scheme: string, program: string[]): boolean;
  /** Runs after the listeners of "before-quit": what the shell itself has to end. */
  end(): Promise<void>;
}

export class DesktopApp implements ShellApp {
  readonly isPackaged: boolean;
  readonly version: string;
  isQuitting = false;
  appUserModelId = "";
  private readonly events = new Emitter<AppEvents>();
  private readonly folders: Record<FolderName, string>;
  private lock: InstanceLock | null = null;
  private earlyUrl: string | null = null;

  constructor(
    private readonly options: ShellOptions,
    settings: ShellSettings,
    private readonly parts: AppParts,
    private readonly heldLock: HeldLock | null = null,
  ) {
    this.isPackaged = options.isPackaged;
    this.version = options.version;
    const env = options.env ?? process.env;
    this.folders = {
      userData: settings.userData,
      appData: appDataFolder(env),
      home: homeFolder(env),
      temp: tmpdir(),
      downloads: join(homeFolder(env), "Downloads"),
      appRoot: options.appRoot,
    };
    // Nobody can listen yet, so a link in the program's own arguments waits in `earlyUrl`.
    this.takeLaunch(process.argv);
  }

  get componentVersions(): ShellApp["componentVersions"] {
    return { shell: this.version, runtime: process.versions.node, browser: this.parts.browserVersion() };
  }

  folder(name: FolderName): string {
    const path = this.folders[name];
    // Made anew whenever it is asked for, so callers may write there at once. The other folders
    // are returned without a look at whether they exist.
    if (name === "userData") mkdirSync(path, { recursive: true, mode: 0o700 });
    return path;
  }

  setAppUserModelId(id: string): void {
    this.appUserModelId = id;
  }

  async requestSingleInstanceLock(): Promise<boolean> {
    const onLaunch = (argv: string[]) => {
      if (!this.takeLaunch(argv)) this.events.emit("second-instance", argv);
    };
    // A lock once held is kept, and asking again just answers true. After a refusal, the next call
    // tries again.
    this.lock ??= await lockInstance(this.folder("userData"), process.argv, onLaunch, this.heldLock);
    return this.lock !== null;
  }

  private takeLaunch(argv: string[]): boolean {
    // "--open-url=app:one" gives "app:one". With nothing behind the equals sign the text is empty,
    // and the launch counts as an ordinary one.
    const url = argv.find((arg) => arg.startsWith(OPEN_URL_ARGUMENT))?.slice(OPEN_URL_ARGUMENT.length);
    if (!url) return false;
    // Only one link can wait; a later one takes its place.
    if (this.events.hasListeners("open-url")) this.events.emit("open-url", url);
    else this.earlyUrl = url;
    return true;
  }

  takeEarlyOpenUrl(): string | null {
    const url = this.earlyUrl;
    this.earlyUrl = null;
    return url;
  }

  setAsProtocolClient(scheme: string, execPath = process.execPath, args = process.argv.slice(1, 2)): boolean {
    // For an unpackaged program with its data in /data this adds "--user-data=/data", which
    // `readSettings` looks for at the next start.
    const folder = this.isPackaged ? [] : [USER_DATA_ARGUMENT + this.folders.userData];
    return this.parts.registerScheme(scheme, [execPath, ...args, ...folder]);
  }

  async whenReady(): Promise<void> {
    await this.parts.ready();
  }

  activate(): void {
    this.events.emit("activate", undefined);
  }

  allWindowsClosed(): void {
    // Windows that close because the program is quitting are no news to listeners.
    if (!this.isQuitting) this.events.emit("window-all-closed", undefined);
  }

  quit(exitCode = 0): void {
    if (this.isQuitting) return;
    // Set before any listener runs: one that calls `quit` again returns at once, and the first
    // exit code stands.
    this.isQuitting = true;
    this.lock?.stopListening();
    this.events.emit("before-quit", undefined);
    // The lock is held until the shell's parts have ended, so another instance can't take it while
    // they are still at work. `finally` lets the program exit even where ending them fails.
    void this.parts.end().finally(() => {
      this.lock?.release();
      (this.options.exit ?? process.exit)(exitCode);
    });
  }

  on<Name extends keyof AppEvents>(event: Name, listener: (payload: AppEvents[Name]) => void): Unsubscribe {
    return this.events.on(event, listener);
  }
}
