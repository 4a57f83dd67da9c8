import { bridge, onUserAuthCleared } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import type { ApprovalRecord } from "../approvals";
import { WORK_OBJECT_TYPES, type WorkObjectRef } from "../text/link-policy";
import { isFilled } from "../wire-values";
import { type FetchedWorkObject, fetchWorkObject } from "./fetch-work-object";
import { mergeWorkObject, type WorkObject } from "./work-object";

type Listener = (object: WorkObject) => void;

interface Load {
  answer: Promise<WorkObject | null>;
  /** A change was announced while the engine was answering: the version that there is now, or 0 when not known. */
  announced?: number;
}

/** What is known for the signed-in user. Another user gets another one, so that late answers go nowhere. */
const emptyStore = () => ({
  objects: new Map<string, WorkObject>(),
  gone: new Set<string>(),
  loads: new Map<string, Load>(),
  approvals: new Map<string, ApprovalRecord>(),
});

let store = emptyStore();
const listeners = new Map<string, Set<Listener>>();

const keyOf = ({ type, id }: WorkObjectRef) => `${type}:${id}`;

export function clearWorkObjectCache(): void {
  store = emptyStore();
}
onUserAuthCleared(clearWorkObjectCache);

const MAX_FETCHES = 4;
let running = 0;
const waiting: (() => void)[] = [];

/** Keeps a page full of cards from flooding the engine. */
async function withFetchSlot<T>(task: () => Promise<T>): Promise<T> {
  if (running === MAX_FETCHES) await new Promise<void>((start) => waiting.push(start));
  else running += 1;
  try {
    return await task();
  } finally {
    const next = waiting.shift();
    // The slot passes on as it is.
    if (next) next();
    else running -= 1;
  }
}

export const cachedWorkObject = (ref: WorkObjectRef): WorkObject | null => store.objects.get(keyOf(ref)) ?? null;

export const cachedApprovalRecord = (id: string): ApprovalRecord | null => store.approvals.get(id) ?? null;

const versionOf = (found: FetchedWorkObject): number => (found && found !== "gone" ? found.version : 0);

async function load(ref: WorkObjectRef, own: typeof store): Promise<WorkObject | null> {
  const key = keyOf(ref);
  const ask = () =>
    withFetchSlot(() => fetchWorkObject(ref, (record) => own.approvals.set(record.id, record))).catch(() => null);
  let found = await ask();
  const announced = own.loads.get(key)?.announced;
  // The engine may have answered before the change that it announced meanwhile.
  if (announced !== undefined && (announced === 0 || versionOf(found) < announced)) found = await ask();

  own.loads.delete(key);
  if (own !== store) return null;
  if (found === "gone") own.gone.add(key);
  else if (found) {
    own.gone.delete(key);
    own.objects.set(key, mergeWorkObject(own.objects.get(key), found));
  }
  return own.objects.get(key) ?? null;
}

/** Never rejects. */
export function loadWorkObject(ref: WorkObjectRef, force = false): Promise<WorkObject | null> {
  const key = keyOf(ref);
  const known = store.objects.get(key);
  if (!force && (known || store.gone.has(key))) return Promise.resolve(known ?? null);
  const open = store.loads.get(key);
  if (open) return open.answer;
  const answer = load(ref, store);
  store.loads.set(key, { answer });
  return answer;
}

/** Tells of fresh copies after a change. */
export function subscribeWorkObject(ref: WorkObjectRef, listener: Listener): () => void {
  const key = keyOf(ref);
  const own = listeners.get(key) ?? new Set();
  listeners.set(key, own.add(listener));
  return () => {
    own.delete(listener);
    if (own.size === 0 && listeners.get(key) === own) listeners.delete(key);
  };
}

export function invalidateWorkObject(type: string, id: string, version: number): void {
  const known = WORK_OBJECT_TYPES.find((word) => word === type);
  if (!known || !id) return;
  const ref = { type: known, id };
  const key = keyOf(ref);
  if (version > 0 && (store.objects.get(key)?.version ?? -1) >= version) return;
  store.gone.delete(key);
  const open = store.loads.get(key);
  if (open) open.announced = version === 0 ? 0 : Math.max(version, open.announced ?? version);
  if (!listeners.has(key)) {
    store.objects.delete(key);
    store.approvals.delete(id);
    return;
  }
  void loadWorkObject(ref, true).then((fresh) => {
    for (const listener of fresh ? [...(listeners.get(key) ?? [])] : []) if (fresh) listener(fresh);
  });
}

export function handleWorkObjectEvent({ type, entity_type: entity, id, version }: ChannelEvent): void {
  if (type !== "work_object.invalidate" && type !== "work_object.invalidated") return;
  if (isFilled(entity) && isFilled(id)) {
    invalidateWorkObject(entity, id, typeof version === "number" ? version : 0);
  }
}

let isListening = false;

/** Follows the engine's word of changes for as long as the page lives. */
export function ensureWorkObjectListener(): void {
  const subscribe = bridge()?.onChannelEvent;
  if (isListening || !subscribe) return;
  isListening = true;
  subscribe(handleWorkObjectEvent);
}
