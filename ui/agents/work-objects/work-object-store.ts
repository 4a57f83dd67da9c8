/*
 * Keeps work objects in a shared query whose entries do not grow old with time. They are asked for
 * again when a channel event names a newer version, when the line comes back, or when a card is
 * reloaded. A fresh answer is merged with the cached object.
 */
import { bridge, fetchShared, invalidate, onLineBack, readShared, type SharedQuery, sharedQuery } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import type { ApprovalRecord } from "../approvals";
import { WORK_OBJECT_TYPES, type WorkObjectRef } from "../text/link-policy";
import { isFilled } from "../wire-values";
import { fetchWorkObject } from "./fetch-work-object";
import { mergeWorkObject, type WorkObject } from "./work-object";

interface KnownWork {
  /** Null for what does not exist, or not for this user. */
  object: WorkObject | null;
  /** What an approval was made from. */
  approval?: ApprovalRecord;
}

export const WORK_OBJECTS: SharedQuery<WorkObjectRef, KnownWork> = sharedQuery(
  "work objects",
  async (ref) => {
    const known: KnownWork = { object: cachedWorkObject(ref) };
    // fetchWorkObject returns only the drawn object, so the approval record behind it comes back
    // through this callback.
    const remember = (record: ApprovalRecord) => {
      known.approval = record;
    };
    const found = await fetchWorkObject(ref, remember);
    // Not knowing is a failure, not an answer, so it is not stored as if the object were missing.
    if (!found) throw new Error("Nobody can tell at the moment");
    return found === "gone" ? known : { ...known, object: mergeWorkObject(known.object, found) };
  },
  { freshMs: Number.POSITIVE_INFINITY },
);

export const cachedWorkObject = (ref: WorkObjectRef): WorkObject | null =>
  readShared(WORK_OBJECTS, ref)?.object ?? null;

/** Never rejects. */
export const loadWorkObject = (ref: WorkObjectRef): Promise<WorkObject | null> =>
  fetchShared(WORK_OBJECTS, ref).then(
    ({ object }) => object,
    () => null,
  );

export function invalidateWorkObject(type: string, id: string, version: number): void {
  const known = WORK_OBJECT_TYPES.find((word) => word === type);
  if (!known || !id) return;
  const ref = { type: known, id };
  // Version 0 stands for an event without one and always invalidates. Otherwise the event must be
  // newer: with version 5 cached, 5 does nothing and 6 invalidates. Nothing cached counts as -1.
  if (version === 0 || (cachedWorkObject(ref)?.version ?? -1) < version) invalidate(WORK_OBJECTS, ref);
}

export function handleWorkObjectEvent({ type, entity_type: entity, id, version }: ChannelEvent): void {
  if (type !== "work_object.invalidate" && type !== "work_object.invalidated") return;
  if (isFilled(entity) && isFilled(id)) {
    invalidateWorkObject(entity, id, typeof version === "number" ? version : 0);
  }
}

/**
 * One flag for the whole module: every embed asks for the listener, and only the first gets to
 * subscribe.
 */
let isListening = false;

/** Follows the engine's word of changes for as long as the page lives. */
export function ensureWorkObjectListener(): void {
  const subscribe = bridge()?.onChannelEvent;
  // Without a bridge the flag stays false, so a later call can still subscribe.
  if (isListening || !subscribe) return;
  isListening = true;
  subscribe(handleWorkObjectEvent);
  // Events may have been missed while the line was down, so every entry is invalidated.
  onLineBack(() => invalidate(WORK_OBJECTS));
}
