/** What the other groups of pages use of the administration console. */
export * from "./dashboard/compact-number";
export * from "./home";
export * from "./layout";
export * from "./nav";
export * from "./pages";
