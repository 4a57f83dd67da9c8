import { Kbd } from "@core";
import { LIFT_KEY } from "./drag-by-key";
import "./lanes.css";

/** On a card: how the keyboard moves it. Only who came by the keyboard needs to know. */
export const LiftHint = () => (
  <span className="lift-hint" aria-hidden>
    <Kbd>{LIFT_KEY}</Kbd> moves it
  </span>
);
