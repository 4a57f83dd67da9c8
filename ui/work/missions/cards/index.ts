export * from "./mission-card";
export * from "./mission-plan-proposal-card";
export * from "./mission-proposal-card";
export * from "./missions-strip";
