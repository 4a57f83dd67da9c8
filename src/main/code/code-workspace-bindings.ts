/*
 * Keeps the folders that users have bound to projects as one JSON object in the settings, keyed by
 * root id, and decides on each request whether such a folder may be used. `load` parses the
 * setting afresh every time and `save` writes the whole map back, so no cached copy can fall out
 * of step. Work inside a folder starts with `open`, which checks the path on disk again, while
 * forgetting and switching touch only the stored row. `onGone` is called once the removal has been
 * saved.
 */
import type { CodeAnswer, CodeRoot } from "../../shared/bridge";
import { isRecord, type UnknownRecord } from "../../shared/is-record";
import type { ShellWindow } from "../../shell";
import { isId, logRefusal, refuse, type WideningQuestion, type WorkspaceDesk } from "./code-workspace-desk";
import { type ProtectedPlaces, type RootDenial, rootDenyReason } from "./code-workspace-paths";

const ENABLED_KEY = "codeWorkspace.enabled";
const ROOTS_KEY = "codeWorkspace.roots";

/** A folder of this computer that is bound to a project, as it is stored. Only the host ever sees the path. */
interface CodeRootBinding {
  /** Who bound it. Several people may use this computer, and none sees the folders of another. */
  userId?: unknown;
  projectId: unknown;
  path: string;
  label?: unknown;
  /** Wins over `trusted`. */
  isolated?: unknown;
  trusted?: unknown;
}

/**
 * What `open` hands out once its checks have passed. `rootReal` is the path as just resolved, not
 * the stored text.
 */
export interface OpenRoot {
  rootReal: string;
  label: string;
  isolated: boolean;
  trusted: boolean;
}

/**
 * These are also the field names in a stored row, so `change` can read and write either flag by
 * name.
 */
type Switch = "isolated" | "trusted";

/** A page alone can make a folder's sessions stricter; what widens their reach, its user confirms to the host. */
const WIDENING: Record<Switch, { to: boolean; ask(label: string): WideningQuestion }> = {
  isolated: {
    to: false,
    ask: (label) => ({
      title: "Turn off Isolated mode",
      message: `Turn off Isolated mode for "${label}"?`,
      detail:
        "Isolated mode blocks your Claude settings, hooks, MCP servers, skills and CLAUDE.md files for this folder. Turning it off lets the session use your own Claude setup again.",
      confirmLabel: "Turn off Isolated mode",
    }),
  },
  trusted: {
    to: true,
    ask: (label) => ({
      title: "Trust this folder",
      message: `Trust the settings in "${label}"?`,
      detail:
        "Hooks and MCP servers defined in this folder will run without approval cards, and the folder's CLAUDE.md instructions will steer the model. Only trust folders whose contents you wrote or have reviewed.",
      confirmLabel: "Trust this folder",
    }),
  },
};

/**
 * Only `path` is checked here. The other fields stay `unknown` and are tested where they are used.
 */
const isBinding = (row: unknown): row is UnknownRecord & CodeRootBinding =>
  isRecord(row) && typeof row.path === "string";
const labelOf = ({ label }: CodeRootBinding) => (label ? String(label) : "Project folder");
/**
 * Only a stored `true` switches a flag on; a missing field, "true" or 1 counts as off.
 */
const switchesOf = ({ isolated, trusted }: CodeRootBinding) => ({
  isolated: isolated === true,
  trusted: trusted === true,
});

