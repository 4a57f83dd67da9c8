import type { PlaceLeft } from "../../../channels";

/** What the main area of a shell can show. */
export type ShellView =
  "home" | "ossen" | "channels" | "dms" | "crewline" | "workflows" | "apps" | "console" | "drafts" | `app:${string}`;

/** The activity's tab to begin with. */
export type ActivityTab = "all" | "threads";

/** Where in a channel to begin. */
export interface ChannelJump extends Partial<PlaceLeft> {
  messageId?: string | null;
}
