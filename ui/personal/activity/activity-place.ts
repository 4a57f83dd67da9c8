import { createUserStore } from "@core";
import type { ActivityTab } from "./activity-types";

interface ActivityPlace {
  tab: ActivityTab | null;
  selectedId: string | null;
}

/** Where the user was in the activity: whoever follows an entry and comes back goes on with the next one. */
export const activityPlace = createUserStore((): ActivityPlace => ({ tab: null, selectedId: null }));

/** The activity is opened anew and begins at its top. */
export const leaveActivityPlace = (): void => activityPlace.setState({ tab: null, selectedId: null });
