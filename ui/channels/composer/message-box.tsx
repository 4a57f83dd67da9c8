/*
 * Draws the text box and, while the composer has a list, the rows above it. The focus stays in the
 * box: its handlers take the keys, and the ARIA attributes tell assistive technology which row is
 * highlighted. Pointer picks go back through chooseRow.
 */
import { TextBox } from "@core";
import { useId } from "react";
import { TypeaheadListbox, typeaheadOptionId } from "../mentions";
import type { Composer } from "./use-composer";

export interface MessageBoxProps {
  composer: Composer;
  /** The pointer highlights rows, too. */
  highlightOnHover?: boolean;
}

/** The text box with the list that helps to complete what is typed. */
export function MessageBox({ composer, highlightOnHover }: MessageBoxProps) {
  const { connected, box, boxHandlers, text, list, chooseRow, highlightRow } = composer;
  const baseId = useId();
  // The id changes with the kind of list, and the row ids are made from it.
  const listId = `${baseId}-${list?.kind}`;
  // Without a list this is null, and spreading null adds no attributes.
  const combobox = list && {
    role: "combobox",
    "aria-expanded": true,
    "aria-controls": listId,
    "aria-activedescendant": typeaheadOptionId(listId, list.highlight),
    "aria-autocomplete": "list" as const,
  };
  return (
    <>
      {list && (
        <TypeaheadListbox
          id={listId}
          label={list.label}
          rows={list.rows}
          hi={list.highlight}
          onHover={highlightOnHover ? highlightRow : undefined}
          onPick={chooseRow}
        />
      )}
      <TextBox
        ref={box}
        rows={1}
        value={text}
        disabled={!connected}
        placeholder={connected ? "Type a message... @ to mention" : "Connecting..."}
        {...boxHandlers}
        {...combobox}
      />
    </>
  );
}
