import { type ComponentType, type ReactNode, useEffect, useState } from "react";

interface Part<Props> {
  component?: ComponentType<Props>;
  fetch: () => Promise<void>;
}

const notFetched = new Set<() => Promise<void>>();

/** Leaves something that the first screen does without to `fetchLateParts`. */
export const fetchLater = (fetch: () => Promise<void>): void => void notFetched.add(fetch);

/**
 * A component whose module is no part of the first load: it is fetched when it is first shown, or in a quiet moment before
 * (`fetchLateParts`). React's own `lazy` would hold it back for a third of a second more, and blank it for a moment even
 * when its module is there.
 */
export function latePart<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  meanwhile: ReactNode = null,
): ((props: Props) => ReactNode) & { fetch: () => Promise<void> } {
  const part: Part<Props> = {
    async fetch() {
      part.component ??= await load();
      notFetched.delete(part.fetch);
    },
  };
  fetchLater(part.fetch);
  const show = (props: Props) => <LatePart part={part} props={props} meanwhile={meanwhile} />;
  return Object.assign(show, { fetch: part.fetch });
}

interface LatePartProps<Props> {
  part: Part<Props>;
  props: Props;
  meanwhile: ReactNode;
}

function LatePart<Props extends object>({ part, props, meanwhile }: LatePartProps<Props>) {
  const [Component, setComponent] = useState(() => part.component);
  const [failure, setFailure] = useState<{ error: unknown } | null>(null);
  useEffect(() => {
    if (Component) return;
    part.fetch().then(
      () => setComponent(() => part.component),
      (error) => setFailure({ error }),
    );
  }, [part, Component]);
  // For the boundary around it, which offers to try again.
  if (failure) throw failure.error;
  return Component ? <Component {...props} /> : meanwhile;
}

/**
 * Fetches what nobody has opened yet, part by part whenever the page has nothing else to do. What was named last comes
 * first: it belongs to the screen that is open.
 */
export function fetchLateParts(): void {
  const fetch = [...notFetched].at(-1);
  if (!fetch) return;
  requestIdleCallback(() => {
    // One that fails is fetched again when it is shown.
    notFetched.delete(fetch);
    fetch().then(fetchLateParts, fetchLateParts);
  });
}
