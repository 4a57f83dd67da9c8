/*
 * Frames its children as a section under a heading, with the count in brackets after the title
 * only above zero.
 */
import type { ReactNode } from "react";

export interface TaskSectionProps {
  title: string;
  /** How many of them wait. */
  count?: number;
  testId?: string;
  children: ReactNode;
}

export const TaskSection = ({ title, count = 0, testId, children }: TaskSectionProps) => (
  <section data-testid={testId}>
    <div className="rule">
      <h3>
        {title}
        {count > 0 && ` (${count})`}
      </h3>
    </div>
    {children}
  </section>
);
