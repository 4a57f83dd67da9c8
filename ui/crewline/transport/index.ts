export {
  type CrewlineContext,
  CrewlineContextError,
  type CrewlineContextSnapshot,
  crewlineContextMismatch,
  getCrewlineContextSnapshot,
  isCrewlineContextError,
  readCrewlineContext,
  resetCrewlineContext,
  subscribeCrewlineContext,
  useCrewlineContext,
} from "./context";
export {
  type CrewlineRequest,
  CrewlineServiceError,
  checkCrewlineResponse,
  crewlineFetch,
  probeCrewline,
  refusedWith,
} from "./crewline-fetch";
export * from "./settings";
export * from "./unwrap";
