import { showToast } from "../look/toast";
import { cutText } from "../text-guards";

/** Longer than names are; links from elsewhere may say anything. */
const MOST_SHOWN = 100;

/** For a place that was asked for and can't be shown: `what` begins the sentence. */
export function tellGone(what: string): void {
  const name = what.length > MOST_SHOWN ? `${cutText(what, MOST_SHOWN)}…` : what;
  showToast(`${name} could not be opened. It may be gone, or not open to you.`);
}
