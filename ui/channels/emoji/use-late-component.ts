import { type ComponentType, useEffect, useState } from "react";

/** A component whose module is loaded with its first use. */
export interface LateComponent<Props> {
  load: () => Promise<ComponentType<Props>>;
  loaded?: ComponentType<Props>;
}

/** Nothing until the module is there. React's own `lazy` would hold the component back for a third of a second more. */
export function useLateComponent<Props>(late: LateComponent<Props>): ComponentType<Props> | undefined {
  const [component, show] = useState(() => late.loaded);
  useEffect(() => {
    if (late.loaded) return;
    late.load().then((loaded) => {
      late.loaded = loaded;
      show(() => loaded);
    });
  }, [late]);
  return component;
}
