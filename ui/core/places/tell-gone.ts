import { showToast } from "../look/toast";

/** For a place that was asked for and can't be shown: `what` begins the sentence. */
export const tellGone = (what: string): void =>
  void showToast(`${what} could not be opened. It may be gone, or not open to you.`);