/** `onGone` hears of each binding that goes. */
export function createBindings(desk: WorkspaceDesk, onGone: (rootId: string) => void) {
  const { files, rules } = desk;

  function isEnabled(): boolean {
    // The environment variable wins over the setting, which is then not read at all.
    if (desk.env.QOR_CODE_WORKSPACE === "1") return true;
    try {
      return desk.getSetting(ENABLED_KEY) === "1";
    } catch {
      // A settings store that throws leaves the workspace switched off.
      return false;
    }
  }

  function stored(): Map<string, unknown> {
    try {
      const rows: unknown = JSON.parse(desk.getSetting(ROOTS_KEY) ?? "");
      return new Map(isRecord(rows) ? Object.entries(rows) : []);
    } catch {
      return new Map();
    }
  }

  const save = (rows: Map<string, unknown>) => desk.setSetting(ROOTS_KEY, JSON.stringify(Object.fromEntries(rows)));

  /** Everybody's, and rows that are no bindings, which stay as they are. Those from before they had an owner go to the first who comes. */
  function load(): Map<string, unknown> {
    const rows = stored();
    const userId = desk.userId();
    const ownerless = [...rows].filter(([, row]) => isBinding(row) && row.userId === undefined);
    // While nobody is signed in, ownerless rows are left alone, and `isOwn` rejects them.
    if (userId === null || !ownerless.length) return rows;
    // Saved at once below, so that the next user to sign in finds these rows already owned.
    for (const [rootId, row] of ownerless) rows.set(rootId, { ...Object(row), userId });
    save(rows);
    return rows;
  }

  // Without the null test, a row whose owner is null would match while nobody is signed in.
  const isOwn = (row: unknown): row is UnknownRecord & CodeRootBinding =>
    isBinding(row) && desk.userId() !== null && row.userId === desk.userId();

  const own = () => [...load()].flatMap(([rootId, row]) => (isOwn(row) ? [{ rootId, row }] : []));

  function findRoot(projectId: string, rootId: string): CodeRootBinding | null {
    // A row that doesn't exist, belongs to somebody else or hangs on another project gives the
    // same null, so callers can't tell these cases apart.
    const row = load().get(rootId);
    return isOwn(row) && row.projectId === projectId ? row : null;
  }

  // Well-formed ids that match nothing give "unknown-root"; a single malformed one, such as "a/b",
  // turns the answer into "bad-request".
  const missing = (...ids: unknown[]) => refuse(ids.every(isId) ? "unknown-root" : "bad-request");

  /** The system may name the user's folders by a link, while a chosen folder is known by its real path. */
  async function denyReason(real: string): Promise<RootDenial | null> {
    const named = {
      home: desk.home(),
      userData: desk.userData(),
      appData: desk.env.APPDATA,
      localAppData: desk.env.LOCALAPPDATA,
    };
    // A place that can't be resolved keeps the name it was given, so it still takes part in the
    // second check.
    const resolve = async ([name, place]: [string, string | undefined]) =>
      [name, place && (await files.realpath(place).catch(() => place))] as const;
    const resolved: ProtectedPlaces = Object.fromEntries(await Promise.all(Object.entries(named).map(resolve)));
    const { platform, env } = desk;
    // Either check can deny. If home is /home/op but links to /data/op, the folder /data/op/.ssh
    // passes against the names and is caught as "root-protected" against the resolved places.
    return (
      rootDenyReason(real, { ...named, platform, env }, rules) ??
      rootDenyReason(real, { ...resolved, platform, env }, rules)
    );
  }

  // Windows paths differing only in case count as the same folder, so C:\Work and c:\work match.
  const fold = (path: string) => (rules.sep === "\\" ? path.toLowerCase() : path);

  /** The gate before everything that is done in a bound folder: anybody may have moved or replaced it since. */
  async function open(projectId: unknown, rootId: unknown): Promise<CodeAnswer<OpenRoot>> {
    if (!isEnabled()) return refuse("disabled");
    if (!isId(projectId) || !isId(rootId)) return refuse("bad-request");
    const binding = findRoot(projectId, rootId);
    if (!binding) return refuse("unknown-root");
    const real = await files.realpath(binding.path).catch(() => null);
    if (real === null) return refuse("root-missing");
    // The path was already real when it was bound. If it resolves elsewhere now, a link has taken
    // its place, and the binding must not follow it.
    if (fold(real) !== fold(binding.path)) return refuse("root-changed");
    if (await denyReason(real)) return refuse("root-protected");
    // `realpath` succeeds for a plain file too, so the kind has to be checked separately.
    const status = await files.stat(real).catch(() => null);
    if (!status?.isDirectory()) return refuse("root-missing");
    return { ok: true, rootReal: real, label: labelOf(binding), ...switchesOf(binding) };
  }

  async function pickRoot(
    projectId: unknown,
    window: ShellWindow | null,
  ): Promise<CodeAnswer<{ root?: CodeRoot; cancelled?: true }>> {
    if (!isEnabled()) return refuse("disabled");
    if (!isId(projectId)) return refuse("bad-request");
    const chosen = await desk.pickFolder(window);
    // Closing the dialog is a normal outcome and not a refusal; the stored rows stay as they were.
    if (!chosen) return { ok: true, cancelled: true };
    const real = await files.realpath(chosen).catch(() => null);
    const status = real && (await files.stat(real).catch(() => null));
    if (!real || !status) return refuse("root-missing");
    if (!status.isDirectory()) return refuse("not-a-directory");
    const denial = await denyReason(real);
    if (denial) {
      logRefusal("root-pick", denial);
      return refuse(denial);
    }
    // Loaded only after the last `await`, so changes saved while the dialog was open are kept.
    // Nothing between here and `save` may wait, or that would no longer hold.
    const rows = load();
    // A user has one folder per project, so earlier ones give way. Picking the same folder again
    // also yields a new id and a row without `isolated` or `trusted`, which puts both switches
    // back to off.
    const replaced = [...rows].filter(([, row]) => isOwn(row) && row.projectId === projectId).map(([id]) => id);
    for (const id of replaced) rows.delete(id);
    const rootId = desk.randomId();
    const label = rules.basename(real) || "Project folder";
    rows.set(rootId, { userId: desk.userId(), projectId, path: real, label });
    save(rows);
    // Called after saving, so whoever hears of it already finds the old rows gone.
    replaced.forEach(onGone);
    return { ok: true, root: { rootId, label } };
  }

  function listRoots(projectId: unknown): CodeAnswer<{ roots: CodeRoot[] }> {
    if (!isEnabled()) return refuse("disabled");
    if (!isId(projectId)) return refuse("bad-request");
    const roots = own().flatMap(({ rootId, row }) =>
      row.projectId === projectId ? [{ rootId, label: labelOf(row), ...switchesOf(row) }] : [],
    );
    return { ok: true, roots };
  }

  /** Every folder that the user has bound, for the pages' overview. */
  function listAllRoots(): CodeAnswer<{ roots: CodeRoot[] }> {
    if (!isEnabled()) return refuse("disabled");
    // Rows whose project id isn't well formed are left out, since a page could not name them in a
    // later request.
    const roots = own().flatMap(({ rootId, row }) =>
      isId(row.projectId) ? [{ rootId, projectId: row.projectId, label: labelOf(row) }] : [],
    );
    return { ok: true, roots };
  }

  /** Also for a folder that is gone. */
  function forgetRoot(projectId: string, rootId: string): CodeAnswer {
    if (!isEnabled()) return refuse("disabled");
    // Looks only at the stored row and never at the disk, which is why a deleted folder can still
    // be forgotten.
    if (!findRoot(projectId, rootId)) return missing(projectId, rootId);
    const rows = load();
    rows.delete(rootId);
    save(rows);
    onGone(rootId);
    return { ok: true };
  }

  async function change(
    name: Switch,
    projectId: string,
    rootId: string,
    on: unknown,
    window: ShellWindow | null,
  ): Promise<CodeAnswer> {
    if (!isEnabled()) return refuse("disabled");
    if (typeof on !== "boolean") return refuse("bad-request");
    const binding = findRoot(projectId, rootId);
    if (!binding) return missing(projectId, rootId);
    const { to, ask } = WIDENING[name];
    // Asks only when the flag really moves to its wider value: `trusted` from false to true asks,
    // true to true doesn't, and turning `isolated` on never does.
    if (on === to && switchesOf(binding)[name] !== on) {
      // A dialog that fails counts as a no.
      const answer = await desk.confirm(ask(labelOf(binding)), window).catch(() => false);
      if (answer !== true) return refuse("not-confirmed");
    }
    // The question may have stood open for a while, so the row is read again. If it was forgotten
    // or the user has changed meanwhile, the answer no longer applies and nothing is written.
    const rows = load();
    const row = rows.get(rootId);
    if (!isOwn(row)) return refuse("unknown-root");
    rows.set(rootId, { ...row, [name]: on });
    save(rows);
    return { ok: true };
  }

  async function setIsolated(projectId: string, rootId: string, on: boolean, window: ShellWindow | null) {
    const answer = await change("isolated", projectId, rootId, on, window);
    return answer.ok ? { ...answer, isolated: on } : answer;
  }

  async function setTrusted(projectId: string, rootId: string, on: boolean, window: ShellWindow | null) {
    const answer = await change("trusted", projectId, rootId, on, window);
    return answer.ok ? { ...answer, trusted: on } : answer;
  }

  return { isEnabled, openRoot: open, pickRoot, listRoots, listAllRoots, forgetRoot, setIsolated, setTrusted };
}

export type Bindings = ReturnType<typeof createBindings>;
