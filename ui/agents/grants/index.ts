export { ClassGrantFlow, type ClassGrantFlowProps } from "./class-grant-flow";
export * from "./grant";
export { fetchGrants, type GrantCallResult, grantsAvailable, isClassGrantCandidate, revokeGrant } from "./grants-api";
