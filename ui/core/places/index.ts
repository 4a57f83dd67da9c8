/** Every place that can be opened, one way to open it, and one for the screens that show it. */
export { waitingThread } from "./hand-off";
export { openActivity } from "./open-activity";
export {
  agentChat,
  isPlace,
  leavePlace,
  onPlaceLeft,
  openPlace,
  openPlacesElsewhere,
  placeAddress,
  placeLink,
} from "./open-place";
export type { Place, PlaceFields, PlaceKind, PlaceOf } from "./place";
export { readPlaceLink } from "./read-place-link";
export { hasTaker, takePlace, usePlaceTaker, waitingPlace } from "./take-place";
export { tellGone } from "./tell-gone";
