import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { desktop, installDesktop } from "./index";
import type {
  Keychain,
  MenuItem,
  MessageBoxOptions,
  NotificationOptions,
  Rect,
  Shell,
  ShellApp,
  ShellPage,
  ShellWindow,
  Tray,
  UpdateClient,
  WindowOptions,
} from "./types";

type Listener = (payload: never) => void;

/** Only what a test needs: a call of anything else fails it. */
export function standIn<Whole>(parts: Partial<Whole>): Whole {
  return Object.assign(Object.create(null), parts);
}

class Listeners {
  private readonly byEvent = new Map<string, Set<Listener>>();

  on = (event: string, listener: Listener) => {
    const listeners = this.byEvent.get(event) ?? new Set();
    this.byEvent.set(event, listeners.add(listener));
    return () => void listeners.delete(listener);
  };

  emit(event: string, payload?: unknown): void {
    for (const listener of [...(this.byEvent.get(event) ?? [])]) Reflect.apply(listener, null, [payload]);
  }
}

/** A window without a screen. Like a real desktop it tells who gets and who loses the focus. */
export class TestWindow extends Listeners implements ShellWindow {
  readonly kind: WindowOptions["kind"];
  readonly page: ShellPage;
  readonly pushes: unknown[][] = [];
  address = "";
  reloads = 0;
  visible = false;
  minimized = false;
  destroyed = false;
  flashing = false;
  /** Whether its user has pressed something before each request. */
  isPressed = true;
  place: Rect;
  backgroundColor: string;
  titleBar: unknown = null;
  overlay: unknown = null;

  constructor(
    readonly options: WindowOptions,
    private readonly desk: TestDesktop,
  ) {
    super();
    this.kind = options.kind;
    this.place = { x: 0, y: 0, width: options.width, height: options.height };
    this.backgroundColor = options.backgroundColor;
    this.page = standIn<ShellPage>({
      address: () => this.address,
      isDestroyed: () => this.destroyed,
      send: (...push) => void this.pushes.push(push),
      loadUrl: async (url) => {
        this.address = url;
      },
      reload: () => void this.reloads++,
      onLeft: (listener) => this.on("left", listener),
    });
  }

  show() {
    this.visible = true;
  }
  hide() {
    this.visible = false;
    if (this.isFocused()) this.desk.focus(null);
  }
  focus() {
    this.desk.focus(this);
  }
  restore() {
    this.minimized = false;
  }
  destroy() {
    this.hide();
    this.destroyed = true;
  }
  isVisible = () => this.visible;
  isFocused = () => this.desk.focused === this;
  takePress = () => this.isPressed;
  isMinimized = () => this.minimized;
  isDestroyed = () => this.destroyed;
  bounds = () => this.place;
  contentSize = () => this.place;
  setBounds(place: Partial<Rect>) {
    this.place = { ...this.place, ...place };
  }
  setBackgroundColor(color: string) {
    this.backgroundColor = color;
  }
  setTitleBarOverlay(overlay: unknown) {
    this.titleBar = overlay;
  }
  flashFrame(on: boolean) {
    this.flashing = on;
  }
  setOverlayIcon(icon: unknown, description: string) {
    this.overlay = icon && description;
  }
  openDevTools() {}
}

export class TestTray implements Tray {
  image = "";
  title = "";
  menu: MenuItem[] = [];
  place: Rect = { x: 0, y: 0, width: 24, height: 24 };
  click = () => {};

  setImage(path: string) {
    this.image = path;
  }
  setTitle(text: string) {
    this.title = text;
  }
  setToolTip() {}
  setMenu(items: MenuItem[]) {
    this.menu = items;
  }
  bounds = () => this.place;
  onClick(listener: () => void) {
    this.click = listener;
    return () => {};
  }
  destroy() {}
}

/** The application object of a launch that a test plays through. */
class TestApp extends Listeners implements ShellApp {
  readonly isPackaged = false;
  readonly version = "1.5.0";
  readonly componentVersions = { shell: "1.5.0", runtime: "20", browser: "150" };
  isQuitting = false;
  hasLock = true;
  schemes: string[] = [];

