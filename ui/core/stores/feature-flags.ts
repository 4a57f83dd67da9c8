import { localStore } from "../session";

/** Features that are on unless somebody has switched them off; all others are off at first. */
export const DEFAULT_ON_FEATURE_FLAGS: ReadonlySet<string> = new Set(["capability-library"]);

/** Detail: `flag` and `on`. */
export const FEATURE_FLAG_EVENT = "qor:feature-flag";

const keyOf = (flag: string) => `qor:flag:${flag}`;

/** Whether a feature is on on this computer. */
export function isFeatureEnabled(flag: string): boolean {
  const stored = localStore.get(keyOf(flag));
  if (stored === "1" || stored === "off") return stored === "1";
  return DEFAULT_ON_FEATURE_FLAGS.has(flag);
}

export function setFeatureFlag(flag: string, on: boolean): void {
  const isDefault = on === DEFAULT_ON_FEATURE_FLAGS.has(flag);
  localStore.set(keyOf(flag), isDefault ? null : on ? "1" : "off");
  window.dispatchEvent(new CustomEvent(FEATURE_FLAG_EVENT, { detail: { flag, on } }));
}
