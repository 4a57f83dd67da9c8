import { type Records, recordsOf } from "../core/records";
import type { Store } from "../core/store";

/** From free to strict. */
const rulings = ["auto", "approve", "deny"] as const;
export type Ruling = (typeof rulings)[number];

export interface ActionSettings {
  mode: "read_only" | "all" | "custom";
  tiers: Record<Risk, Ruling>;
  /** For tools that no agent had used when the setting was saved. */
  new_actions: Ruling;
}

interface SavedSettings extends ActionSettings {
  id: "workspace";
  revision: number;
  updated_at: string;
}

type Risk = "read" | "write" | "destructive";

const defaults: ActionSettings = {
  mode: "all",
  tiers: { read: "auto", write: "approve", destructive: "deny" },
  new_actions: "approve",
};

const tiersOf = ({ mode, tiers }: ActionSettings): Record<Risk, Ruling> => {
  if (mode === "custom") return tiers;
  return mode === "all" ? defaults.tiers : { read: "auto", write: "deny", destructive: "deny" };
};

/** The tools of connected servers say what they do in the first word of their names. */
function riskOf(tool: string): Risk {
  if (/^(get|list|read|find|search)(_|$)/.test(tool)) return "read";
  return /^(delete|remove|purge|drop)(_|$)/.test(tool) ? "destructive" : "write";
}

const stricter = (one: Ruling, other: Ruling): Ruling => (rulings.indexOf(one) > rulings.indexOf(other) ? one : other);

/** How far the workspace lets agents go with the tools of connected servers. It never allows what would ask anyway. */
export class ActionControl {
  private readonly settings: Records<SavedSettings>;
  private readonly firstUses: Records<{ id: string; at: string }>;

  constructor(store: Store) {
    this.settings = recordsOf(store, "action_control");
    this.firstUses = recordsOf(store, "first_tool_use");
  }

  get saved(): SavedSettings | undefined {
    return this.settings.get("workspace");
  }

  get current(): ActionSettings {
    return this.saved ?? defaults;
  }

  save(settings: ActionSettings): void {
    const revision = (this.saved?.revision ?? 0) + 1;
    const updated_at = new Date().toISOString();
    this.settings.put("workspace", { ...settings, id: "workspace", revision, updated_at });
  }

  rulingOn(toolName: string, args: Record<string, unknown>): Ruling {
    if (toolName !== "invoke_mcp_tool") return "auto";
    const tool = String(args.tool);
    const id = `${args.server}.${tool}`;
    const first = this.firstUses.get(id) ?? { id, at: new Date().toISOString() };
    this.firstUses.put("workspace", first);
    if (!this.saved) return "auto";
    const ruling = tiersOf(this.saved)[riskOf(tool)];
    return first.at > this.saved.updated_at ? stricter(ruling, this.saved.new_actions) : ruling;
  }
}
