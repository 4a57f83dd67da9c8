import type { OpenRoot } from "./code-workspace-bindings";
import { DENIED_PATTERNS } from "./code-workspace-paths";

/**
 * Which of Claude Code's settings a session loads: its user's own; also the folder's, once that is trusted; or none.
 * Isolated wins over trusted.
 */
export type CodeRootMode = "untrusted" | "trusted" | "isolated";

export const modeOf = ({ isolated, trusted }: Pick<OpenRoot, "isolated" | "trusted">): CodeRootMode =>
  isolated ? "isolated" : trusted ? "trusted" : "untrusted";

export const ASK_TOOLS: readonly string[] = Object.freeze([
  "Bash",
  "Read",
  "Glob",
  "Grep",
  "Edit",
  "MultiEdit",
  "Write",
  "NotebookEdit",
  "WebFetch",
  "WebSearch",
]);

/** Switch off what no settings source controls. */
export const ISOLATED_ENV = { CLAUDE_CODE_DISABLE_AUTO_MEMORY: "1", CLAUDE_CODE_DISABLE_CLAUDE_MDS: "1" } as const;
export const ISOLATED_EXTRA_ARGS = { "safe-mode": null, "disable-slash-commands": null } as const;

/** With an allow rule in its user's settings, Claude Code would otherwise run a tool without asking the host. */
export async function askHostHook() {
  return {
    hookSpecificOutput: {
      hookEventName: "PreToolUse",
      permissionDecision: "ask",
      permissionDecisionReason: "Every tool call is approved by the host (QOR code workspace)",
    },
  } as const;
}

interface SessionParts<CanUseTool, SpawnHook> {
  rootReal: string;
  mode: CodeRootMode;
  launchCommand: string;
  env: Record<string, string>;
  canUseTool: CanUseTool;
  spawnHook: SpawnHook;
  abortController: AbortController;
}

function ofMode(mode: CodeRootMode) {
  const sources: ("user" | "project" | "local")[] = mode === "trusted" ? ["user", "project", "local"] : ["user"];
  if (mode !== "isolated") return { settingSources: sources };
  return { settingSources: [], strictMcpConfig: true, extraArgs: { ...ISOLATED_EXTRA_ARGS } };
}

export function buildSdkOptions<CanUseTool, SpawnHook>(parts: SessionParts<CanUseTool, SpawnHook>) {
  const isIsolated = parts.mode === "isolated";
  return {
    cwd: parts.rootReal,
    pathToClaudeCodeExecutable: parts.launchCommand,
    spawnClaudeCodeProcess: parts.spawnHook,
    permissionMode: "default" as const,
    allowedTools: [],
    canUseTool: parts.canUseTool,
    hooks: { PreToolUse: [{ hooks: [askHostHook] }] },
    settings: {
      permissions: {
        ask: [...ASK_TOOLS],
        // A search reads files without naming them; these rules hold for it too.
        deny: DENIED_PATTERNS.map((pattern) => `Read(${pattern})`),
        disableBypassPermissionsMode: "disable" as const,
      },
      ...(isIsolated && { autoMemoryEnabled: false }),
    },
    // Older versions of the tool read them nowhere else.
    settingsDelivery: "argv" as const,
    includePartialMessages: true,
    abortController: parts.abortController,
    systemPrompt: { type: "preset" as const, preset: "claude_code" as const },
    env: { ...parts.env, ...(isIsolated && ISOLATED_ENV) },
    ...ofMode(parts.mode),
  };
}
