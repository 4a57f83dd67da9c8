/** What the other groups of pages use of the administration console. */
export * from "./home";
export * from "./nav";
export * from "./pages";
