import { type ReactNode, startTransition, useEffect, useState } from "react";

/** What is out of sight is laid out and painted by the group: to watch hundreds of rows singly costs more than it saves. */
const GROUP = 8;

export interface LongListProps<T> {
  items: readonly T[];
  children: (item: T, at: number) => ReactNode;
  className?: string;
}

/** Rows that are all there, for Tab and for assistive technology, though most are never seen. The first come first. */
export function LongList<T>({ items, children, className }: LongListProps<T>) {
  const [isWhole, setWhole] = useState(items.length <= GROUP);
  useEffect(() => startTransition(() => setWhole(true)), []);
  const groups = isWhole ? Math.ceil(items.length / GROUP) : 1;
  return Array.from({ length: groups }, (_, group) => {
    const first = group * GROUP;
    const rows = items.slice(first, first + GROUP).map((item, at) => children(item, first + at));
    return (
      <ul key={first} className={className}>
        {rows}
      </ul>
    );
  });
}
