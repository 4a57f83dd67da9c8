/**
 * What the host asks of the desktop, in the host's words. `src/shell/index.ts` gives the real one; a test passes what it
 * needs. Another desktop runtime can take this one's place without a change in `src/main`.
 */

export type Unsubscribe = () => void;

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A page that the host shows. It outlives its browser tab: `isDestroyed` is true only after `destroy`. */
export interface ShellPage {
  readonly id: string;
  /** The address in the page's bar now, fragment included; "" before the first load. */
  address(): string;
  isDestroyed(): boolean;
  send(channel: string, ...args: unknown[]): void;
  loadUrl(url: string): Promise<void>;
  /** The name is proposed if it is that of a picture's file. */
  downloadUrl(url: string, name?: string): void;
  reload(options?: { ignoreCache?: boolean }): void;
  /** Told when what the page knew is gone: it has begun anew, or ended. */
  onLeft(listener: () => void): Unsubscribe;
}

export interface NavigationRequest {
  url: string;
  isMainFrame: boolean;
}

/** Asked by the shell before a page goes anywhere, opens anything or is granted anything. */
export interface PagePolicy {
  /** Documents at data and blob addresses come without a request: for those it is asked once, with the scheme alone. */
  allowNavigation(request: NavigationRequest): boolean;
  /** The shell never opens a second window for a page; it only tells the address that was asked for. */
  onPopup(url: string): void;
  allowPermission(request: { permission: string; isMainFrame: boolean; requestingUrl: string }): boolean;
  /** The address of a refused navigation of the main frame. */
  onNavigationRefused?(url: string): void;
  /** The service that the page lives on, as an origin. It lets every page ask it, so the browser need not ask for leave. */
  service?: string;
}

export interface WindowOptions {
  kind: "main" | "popover" | "widget";
  title: string;
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  backgroundColor: string;
  icon?: string;
  /** The page gets the bridge object `qor`. */
  bridge: boolean;
  policy: PagePolicy;
  frameless?: boolean;
  resizable?: boolean;
  alwaysOnTop?: boolean;
  skipTaskbar?: boolean;
}

export interface TitleBarOverlay {
  color: string;
  symbolColor: string;
  height: number;
}

/**
 * A window is created hidden. When its user closes it, it counts as hidden, and "hidden" is told. Its page lives on, but for
 * a document's first moment: "ended" comes before "hidden" then, and alone when the browser died. The main window's page
 * comes back by itself, hidden if the window is, any other when the window is visible or shown again.
 */
export interface ShellWindow {
  readonly kind: WindowOptions["kind"];
  readonly page: ShellPage;
  show(): void;
  hide(): void;
  focus(): void;
  restore(): void;
  isVisible(): boolean;
  isFocused(): boolean;
  /** Whether its user has just pressed something in its page, which no script can make up. Each press counts once. */
  takePress(): boolean;
  isMinimized(): boolean;
  isDestroyed(): boolean;
  destroy(): void;
  bounds(): Rect;
  /** The room of its page, in the page's own points; "resized" tells of a change. */
  contentSize(): { width: number; height: number };
  setBounds(bounds: Partial<Rect>): void;
  setBackgroundColor(color: string): void;
  /** Raises where the desktop has no caption overlay. */
  setTitleBarOverlay(overlay: TitleBarOverlay): void;
  flashFrame(on: boolean): void;
  /** Null clears the overlay icon on the taskbar. */
  setOverlayIcon(icon: RawImage | null, description: string): void;
  openDevTools(): void;
  on(
    event:
      | "ready-to-show"
      | "document-started"
      | "loaded"
      | "focus"
      | "blur"
      | "resized"
      | "hidden"
      | "ended"
      | "closed",
    listener: () => void,
  ): Unsubscribe;
  on(event: "console", listener: (entry: ConsoleEntry) => void): Unsubscribe;
  on(
    event: "load-failed",
    listener: (failure: { code: number; description: string; url: string }) => void,
  ): Unsubscribe;
}

export interface ConsoleEntry {
  /** 0 verbose, 1 info, 2 warning, 3 error. */
  level: number;
  message: string;
  line: number;
  source: string;
}

export interface RawImage {
  width: number;
  height: number;
  /** RGBA, row by row. */
  pixels: Uint8Array;
}

export interface ViewCookie {
  url: string;
  name: string;
  value: string;
  isHttpOnly: boolean;
  isSecure: boolean;
}

/** The cookies of one storage partition. They last until its browser ends, unless the tool says otherwise. */
export interface PartitionCookies {
  set(cookie: ViewCookie): Promise<void>;
  remove(url: string, name: string): Promise<void>;
  get(url: string, name: string): Promise<string | null>;
}

