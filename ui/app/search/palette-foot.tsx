import type { ReactNode } from "react";

/** What the keys do, and at the end how the search stands. */
export const PaletteFoot = ({
  keys,
  children,
}: {
  keys: readonly [cap: string, word: string][];
  children?: ReactNode;
}) => (
  <div className="palette-foot">
    {keys.map(([cap, word]) => (
      <span key={cap}>
        <kbd>{cap}</kbd> {word}
      </span>
    ))}
    {children}
  </div>
);
