import type { ReactNode } from "react";
import { Banner } from "./banner";
import { FailedState } from "./blank";
import { Bones } from "./bones";
import { Button } from "./button";

export interface ListStatesProps {
  /** What `useLoaded` gives. */
  loaded: { value: unknown; error: string | null; loading: boolean; reload: () => unknown };
  isEmpty: boolean;
  empty: ReactNode;
  /** The list's own shape while it loads. */
  bones?: ReactNode;
  children: ReactNode;
}

/** The four states of a list. What was loaded stays below the banner of a later failure. */
export function ListStates({ loaded, isEmpty, empty, bones = <Bones />, children }: ListStatesProps) {
  const retry = () => void loaded.reload();
  if (loaded.value === undefined) {
    if (!loaded.error) return bones;
    return (
      <FailedState onRetry={retry} retrying={loaded.loading}>
        {loaded.error}
      </FailedState>
    );
  }
  return (
    <>
      {loaded.error && (
        <Banner
          tone="danger"
          action={
            <Button small busy={loaded.loading} onClick={retry}>
              Retry
            </Button>
          }
        >
          {loaded.error}
        </Banner>
      )}
      {isEmpty ? !loaded.error && empty : children}
    </>
  );
}
