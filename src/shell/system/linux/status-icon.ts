/*
 * Puts an icon with a menu into the desktop's panel by serving two objects on the session bus. The
 * constructor makes them reachable, `appear` registers the icon with the watcher, and `stay` does
 * so again when the watcher gets a new owner. The signals of `update` say what has changed but not
 * the new value, which is read through `properties`.
 */
import { basename, dirname, extname } from "node:path";
import type { MenuItem, Rect } from "../../types";
import type { TrayState } from "../desktop-services";
import { type Properties, Variant } from "./bus-format";
import { MENU_PATH, MenuObject } from "./menu-object";
import type { BusObject, SessionBus } from "./session-bus";

const ITEM_PATH = "/StatusNotifierItem";
const INTERFACE = "org.kde.StatusNotifierItem";
/** Panels leave such an icon out. */
const PASSIVE = "Passive";
const WATCHER = "org.kde.StatusNotifierWatcher";

/** The icon in the panel. The desktop reads the state from here whenever it is told of a change. */
export class StatusIcon implements BusObject {
  readonly interface = INTERFACE;
  private readonly menu: MenuObject;
  private isShown = false;

  constructor(
    private readonly bus: SessionBus,
    private state: TrayState,
    private readonly clicked: (place: Rect) => void,
    choose: (item: MenuItem) => void,
  ) {
    this.menu = new MenuObject(bus, choose);
    this.menu.setItems(state.menu);
    bus.serve(ITEM_PATH, this);
    bus.serve(MENU_PATH, this.menu);
  }

  /** Fails where the desktop shows no such icons. */
  async appear(): Promise<void> {
    // Set before the call, since `properties` may be asked for the status before the registration
    // is answered.
    this.isShown = true;
    await this.bus.call(`${WATCHER} /StatusNotifierWatcher ${WATCHER}.RegisterStatusNotifierItem`, "s", [
      this.bus.name,
    ]);
  }

  /** A panel that starts anew has forgotten its icons. */
  async stay(): Promise<void> {
    const source = { interface: "org.freedesktop.DBus", member: "NameOwnerChanged" };
    // The signal carries the name, its old owner and its new one. Without a new owner the watcher
    // has only left, and there is nobody to register with.
    await this.bus.onSignal(source, ([name, , owner]) => {
      if (name === WATCHER && owner) this.appear().catch(() => {});
    });
  }

  update(state: TrayState): void {
    const before = this.state;
    // Stored before any signal goes out, so that whoever reads on hearing it gets the new state.
    this.state = state;
    if (before.icon !== state.icon) this.bus.emit(ITEM_PATH, `${INTERFACE}.NewIcon`);
    if (before.toolTip !== state.toolTip || before.title !== state.title)
      this.bus.emit(ITEM_PATH, `${INTERFACE}.NewToolTip`);
    // Compared by identity: a menu changed in place goes unnoticed, a new array with equal items
    // is sent.
    if (before.menu !== state.menu) this.menu.setItems(state.menu);
  }

  hide(): void {
    this.isShown = false;
    this.bus.emit(ITEM_PATH, `${INTERFACE}.NewStatus`, "s", [PASSIVE]);
  }

  private activate(x: unknown, y: unknown): void {
    // A click is a point, so it is handed on as a rectangle without size.
    this.clicked({ x: Number(x), y: Number(y), width: 0, height: 0 });
  }

  readonly methods: BusObject["methods"] = {
    Activate: {
      signature: "",
      run: ([x, y]) => {
        this.activate(x, y);
        return [];
      },
    },
    SecondaryActivate: { signature: "", run: () => [] },
    ContextMenu: { signature: "", run: () => [] },
    Scroll: { signature: "", run: () => [] },
  };

  /**
   * The icon's file is split into a theme folder and a name: `/opt/app/tray.png` gives `/opt/app`
   * and `tray`.
   */
  properties(): Properties {
    const { icon, title, toolTip } = this.state;
    return {
      Category: new Variant("s", "Communications"),
      Id: new Variant("s", "tamberlyn"),
      Title: new Variant("s", toolTip),
      Status: new Variant("s", this.isShown ? "Active" : PASSIVE),
      WindowId: new Variant("i", 0),
      IconName: new Variant("s", basename(icon, extname(icon))),
      IconThemePath: new Variant("s", dirname(icon)),
      ToolTip: new Variant("(sa(iiay)ss)", ["", [], toolTip + title, ""]),
      ItemIsMenu: new Variant("b", false),
      Menu: new Variant("o", MENU_PATH),
    };
  }
}
