const listeners = new Set<() => void>();

/** A project was saved: lists that name it load again. */
export const notifyProjectSaved = (): void => {
  for (const listener of listeners) listener();
};

/** Gives the way to stop. */
export function onProjectSaved(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}
