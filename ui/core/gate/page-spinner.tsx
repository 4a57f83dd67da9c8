import { Busy } from "../look";
import { Skin } from "./skin";

/** Stands in for a whole screen until it can be shown. */
export const PageSpinner = () => (
  <Skin className="page-spinner">
    <Busy size="lg" label="Loading" />
  </Skin>
);
