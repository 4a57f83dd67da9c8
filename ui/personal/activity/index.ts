export * from "./activity-feed";
