/** What the sidebars and the search take from the shell. The shell's own screen is no part of it: it uses them. */
export { leaveChannelMembership } from "./leave-channel-membership";
export * from "./stores";
