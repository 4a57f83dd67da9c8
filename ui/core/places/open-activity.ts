import { getUiMode } from "../session";
import { openPlace } from "./open-place";

/** Brings the activity up from wherever the user is. In the classic look they find it in the rail. */
export const openActivity = (): boolean =>
  openPlace(getUiMode() === "classic" ? { kind: "page", path: "/chat" } : { kind: "activity" });
