export * from "./connection-needed-card";
export * from "./connection-required";
