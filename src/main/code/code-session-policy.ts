import { isRecord, type UnknownRecord } from "../../shared/is-record";
import type { WorkspaceDesk } from "./code-workspace-desk";
import { badSegment, isInside, isUncLike, type PathRules, splitPath } from "./code-workspace-paths";

/**
 * What the host thinks of a tool call before anybody is asked. A model wrote its input, so every path in it is followed to
 * where it really leads. What cannot be judged is asked; what breaks a rule is never offered.
 */

export const READ_TOOLS: readonly string[] = ["Read", "Glob", "Grep"];

/** The field of a tool's input that names what it works on. */
const PATH_FIELD = new Map([
  ["Read", "file_path"],
  ["Write", "file_path"],
  ["Edit", "file_path"],
  ["MultiEdit", "file_path"],
  ["NotebookEdit", "notebook_path"],
  ["Glob", "path"],
  ["Grep", "path"],
]);
/** Which files a search is about; what "Grep" looks for in them is no path. */
const FILTER_FIELD = new Map([
  ["Glob", "pattern"],
  ["Grep", "glob"],
]);

const MAX_FIELD_CHARS = 20_000;
const MAX_COMMAND_CHARS = 8_000;
const MAX_DESCRIPTION_CHARS = 500;
const MAX_OTHER_PREVIEW = 2_000;
const MAX_TOOL_NAME = 200;
const MAX_EDITS = 50;
const MAX_PATH_CHARS = 4_096;
const MAX_LEVELS = 64;

export type DenyReason =
  "bad-command" | "command-too-long" | "bad-path" | "outside-root" | "denied" | "not-found" | "policy-error";
export type CodePermissionKind = "bash" | "write" | "edit" | "other";
/** What a permission card shows: bounded, and relative to the folder. */
export type CodePermissionPayload = UnknownRecord;

export type Verdict =
  | { action: "deny"; reason: DenyReason; message: string }
  | { action: "allow" }
  | {
      action: "ask";
      kind: CodePermissionKind;
      payload: CodePermissionPayload;
      /** Asked once more when the user has allowed it: they may have taken minutes. */
      recheck(): Promise<DenyReason | null>;
    };

export interface PolicyContext {
  rootReal: string;
  files: Pick<WorkspaceDesk["files"], "realpath" | "lstat">;
  rules: PathRules;
}

export const deny = (reason: DenyReason): Verdict => ({
  action: "deny",
  reason,
  message: `Denied by the code workspace policy (${reason}).`,
});
const nothingChanges = async () => null;

type Target = { real: string; rel: string } | { err: DenyReason };
const OUTSIDE = { err: "outside-root" } as const;

/** A file that is still to be written lies where its deepest folder that exists lies. */
export async function resolveTarget(target: unknown, { rootReal, files, rules }: PolicyContext): Promise<Target> {
  if (typeof target !== "string" || target === "" || target.length > MAX_PATH_CHARS || target.includes("\0"))
    return { err: "bad-path" };
  // A tool may trim what it was given, and "\t/etc/hosts" would then no longer lie in the folder.
  if (target !== target.trim()) return { err: "bad-path" };
  // It may also compose the letters, and the name so written may be a link that leads elsewhere.
  const composed = target.normalize("NFC");
  if (composed !== target) {
    const other = await resolveTarget(composed, { rootReal, files, rules });
    if ("err" in other) return other;
  }
  // A tool may read the tilde as the home folder.
  if (isUncLike(target) || /^~(?:$|[/\\])/.test(target)) return OUTSIDE;
  const absolute = rules.resolve(rootReal, target);
  if (isUncLike(absolute) || (await climbsFromLink(target))) return OUTSIDE;
  const missing: string[] = [];
  let current = absolute;
  for (let level = 0; level < MAX_LEVELS; level++) {
    const real = await files.realpath(current).catch(() => null);
    if (real !== null) return judge(rules.join(real, ...missing));
    // Something is there and leads nowhere: writing to it would make a file wherever it points.
    if (await exists(current)) return OUTSIDE;
    const parent = rules.dirname(current);
    if (parent === current) return { err: "not-found" };
    missing.unshift(rules.basename(current));
    current = parent;
  }
  return { err: "bad-path" };

  function judge(real: string): Target {
    if (isUncLike(real) || !isInside(rootReal, real, rules)) return OUTSIDE;
    const rel = rules.relative(rootReal, real);
    const reasons = rel === "" ? [] : splitPath(rel).map(badSegment);
    if (reasons.includes("denied")) return { err: "denied" };
    return reasons.some(Boolean) ? { err: "bad-path" } : { real, rel };
  }

  function exists(path: string): Promise<boolean> {
    return files.lstat(path).then(
      () => true,
      () => false,
    );
  }

  /**
   * The system takes "link/.." for the folder above the link's target, while a tidied path means the link's own. Which of
   * them the tool will open is not known here, so such a path is refused.
   */
  async function climbsFromLink(path: string): Promise<boolean> {
    let at = rules.isAbsolute(path) ? rules.parse(path).root : rootReal;
    for (const segment of splitPath(rules.isAbsolute(path) ? path.slice(at.length) : path)) {
      if (segment === ".." && (await files.lstat(at).catch(() => null))?.isSymbolicLink()) return true;
      at = rules.join(at, segment);
    }
    return false;
  }
}

