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
  useCrewlineWarning,
} from "./context";
export {
  type CrewlineRequest,
  CrewlineServiceError,
  checkCrewlineResponse,
  crewlineFetch,
  probeCrewline,
  refusedWith,
} from "./crewline-fetch";
export {
  type CrewlineSettings,
  getCrewlineSettings,
  isCrewlineConfigured,
  isCrewlineProxyEnabled,
  saveCrewlineSettings,
} from "./settings";
export * from "./unwrap";
