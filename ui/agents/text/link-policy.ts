import { API_BASE, isValidRunId, safeImageUrl } from "@core";
import { isFirstPartyHost as isHostOf } from "@shared/link-safety";

/** The engine's own host counts exactly; its subdomains do not. */
const ENGINE_HOSTS: readonly string[] = URL.canParse(API_BASE) ? [new URL(API_BASE).hostname] : [];

/** The service's own hosts. The host process asks no confirmation for them, by the same list. */
export const isFirstPartyHost = (host: unknown, extraHosts = ENGINE_HOSTS): boolean => isHostOf(host, extraHosts);

export type ImageLoad = "direct" | "click" | "block";

const isBlob = (address: string) => /^blob:/i.test(address);

/** The address that a picture is fetched from, or null. */
export function imageAddress(src: unknown): string | null {
  const address = typeof src === "string" ? src.trim() : "";
  return isBlob(address) ? address : safeImageUrl(address);
}

/** Whether a picture loads at once, only when the user asks for it, or never: whoever keeps it learns who reads it. */
export function imageLoadPolicy(src: unknown, extraHosts = ENGINE_HOSTS): ImageLoad {
  const address = imageAddress(src);
  if (!address) return "block";
  if (isBlob(address) || /^(?:data:|\/)/i.test(address)) return "direct";
  if (!URL.canParse(address)) return "block";
  const { protocol, hostname } = new URL(address);
  return protocol === "https:" && isFirstPartyHost(hostname, extraHosts) ? "direct" : "click";
}

export const WORK_OBJECT_TYPES = ["task", "run", "approval", "deliverable"] as const;
export type WorkObjectType = (typeof WORK_OBJECT_TYPES)[number];

/** A piece of work that a link names. */
export interface WorkObjectRef {
  type: WorkObjectType;
  id: string;
}

const WORK_OBJECT_LINK = /^qor:\/\/([a-z]+)\/([^/?#\s]+)\/?$/i;
const TASK_KEY = /^TASK-\d{1,9}$/i;
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
const DELIVERABLE_ID = /^[\w-]{4,64}$/;

function decoded(segment: string): string | null {
  try {
    return decodeURIComponent(segment);
  } catch {
    return null;
  }
}

function checkedId(type: WorkObjectType, id: string): string | null {
  if (type === "task") return TASK_KEY.test(id) ? id.toUpperCase() : UUID.test(id) ? id : null;
  return (type === "deliverable" ? DELIVERABLE_ID.test(id) : isValidRunId(id)) ? id : null;
}

export function parseWorkObjectLink(text: unknown): WorkObjectRef | null {
  const [, word = "", segment = ""] = (typeof text === "string" && WORK_OBJECT_LINK.exec(text.trim())) || [];
  const type = WORK_OBJECT_TYPES.find((known) => known === word.toLowerCase());
  const id = type && checkedId(type, decoded(segment) ?? "");
  return type && id ? { type, id } : null;
}