export interface ViewOptions {
  /** Names the storage that it shares with the views of the same partition, and with nothing else. */
  partition: string;
  policy: PagePolicy;
  /** What it shows, for those who hear the page. */
  label: string;
  /** Added to every document of the page. */
  css?: string;
  backgroundColor?: string;
  /** Given to a window that the tool opened: it gets a bar with this title and a cross. */
  title?: string;
  /** For one of the client's own pages: it gets the bridge and the settings of the window's page, and lies there as a card. */
  bridge?: boolean;
}

export interface ViewEvents {
  loading: undefined;
  /** The answer to a navigation of the main frame. */
  navigated: { url: string; status: number };
  loaded: undefined;
  /** Not for a load that another one replaced. */
  failed: { code: number; description: string };
  closed: undefined;
}

/**
 * A foreign page without a bridge, laid over a part of a window's page: above its content, below its menus, dialogs and
 * toasts. F6 leads into it and out again. Detached, it lives on.
 */
export interface ShellView {
  readonly page: ShellPage;
  attach(window: ShellWindow): void;
  isAttached(): boolean;
  detach(): void;
  setBounds(rect: Rect): void;
  reload(): void;
  /** Runs before the scripts of every document from now on, where those cannot see it. */
  setStartScript(source: string): Promise<void>;
  evaluate(expression: string): Promise<unknown>;
  close(): void;
  on<Name extends keyof ViewEvents>(event: Name, listener: (payload: ViewEvents[Name]) => void): Unsubscribe;
}

/** The page that sent a request, as the host sees it. */
export interface RequestEvent {
  page: ShellPage;
  window: ShellWindow | null;
}

export type RequestHandler = (event: RequestEvent, ...args: unknown[]) => unknown;

/** The host wraps `handle` before anything registers, so it is looked up anew at each registration. */
export interface HandlerRegistry {
  handle(channel: string, handler: RequestHandler): void;
  channels(): string[];
}

export interface MenuItem {
  label?: string;
  type?: "normal" | "separator";
  enabled?: boolean;
  role?:
    | "quit"
    | "undo"
    | "redo"
    | "cut"
    | "copy"
    | "paste"
    | "selectAll"
    | "reload"
    | "forceReload"
    | "toggleDevTools"
    | "resetZoom"
    | "zoomIn"
    | "zoomOut"
    | "togglefullscreen"
    | "minimize"
    | "close";
  accelerator?: string;
  submenu?: MenuItem[];
  click?: () => void;
}