  constructor(private readonly folders: string) {
    super();
  }

  folder = () => this.folders;
  setAppUserModelId() {}
  requestSingleInstanceLock = async () => this.hasLock;
  setAsProtocolClient(scheme: string) {
    this.schemes.push(scheme);
    return true;
  }
  takeEarlyOpenUrl = () => null;
  async whenReady() {}
  quit() {
    this.isQuitting = true;
    this.emit("before-quit");
  }
}

/** A desktop for the tests of host modules: it notes what they ask of it and lets a test play the user. */
export class TestDesktop {
  readonly folder = mkdtempSync(join(tmpdir(), "tamberlyn-desktop-"));
  readonly app = new TestApp(this.folder);
  readonly windows: TestWindow[] = [];
  readonly notifications: NotificationOptions[] = [];
  readonly boxes: MessageBoxOptions[] = [];
  readonly opened: string[] = [];
  readonly tray = new TestTray();
  focused: TestWindow | null = null;
  prefersDark = false;
  systemThemeChanged = () => {};
  workArea: Rect = { x: 0, y: 0, width: 1920, height: 1040 };
  answerBox = 0;
  /** The name that the last save dialog proposed, and what its user answers. */
  proposed = "";
  saveTo: string | null = null;

  constructor(more: Partial<Shell> = {}) {
    installDesktop(
      standIn<Shell>({
        app: this.app,
        keychain: standIn<Keychain>({
          isAvailable: () => true,
          encrypt: (text) => Buffer.from(text, "utf8"),
          decrypt: (bytes) => bytes.toString("utf8"),
        }),
        windows: () => this.windows,
        everyPage: {
          isDestroyed: () => false,
          send: (...push) => {
            for (const { page } of desktop().windows()) if (!page.isDestroyed()) page.send(...push);
          },
        },
        focusedWindow: () => this.focused,
        createWindow: (options) => this.open(options),
        createTray: (icon) => {
          this.tray.setImage(icon);
          return this.tray;
        },
        workAreaAt: () => this.workArea,
        leaveBoxes: () => {},
        forgetPages: async () => {},
        notify: (options) => void this.notifications.push(options),
        withdrawNotifications: () => void this.notifications.splice(0),
        openExternal: async (url) => void this.opened.push(url),
        showMessageBox: async (box) => {
          this.boxes.push(box);
          return this.answerBox;
        },
        showSaveDialog: async ({ defaultPath }) => {
          this.proposed = defaultPath;
          return this.saveTo;
        },
        theme: {
          setSource() {},
          prefersDark: () => this.prefersDark,
          onChange: (listener) => {
            this.systemThemeChanged = listener;
            return () => {};
          },
        },
        ...more,
      }),
    );
  }

  open(options: Partial<WindowOptions> = {}): TestWindow {
    const whole = { kind: "main", title: "", width: 1200, height: 800, backgroundColor: "", bridge: true } as const;
    const window = new TestWindow({ ...whole, policy: standIn({}), ...options }, this);
    this.windows.push(window);
    return window;
  }

  focus(window: TestWindow | null): void {
    const before = this.focused;
    if (before === window) return;
    this.focused = window;
    before?.emit("blur");
    window?.emit("focus");
  }

  close(): void {
    rmSync(this.folder, { recursive: true });
  }
}

/** An update client whose feed and downloads are the test's; installing goes one way, as with a real one. */
export class TestUpdates extends Listeners implements UpdateClient {
  autoDownload = true;
  autoInstallOnAppQuit = false;
  latest: string | null = null;
  checks = 0;
  downloads = 0;
  installer: string | null = null;
  installed = 0;
  hasQuit = false;
  download = async () => {};

  async checkForUpdates() {
    this.checks++;
    return this.latest ? { version: this.latest } : null;
  }
  async downloadUpdate() {
    this.downloads++;
    await this.download();
  }
  quitAndInstall(isSilent: boolean, isForceRunAfter: boolean) {
    this.hasQuit = this.install(isSilent, isForceRunAfter);
  }
  install(_isSilent: boolean, _isForceRunAfter: boolean) {
    this.installed++;
    return true;
  }
  pendingInstallerPath = () => this.installer;
}
