/*
 * Offers the host's menu on the bus as numbered entries and hands a clicked entry back through
 * choose. setItems flattens the tree into one list, whose indexes serve as the numbers in layouts,
 * property requests and events alike. A visible change raises the revision and emits a signal,
 * after which the desktop can fetch the layout anew.
 */
import { menuLabel } from "../../drawn/menu-html";
import type { MenuItem } from "../../types";
import { type Properties, Variant } from "./bus-format";
import type { BusObject, SessionBus } from "./session-bus";

export const MENU_PATH = "/Menu";
const INTERFACE = "com.canonical.dbusmenu";

function propertiesOf(item: MenuItem): Properties {
  if (item.type === "separator") return { type: new Variant("s", "separator") };
  return {
    // An underscore would mark a key of its own.
    label: new Variant("s", menuLabel(item).replaceAll("_", "__")),
    enabled: new Variant("b", item.enabled ?? true),
    ...(item.submenu && { "children-display": new Variant("s", "submenu") }),
  };
}

/** A menu that the desktop draws: it asks for the entries and tells which one was chosen. */
export class MenuObject implements BusObject {
  readonly interface = INTERFACE;
  /** By number, as the desktop names them; the menu itself is 0. */
  private items: MenuItem[] = [{}];
  private revision = 0;

  constructor(
    private readonly bus: SessionBus,
    private readonly choose: (item: MenuItem) => void,
  ) {}

  /** The host sets the menu again and again; the desktop hears of it only when there is something new to draw. */
  setItems(submenu: MenuItem[]): void {
    const isNew = JSON.stringify(submenu) !== JSON.stringify(this.items[0]?.submenu);
    // Replaced even when nothing looks different, so that choose gets the host's latest objects,
    // including functions, which the JSON comparison does not see.
    this.items = [{ submenu }];
    // The loop also visits what it appends, so numbering goes level by level: with A and B on top
    // and C inside B, they become 1, 2 and 3.
    for (const item of this.items) this.items.push(...(item.submenu ?? []));
    if (!isNew) return;
    this.revision++;
    this.bus.emit(MENU_PATH, `${INTERFACE}.LayoutUpdated`, "ui", [this.revision, 0]);
  }

  private layout(id: number, depth: number): [id: number, properties: Properties, children: Variant[]] {
    const item = this.items[id] ?? {};
    // Each level lowers the depth by one and 0 stops. Starting from -1 it never meets 0, so the
    // whole tree is given; 1 gives just the direct children.
    const children = depth === 0 ? [] : (item.submenu ?? []);
    // Finds the number by object identity, so children must be the very objects that setItems put
    // in the list.
    const inner = children.map((child) => new Variant("(ia{sv}av)", this.layout(this.items.indexOf(child), depth - 1)));
    return [id, id === 0 ? { "children-display": new Variant("s", "submenu") } : propertiesOf(item), inner];
  }

  private event(id: unknown, kind: unknown): void {
    // Other kinds of event and unknown numbers choose nothing, and neither does a disabled entry.
    const item = kind === "clicked" ? this.items[Number(id)] : undefined;
    if (item && item.enabled !== false) this.choose(item);
  }

  readonly methods: BusObject["methods"] = {
    GetLayout: {
      signature: "u(ia{sv}av)",
      run: ([parent, depth]) => [this.revision, this.layout(Number(parent), Number(depth))],
    },
    GetGroupProperties: {
      signature: "a(ia{sv})",
      run: ([ids]) => {
        // An empty list of ids stands for all entries.
        const wanted = Array.isArray(ids) && ids.length ? ids.map(Number) : this.items.keys();
        return [[...wanted].map((id) => [id, propertiesOf(this.items[id] ?? {})])];
      },
    },
    GetProperty: {
      signature: "v",
      // A property that the entry lacks is answered with an empty text, so there is always a
      // variant to write.
      run: ([id, name]) => [propertiesOf(this.items[Number(id)] ?? {})[String(name)] ?? new Variant("s", "")],
    },
    Event: {
      signature: "",
      run: ([id, kind]) => {
        this.event(id, kind);
        return [];
      },
    },
    EventGroup: {
      signature: "ai",
      run: ([events]) => {
        for (const [id, kind] of Array.isArray(events) ? events : []) this.event(id, kind);
        return [[]];
      },
    },
    AboutToShow: { signature: "b", run: () => [false] },
    AboutToShowGroup: { signature: "aiai", run: () => [[], []] },
  };

  properties(): Properties {
    return {
      Version: new Variant("u", 3),
      Status: new Variant("s", "normal"),
      TextDirection: new Variant("s", "ltr"),
      IconThemePath: new Variant("as", []),
    };
  }
}
