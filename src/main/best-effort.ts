/** For what the desktop may not offer or what has already gone: a failure changes nothing for the user. */
export function bestEffort(action: () => unknown): void {
  try {
    action();
  } catch {}
}
