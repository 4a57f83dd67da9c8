import { Button } from "../look";

export interface PagerProps {
  /** From 1 on. */
  page: number;
  isLast: boolean;
  busy?: boolean;
  onPage: (page: number) => void;
}

/** Leads through a list that the engine gives page by page. It stays in view below the list. */
export const Pager = ({ page, isLast, busy, onPage }: PagerProps) => (
  <nav className="pager" aria-label="Pages">
    <Button small disabled={page <= 1} onClick={() => !busy && onPage(page - 1)}>
      Previous
    </Button>
    <span aria-live="polite">Page {page}</span>
    <Button small disabled={isLast} onClick={() => !busy && onPage(page + 1)}>
      Next
    </Button>
  </nav>
);
