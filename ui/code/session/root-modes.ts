/** What of Claude Code's own settings a session in a folder loads. */
export type CodeRootMode = "untrusted" | "trusted" | "isolated";

/**
 * Isolated outranks trusted: with both set, codeRootModeOf gives "isolated".
 */
export interface CodeRootFlags {
  isolated: boolean;
  trusted: boolean;
}

/** How the next session in a folder starts. */
export const codeRootModeOf = ({ isolated, trusted }: CodeRootFlags): CodeRootMode =>
  isolated ? "isolated" : trusted ? "trusted" : "untrusted";

/**
 * Checks a mode that comes in as an unknown value. Anything but the three exact words gives null,
 * so an unknown mode is not taken for one of them.
 */
export const readRootMode = (value: unknown): CodeRootMode | null =>
  value === "untrusted" || value === "trusted" || value === "isolated" ? value : null;

/**
 * The Record type asks for texts for each mode, so a mode added without them does not compile.
 */
export const TRUST_MODE_TEXTS: Record<CodeRootMode, { label: string; line: string }> = {
  untrusted: {
    label: "Untrusted",
    line: "Uses your own Claude settings. Nothing from this folder (hooks, MCP servers, CLAUDE.md) is loaded.",
  },
  trusted: {
    label: "Trusted",
    line: "Also loads this folder’s settings. Its hooks and MCP servers run without approval cards.",
  },
  isolated: {
    label: "Isolated",
    line: "Loads no settings, hooks, MCP servers, skills or CLAUDE.md at all.",
  },
};

export const MODE_CHANGE_NOTE = "Changes apply to the next session, not the one that is running.";
