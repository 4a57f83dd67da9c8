/** Who wants to hear of something. One of them that fails keeps none of the others from it. */
export function listenerSet<Heard extends unknown[] = []>() {
  const listeners = new Set<(...heard: Heard) => void>();
  return {
    /** Gives the way to stop listening. */
    add(listener: (...heard: Heard) => void): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    tell(...heard: Heard): void {
      for (const listener of [...listeners]) {
        try {
          listener(...heard);
        } catch (error) {
          console.error("[listener]", error);
        }
      }
    },
  };
}
