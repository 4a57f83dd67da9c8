import { localStore } from "../session";

/** Agents shown while their list is folded and not searched. */
export const SIDEBAR_AGENT_LIMIT = 8;
/** Rows of a project, coding sessions included, shown before its list is unfolded or searched. */
export const SIDEBAR_CONVERSATION_LIMIT = 8;

const EXPANDED_KEY = "qor.ui.agentsExpanded";

export const isAgentsListExpanded = (): boolean => localStore.get(EXPANDED_KEY) === "1";
export const setAgentsListExpanded = (expanded: boolean): boolean => localStore.set(EXPANDED_KEY, expanded ? "1" : "0");
