/*
 * Tries both kinds in turn; the kind is part of the link's prefix, so at most one can match and
 * their order is free.
 */
import type { WorkObjectRef } from "../../shared/bridge";
import { readLinkId } from "./link-id";

export const WORK_OBJECT_ID_RE = { approval: /^[A-Za-z0-9_-]{1,80}$/, deliverable: /^[A-Za-z0-9_-]{4,64}$/ };

const TYPES = ["approval", "deliverable"] as const;

export function parseWorkObjectDeepLink(url: unknown): WorkObjectRef | null {
  for (const type of TYPES) {
    const id = readLinkId(url, type, WORK_OBJECT_ID_RE[type]);
    if (id) return { type, id };
  }
  return null;
}
