/** What the shell shows of the user's own pages. */
export * from "./preferences";
