/*
 * Judges a tool call by its name, arguments and resolved form: whether it runs a shell, touches
 * something sensitive, leaves this computer, and which lasting permission it may get. Target and
 * command are extracted first, the location follows from the target, and the scopes follow from
 * all of these. The engine's offer is only ever cut down by this judgement, and "once" always
 * remains.
 */
import { asFields, wordsOf } from "../wire-values";
import { type ActionLocation, type DecisionScope, isDecisionScope } from "./approval-record";

/** Finds a word in a tool's name: between blanks, "_", ":" and "-". */
const nameHolds = (...words: string[]) => new RegExp(`(?:^|[_:\\s-])(?:${words.join("|")})(?:$|[_:\\s-])`, "i");

const SHELL_TOOL = nameHolds("bash", "shell", "terminal", "command", "run_shell", "execute_command");
const SENSITIVE_TOOL = nameHolds("save_skill", "delete", "destroy", "credential", "secret", "permission");
/**
 * Matches anywhere in the name, unlike the two patterns above, so "slackbot" counts as well.
 */
const OUTWARD_TOOL = /slack|email|webhook|publish|send_message|post_message|connector|social/i;
const WEB_ADDRESS = /^https?:\/\//i;
/**
 * Compared with `URL.hostname`, which keeps the brackets around an IPv6 address and leaves out the
 * port.
 */
const THIS_COMPUTER = new Set(["localhost", "127.0.0.1", "[::1]"]);

/**
 * The order of the names is their rank: the first one that holds text wins.
 */
const firstWords = (source: unknown, names: readonly string[]): string | null => {
  const fields = asFields(source);
  for (const name of names) {
    const text = wordsOf(fields?.[name]);
    if (text) return text;
  }
  return null;
};

export const isShellTool = (toolName: string): boolean => SHELL_TOOL.test(toolName);

export const isSensitiveTool = (toolName: string, scopeLabel?: string | null): boolean =>
  SENSITIVE_TOOL.test(toolName) || scopeLabel === "destructive";

export const approvalShellCommand = (toolName: string, args: unknown): string | null =>
  isShellTool(toolName) ? firstWords(args, ["command", "cmd", "script"]) : null;

const TARGETS = ["target", "url", "channel", "path"];

/** Where the call goes: an address, a channel or a path. */
export const approvalExactTarget = (resolvedCall: unknown, args: unknown): string | null =>
  firstWords(resolvedCall, TARGETS) ?? firstWords(args, TARGETS);

/** The parsed host decides: "http://localhost:80@elsewhere.example/" only begins like an address of this computer. */
function leavesThisComputer(target: string): boolean {
  if (!WEB_ADDRESS.test(target)) return false;
  // An address that looks like the web but cannot be parsed counts as leaving, the more careful
  // answer.
  return !URL.canParse(target) || !THIS_COMPUTER.has(new URL(target).hostname);
}

export function approvalActionLocation(
  explicit: unknown,
  toolName: string,
  resolvedCall?: unknown,
  args?: unknown,
): ActionLocation {
  if (explicit === "external" || explicit === "local") return explicit;
  // Trimmed because the address pattern is tied to the start: a leading blank would make a web
  // address look local.
  const target = approvalExactTarget(resolvedCall, args)?.trim() ?? "";
  return leavesThisComputer(target) || OUTWARD_TOOL.test(toolName) ? "external" : "local";
}

export interface DecisionScopeFacts {
  toolName: string;
  /** What the engine offers. It can only narrow what the call allows. */
  advertised: unknown;
  command: string | null;
  actionLocation: ActionLocation;
  taskId?: string | null;
  exactTarget: string | null;
  scopeLabel?: string | null;
}

/** The one lasting permission that this kind of call may be given, if any. */
function lastingScope(facts: DecisionScopeFacts): DecisionScope | null {
  // The order sets the limits. Shell tools come first, so they can get at most their exact command
  // and never the whole tool. Sensitive tools are turned away before the location could earn them
  // "always_tool".
  const { toolName, command, actionLocation, taskId, exactTarget, scopeLabel } = facts;
  if (isShellTool(toolName)) return command ? "always_command" : null;
  if (isSensitiveTool(toolName, scopeLabel)) return null;
  if (actionLocation === "local") return "always_tool";
  return taskId && exactTarget ? "always_task" : null;
}

export function approvalDecisionScopes(facts: DecisionScopeFacts): DecisionScope[] {
  const advertised = Array.isArray(facts.advertised) ? facts.advertised.filter(isDecisionScope) : [];
  const lasting = lastingScope(facts);
  // For "run_shell" with a command, an offer of "always_tool" and "always_command" keeps just the
  // second, and "once" is then put in front.
  const offered = [...new Set(advertised)].filter((scope) => scope === "once" || scope === lasting);
  return offered.includes("once") ? offered : ["once", ...offered];
}
