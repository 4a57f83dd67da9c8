import { bridge, fetchShared, onLineBack, runWhenVisibleAfter, type SharedQuery } from "@core";
import { useEffect } from "react";

/** Loads a list; false when it could not. */
export type Loader = () => Promise<boolean>;

/** For a list that several screens share. */
export const loaderOf =
  (query: SharedQuery<"all", unknown>): Loader =>
  () =>
    fetchShared(query, "all").then(
      () => true,
      () => false,
    );

const RETRY_MS = 15_000;

/** Loads now, again and again until it has worked once, and then whenever the user or the line comes back. */
export function useRefreshOnFocus(loaders: readonly Loader[], retryMs = RETRY_MS): void {
  useEffect(() => {
    const retries = new Map<Loader, () => void>();
    let left = false;
    const load = async (loader: Loader) => {
      if ((await loader().catch(() => false)) || left) return;
      retries.set(
        loader,
        runWhenVisibleAfter(() => void load(loader), retryMs, document),
      );
    };
    const loadOnce = () => {
      for (const loader of loaders) loader().catch(() => false);
    };
    for (const loader of loaders) void load(loader);
    window.addEventListener("focus", loadOnce);
    const stops = [bridge()?.onTokenRefreshed?.(loadOnce), onLineBack(loadOnce)];
    return () => {
      left = true;
      for (const callOff of retries.values()) callOff();
      window.removeEventListener("focus", loadOnce);
      for (const stop of stops) stop?.();
    };
  }, [loaders, retryMs]);
}
