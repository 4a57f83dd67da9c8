import { listenerSet, perUser } from "@core";
import type { QorBridge } from "@shared/bridge";
import { type CodeSessionController, createCodeSessionController } from "./session-controller";
import { codeSessionStatusOf } from "./session-status";

const SESSION_TITLE_MAX = 60;
const UNTITLED = "New session";

/** One session in the list of a project or a channel. */
export interface CodeSessionEntry {
  key: string;
  /** Of a project, or of the channel that the folder is bound to. */
  projectId: string;
  rootId: string;
  title: string;
  ctl: CodeSessionController;
}

let lastNumber = 0;
let entries: readonly CodeSessionEntry[] = [];
const changes = listenerSet();

function change(next: readonly CodeSessionEntry[]): void {
  entries = next;
  changes.tell();
}

const endAll = (controllers: Iterable<CodeSessionController>) => {
  for (const controller of controllers) controller.dispose();
};

// What one user's session has read and done is not for the next user.
perUser({
  clear() {
    endAll(entries.map(({ ctl }) => ctl));
    change([]);
  },
});

/** The newest first. Every change makes another list. */
export const listCodeSessions = (): readonly CodeSessionEntry[] => entries;

export const subscribeToCodeSessions = changes.add;

export function addCodeSession(projectId: string, rootId: string, host: Partial<QorBridge>): CodeSessionEntry {
  const key = `s${++lastNumber}`;
  const entry = { key, projectId, rootId, title: UNTITLED, ctl: createCodeSessionController(host) };
  change([entry, ...entries]);
  return entry;
}

export const findCodeSession = (key: string | null | undefined): CodeSessionEntry | undefined =>
  entries.find((entry) => entry.key === key);

/** Names a session after its first prompt. */
export function titleCodeSession(key: string, text: string): void {
  const words = text.replace(/\s+/g, " ").trim();
  const title = words.length > SESSION_TITLE_MAX ? `${words.slice(0, SESSION_TITLE_MAX - 1)}…` : words;
  if (!title || findCodeSession(key)?.title !== UNTITLED) return;
  change(entries.map((entry) => (entry.key === key ? { ...entry, title } : entry)));
}

/** Ends a session that still runs. */
export function removeCodeSession(key: string): void {
  const entry = findCodeSession(key);
  if (!entry) return;
  entry.ctl.dispose();
  change(entries.filter((other) => other !== entry));
}

const NOBODY: ReadonlySet<string> = new Set();
let needing = NOBODY;

/** Projects and channels with a session that waits for the user; the same set as long as they are the same. */
export function projectsNeedingYou(): ReadonlySet<string> {
  const ids = entries.flatMap(({ projectId, ctl }) =>
    codeSessionStatusOf(ctl.getState()) === "needs-you" ? [projectId] : [],
  );
  const now = new Set(ids);
  if (now.size !== needing.size || ids.some((id) => !needing.has(id))) needing = now.size > 0 ? now : NOBODY;
  return needing;
}

/** Hears of every change, of the list and of each session in it. */
export function subscribeToAllSessions(listener: () => void): () => void {
  let controllers: (() => void)[] = [];
  const leave = () => {
    for (const stop of controllers) stop();
  };
  const attach = () => {
    leave();
    controllers = entries.map(({ ctl }) => ctl.subscribe(listener));
  };
  attach();
  const stop = subscribeToCodeSessions(() => {
    attach();
    listener();
  });
  return () => {
    stop();
    leave();
  };
}

/** In the classic look a folder has one session, which lasts while its project is not on screen. */
const classicControllers = new Map<string, CodeSessionController>();
perUser({
  clear() {
    endAll(classicControllers.values());
    classicControllers.clear();
  },
});

/** That of a folder; made when it is first asked for. */
export function getProjectCodeSessionController(
  projectId: string,
  rootId: string,
  host: Partial<QorBridge> = {},
): CodeSessionController {
  const key = `${projectId}:${rootId}`;
  const known = classicControllers.get(key);
  if (known) return known;
  const made = createCodeSessionController(host);
  classicControllers.set(key, made);
  return made;
}

/** A project has another folder now: the session in the one before would go on without a screen. */
export function endReplacedSessions(projectId: string, rootId: string): void {
  for (const [key, controller] of classicControllers) {
    if (!key.startsWith(`${projectId}:`) || key === `${projectId}:${rootId}`) continue;
    controller.dispose();
    classicControllers.delete(key);
  }
}