/** How the tool would expand the pattern is not reasoned about: what could leave the folder is refused. */
function patternEscapes(pattern: unknown, rules: PathRules): boolean {
  if (typeof pattern !== "string") return false;
  if (rules.isAbsolute(pattern) || isUncLike(pattern) || /^[A-Za-z]:/.test(pattern) || pattern.includes(".."))
    return true;
  return /[{,]\s*(?:[/\\]|[A-Za-z]:)/.test(pattern);
}

/** A text for a card, and whether it lost its end. */
function clip(value: unknown, longest: number): [text: string, wasCut: boolean] {
  const text = value === undefined || value === null ? "" : String(value);
  return [text.slice(0, longest), text.length > longest];
}

function otherPayload(tool: string, input: UnknownRecord): CodePermissionPayload {
  let json = "";
  try {
    json = JSON.stringify(input);
  } catch {}
  const [preview, truncated] = clip(json, MAX_OTHER_PREVIEW);
  return { tool: tool.slice(0, MAX_TOOL_NAME), preview, truncated };
}

function editOf(edit: unknown) {
  const fields = isRecord(edit) ? edit : {};
  const [oldString, oldCut] = clip(fields.old_string, MAX_FIELD_CHARS);
  const [newString, newCut] = clip(fields.new_string, MAX_FIELD_CHARS);
  return { shown: { oldString, newString, replaceAll: Boolean(fields.replace_all) }, wasCut: oldCut || newCut };
}

export function buildPayload(tool: string, input: UnknownRecord, rel: string): CodePermissionPayload {
  const path = rel || ".";
  if (tool === "Write") {
    const [content, truncated] = clip(input.content, MAX_FIELD_CHARS);
    const bytes = typeof input.content === "string" ? Buffer.byteLength(input.content) : 0;
    return { path, content, bytes, truncated };
  }
  if (tool === "Edit") {
    const { shown, wasCut } = editOf(input);
    return { path, ...shown, replaceAll: input.replace_all === true, truncated: wasCut };
  }
  if (tool === "MultiEdit") {
    const all: unknown[] = Array.isArray(input.edits) ? input.edits : [];
    const edits = all.slice(0, MAX_EDITS).map(editOf);
    const truncated = all.length > MAX_EDITS || edits.some(({ wasCut }) => wasCut);
    return { path, edits: edits.map(({ shown }) => shown), truncated };
  }
  if (tool === "NotebookEdit") {
    const [newSource, truncated] = clip(input.new_source, MAX_FIELD_CHARS);
    const cellId = input.cell_id === undefined || input.cell_id === null ? null : String(input.cell_id);
    return { path, editMode: input.edit_mode ? String(input.edit_mode) : "replace", cellId, newSource, truncated };
  }
  return { path };
}

function judgeCommand(input: UnknownRecord): Verdict {
  const command = typeof input.command === "string" ? input.command : "";
  if (!command.trim()) return deny("bad-command");
  // It runs in full once it is allowed, so no card may hide a part of it.
  if (command.length > MAX_COMMAND_CHARS) return deny("command-too-long");
  const [description] = clip(input.description, MAX_DESCRIPTION_CHARS);
  const payload = { command, description, truncated: false, background: input.run_in_background === true };
  return { action: "ask", kind: "bash", payload, recheck: nothingChanges };
}

export async function decide(tool: string, given: unknown, context: PolicyContext): Promise<Verdict> {
  const input = isRecord(given) ? given : {};
  if (tool === "Bash") return judgeCommand(input);
  const field = PATH_FIELD.get(tool);
  if (!field) return { action: "ask", kind: "other", payload: otherPayload(tool, input), recheck: nothingChanges };

  const named = input[field];
  const filter = FILTER_FIELD.get(tool);
  const searchesEverything = filter !== undefined && (named === undefined || named === null || named === "");
  const target = searchesEverything ? null : await resolveTarget(named, context);
  if (target && "err" in target) return deny(target.err);
  if (filter && patternEscapes(input[filter], context.rules)) return deny("outside-root");
  if (!target || READ_TOOLS.includes(tool)) return { action: "allow" };
  return {
    action: "ask",
    kind: tool === "Write" ? "write" : "edit",
    payload: buildPayload(tool, input, target.rel),
    async recheck() {
      const now = await resolveTarget(named, context);
      if ("err" in now) return now.err;
      return now.real === target.real ? null : "outside-root";
    },
  };
}
