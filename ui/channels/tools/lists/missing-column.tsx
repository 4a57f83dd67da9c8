import { EmptyState } from "@core";
import { Columns3 } from "lucide-react";
import type { ReactNode } from "react";

/** Says which column a view of a list needs. */
export const MissingColumn = ({ children }: { children: ReactNode }) => (
  <EmptyState icon={Columns3}>{children}</EmptyState>
);

/** The same words for the calendar and the time line. */
export const MissingDate = ({ view }: { view: string }) => (
  <MissingColumn>
    {view} view requires a <b>Date</b> column.
    <br />
    Add one to use this view.
  </MissingColumn>
);
