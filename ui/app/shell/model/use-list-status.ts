import type { Loaded } from "@core";
import { useCallback, useState } from "react";

/** How a list stands that is asked for again by itself until it is there. */
export interface ListStatus {
  failed: boolean;
  /** Hastens the next try. */
  reload: () => void;
}

export interface AwaitedListStatus extends ListStatus {
  /** Nobody knows yet whether it holds anything. */
  isAwaited: boolean;
}

/** A try that the user has asked for counts as a first one: until it ends, nothing has failed. */
export function useListStatus({ value, error, reload: load }: Omit<Loaded<unknown>, "change">): AwaitedListStatus {
  const [isRetrying, setRetrying] = useState(false);
  const reload = useCallback(() => {
    setRetrying(true);
    void load().finally(() => setRetrying(false));
  }, [load]);
  const isAwaited = value === undefined && (error === null || isRetrying);
  return { isAwaited, failed: value === undefined && !isAwaited, reload };
}
