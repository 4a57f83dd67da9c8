/*
 * Draws the same eight groups of samples twice, once under each theme, so that both can be
 * compared on one page. Each sheet has its own component state.
 */
import { useLayoutEffect } from "react";
import { ChartRows } from "./pieces/chart-rows";
import { ButtonRows, ChoiceRows, FieldRows, SwitchedRows } from "./pieces/control-rows";
import { allowForcedStates } from "./pieces/force-states";
import { SheetParts } from "./pieces/sheet-parts";
import { SignRows } from "./pieces/sign-rows";
import { TablePart } from "./pieces/table-part";
import "./pieces-page.css";

/** All shared pieces in all their states, dark and light. Development builds have it at /pieces. */
export function PiecesPage() {
  // A layout effect runs before the browser paints, so forced states are in the rules at first
  // sight.
  useLayoutEffect(allowForcedStates, []);
  return (
    <div className="sheets">
      {["dark", "light"].map((theme) => (
        <main key={theme} className="tq sheet" data-theme={theme}>
          <ButtonRows />
          <FieldRows />
          <SwitchedRows />
          <ChoiceRows sheet={theme} />
          <SignRows />
          <ChartRows />
          <SheetParts />
          <TablePart />
        </main>
      ))}
    </div>
  );
}