export interface MessageBoxOptions {
  type?: "none" | "info" | "warning" | "error" | "question";
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultId?: number;
  cancelId?: number;
  /** Stays when its user has gone: it is about the program. */
  isForAnybody?: boolean;
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface ContextMenuTarget {
  page: ShellPage;
  window: ShellWindow | null;
  x: number;
  y: number;
  mediaType: "none" | "image" | "video" | "audio";
  srcUrl: string;
  linkUrl: string;
  linkText: string;
  /** What a picture says of itself; of those in messages, their files' names. */
  altText: string;
  selectionText: string;
  isEditable: boolean;
  editFlags: { canCut: boolean; canCopy: boolean; canPaste: boolean };
}

export interface Tray {
  setImage(path: string): void;
  setTitle(text: string): void;
  setToolTip(text: string): void;
  setMenu(items: MenuItem[]): void;
  bounds(): Rect;
  onClick(listener: () => void): Unsubscribe;
  destroy(): void;
}

export interface NotificationOptions {
  title: string;
  body: string;
  icon?: string;
  /** A later notification with the same tag takes the place of the earlier one. */
  tag?: string;
  timeout?: "default" | "never";
  onClick?: () => void;
}

/** The operating system's key ring as the stores need it. Every call raises where there is none. */
export interface Keychain {
  isAvailable(): boolean;
  isAvailableAsync(): Promise<boolean>;
  /** Linux only: "basic_text" means that texts would not really be protected. */
  backend(): string;
  encrypt(text: string): Buffer;
  encryptAsync(text: string): Promise<Buffer>;
  decrypt(bytes: Buffer): string;
  decryptAsync(bytes: Buffer): Promise<{ text: string; shouldReEncrypt: boolean }>;
}

export interface ShortcutLink {
  target: string;
  args?: string;
  cwd?: string;
  icon?: string;
  iconIndex?: number;
  appUserModelId?: string;
  description?: string;
}

export interface UpdateDescriptor {
  version: string;
  path?: string;
  sha256?: string;
  files?: { url: string; path?: string; sha256?: string }[];
  /** Where the finished download lies; only with "update-downloaded". */
  downloadedFile?: string;
}

export interface UpdateProgress {
  percent: number;
  transferred: number;
  total: number;
  bytesPerSecond: number;
}

export interface UpdateClient {
  autoDownload: boolean;
  autoInstallOnAppQuit: boolean;
  checkForUpdates(): Promise<UpdateDescriptor | null>;
  downloadUpdate(): Promise<void>;
  quitAndInstall(isSilent: boolean, isForceRunAfter: boolean): void;
  /** Used by quit-and-install and by the install at quit alike; false means that nothing was installed. */
  install(isSilent: boolean, isForceRunAfter: boolean): boolean;
  pendingInstallerPath(): string | null;
  on(event: "checking-for-update" | "update-not-available", listener: () => void): Unsubscribe;
  on(event: "update-available" | "update-downloaded", listener: (info: UpdateDescriptor) => void): Unsubscribe;
  on(event: "download-progress", listener: (progress: UpdateProgress) => void): Unsubscribe;
  on(event: "error", listener: (error: Error) => void): Unsubscribe;
}

export type FolderName = "userData" | "appData" | "home" | "temp" | "downloads" | "appRoot";

export interface ShellApp {
  readonly isPackaged: boolean;
  readonly version: string;
  readonly componentVersions: { shell: string; runtime: string; browser: string };
  isQuitting: boolean;
  folder(name: FolderName): string;
  setAppUserModelId(id: string): void;
  /** False when another instance runs; that one then gets this launch's command line. */
  requestSingleInstanceLock(): Promise<boolean>;
  /** Registers the program that runs now as the system's handler of `<scheme>:` links. */
  setAsProtocolClient(scheme: string, execPath?: string, args?: string[]): boolean;
  /** A link that came before anybody listened; given once. */
  takeEarlyOpenUrl(): string | null;
  whenReady(): Promise<void>;
  quit(): void;
  on(event: "before-quit" | "window-all-closed" | "activate", listener: () => void): Unsubscribe;
  on(event: "second-instance", listener: (argv: string[]) => void): Unsubscribe;
  on(event: "open-url", listener: (url: string) => void): Unsubscribe;
}

export interface Shell {
  app: ShellApp;
  requests: HandlerRegistry;
  createWindow(options: WindowOptions): ShellWindow;
  createView(options: ViewOptions): ShellView;
  cookies(partition: string): PartitionCookies;
  windows(): ShellWindow[];
  /** The pages of all windows as one: what it is sent reaches each of them. */
  readonly everyPage: Pick<ShellPage, "send" | "isDestroyed">;
  focusedWindow(): ShellWindow | null;
  windowOf(page: ShellPage): ShellWindow | null;
  /** Gives the index of the chosen button; closing the box counts as `cancelId`. */
  showMessageBox(options: MessageBoxOptions, over?: ShellWindow | null): Promise<number>;
  showSaveDialog(
    options: { defaultPath: string; filters: FileFilter[] },
    over?: ShellWindow | null,
  ): Promise<string | null>;
  showFolderDialog(options: { title: string }, over?: ShellWindow | null): Promise<string | null>;
  /** Leaves all boxes that stand or wait: their user has gone. */
  leaveBoxes(): void;
  setApplicationMenu(menu: MenuItem[]): void;
  popupMenu(items: MenuItem[], at: { window: ShellWindow | null; x: number; y: number }): void;
  onContextMenu(listener: (target: ContextMenuTarget) => void): Unsubscribe;
  copyImageAt(page: ShellPage, x: number, y: number): void;
  writeClipboardText(text: string): void;
  openExternal(url: string): Promise<void>;
  createTray(icon: string): Tray;
  notify(options: NotificationOptions): void;
  /** Takes those off the desktop that still stand there, and what a click on them would do. */
  withdrawNotifications(): void;
  theme: {
    setSource(mode: "light" | "dark" | "system"): void;
    prefersDark(): boolean;
    onChange(listener: () => void): Unsubscribe;
  };
  shortcuts: {
    /** False when the desktop refuses the chord or has no such service. */
    register(accelerator: string, listener: () => void): boolean;
    unregisterAll(): void;
  };
  keychain: Keychain;
  workAreaAt(point: { x: number; y: number }): Rect;
  clearPartition(partition: string): Promise<void>;
  /** Forgets what the browser has kept of the client's own pages: answers, the way through them and what was typed. */
  forgetPages(): Promise<void>;
  /** Windows only. */
  readShortcutLink(path: string): ShortcutLink | null;
  writeShortcutLink(path: string, link: ShortcutLink): boolean;
  updates: UpdateClient;
  /** Added to requests of the main window's page below this address that bring no Authorization header; null ends it. */
  setPageBearer(below: { baseUrl: string; token: string } | null): void;
}
