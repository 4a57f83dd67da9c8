import { Emitter } from "../emitter";
import type { MenuItem, NotificationOptions, RawImage, Rect, Tray, Unsubscribe } from "../types";

/** What the operating system's desktop does for the client outside of its windows. */
export interface DesktopServices {
  createTray(icon: string): Tray;
  notify(options: NotificationOptions): void;
  withdrawNotifications(): void;
  registerShortcut(accelerator: string, listener: () => void): boolean;
  unregisterShortcuts(): void;
  /** Asks for attention on the taskbar. */
  flash(on: boolean): void;
  setBadge(icon: RawImage | null, description: string): void;
  /** Brings a window to its user that is on another virtual desktop. */
  fetchWindow(wanted: WantedWindow): Promise<void>;
  /** The system's own colours. */
  isDark(): Promise<boolean>;
  /** Whether the session that the program was started in is over. */
  hasEnded(): Promise<boolean>;
  end(): void;
}

export interface WantedWindow {
  /** Of the program that shows it. */
  pid: number;
  width: number;
  height: number;
  /** It comes to the desktop where its user is. Otherwise they go to its own. */
  comesHere: boolean;
}

export interface TrayState {
  icon: string;
  title: string;
  toolTip: string;
  menu: MenuItem[];
}

/** A tray icon as a record; `show` puts each change of it on the desktop, null takes the icon away. */
export class DesktopTray implements Tray {
  private readonly events = new Emitter<{ click: undefined }>();
  private state: TrayState;
  private place: Rect = { x: 0, y: 0, width: 0, height: 0 };

  constructor(
    icon: string,
    private readonly show: (state: TrayState | null) => void,
  ) {
    this.state = { icon, title: "", toolTip: "", menu: [] };
    this.change({});
  }

  private change(part: Partial<TrayState>): void {
    this.state = { ...this.state, ...part };
    this.show(this.state);
  }

  setImage(icon: string): void {
    this.change({ icon });
  }

  setTitle(title: string): void {
    this.change({ title });
  }

  setToolTip(toolTip: string): void {
    this.change({ toolTip });
  }

  setMenu(menu: MenuItem[]): void {
    this.change({ menu });
  }

  bounds(): Rect {
    return this.place;
  }

  onClick(listener: () => void): Unsubscribe {
    return this.events.on("click", listener);
  }

  /** The desktop tells only with a click where the icon is. */
  clicked(place: Rect): void {
    this.place = place;
    this.events.emit("click", undefined);
  }

  destroy(): void {
    this.show(null);
  }
}

/** Where there is no desktop at all. */
export function absentDesktop(): DesktopServices {
  return {
    createTray: (icon) => new DesktopTray(icon, () => {}),
    notify: () => {},
    withdrawNotifications: () => {},
    registerShortcut: () => false,
    unregisterShortcuts: () => {},
    flash: () => {},
    setBadge: () => {},
    fetchWindow: async () => {},
    isDark: async () => false,
    hasEnded: async () => false,
    end: () => {},
  };
}
