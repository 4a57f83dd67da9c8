import { Banner, Button, SearchField } from "@core";
import type { ReactNode } from "react";

/** Who is still typing does not want to see what the first letters find. */
export const SEARCH_PAUSE_MS = 300;

export interface FindBarProps {
  label: string;
  placeholder: string;
  search: string;
  onSearch: (search: string) => void;
  /** Asks at once for what is typed. */
  reload: () => Promise<void>;
  error: string | null;
  /** Repeats what failed, when it was not the whole list. */
  retry?: () => Promise<void>;
  /** What else narrows the list. */
  children: ReactNode;
}

/** Stands above a list that can be searched, and says when it could not be loaded. */
export function FindBar(props: FindBarProps) {
  const { label, placeholder, search, onSearch, reload, error, retry = reload, children } = props;
  return (
    <>
      <form
        className="find-bar"
        onSubmit={(event) => {
          event.preventDefault();
          void reload();
        }}
      >
        <SearchField label={label} placeholder={placeholder} maxLength={100} value={search} onChange={onSearch} />
        {children}
      </form>
      {error && (
        <Banner
          tone="danger"
          action={
            <Button small onClick={() => void retry()}>
              Retry
            </Button>
          }
        >
          {error}
        </Banner>
      )}
    </>
  );
}
