export * from "./list-missions";
export * from "./mission-sources";
export * from "./poll-mission";
export * from "./read-mission";
export * from "./recent-missions";
export * from "./use-mission-read";
