/*
 * Lays out the lines of a sheet that shows pieces of the interface. A head names the columns,
 * SheetRow gives each state its own cell, and WideRow puts everything into one cell. Figure sets a
 * small note behind a piece and fits inside such a cell.
 */
import type { ReactNode } from "react";

/** What stands below "Hover", "Focus" and "Pressed". */
export const FORCED = { hover: "hover", focus: "focus-visible focus-within", pressed: "hover active" };

/**
 * With columns the head shares the plain class of SheetRow; without them it is `wide`, like
 * WideRow. Column texts are the keys, so they must differ.
 */
export function SheetHead({ title, columns }: { title: string; columns?: readonly string[] }) {
  return (
    <div className={columns ? "sheet-row sheet-head" : "sheet-row wide sheet-head"}>
      <h2>{title}</h2>
      {columns?.map((column) => (
        <span key={column}>{column}</span>
      ))}
    </div>
  );
}

/** A piece and its states, one a column. */
export function SheetRow({ name, cells }: { name: string; cells: readonly ReactNode[] }) {
  return (
    <div className="sheet-row">
      <span className="sheet-name">{name}</span>
      {cells.map((cell, column) => (
        <span className="sheet-cell" key={column}>
          {cell}
        </span>
      ))}
    </div>
  );
}

export function WideRow({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className="sheet-row wide">
      <span className="sheet-name">{name}</span>
      <span className="sheet-cell">{children}</span>
    </div>
  );
}

export function Figure({ note, children }: { note?: string; children: ReactNode }) {
  return (
    <span className="fig">
      {children}
      {note && <span className="meta">{note}</span>}
    </span>
  );
}
