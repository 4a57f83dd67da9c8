export const MISSION_ID = "6b1f0c52-8d3e-4a97-b2c4-0e5d91f7a638";
export const WAIT_ID = "0c6f4b7e-1a52-4d0c-9f57-3c1e7a8b9d20";

/** A mission as the engine sends it, with what a test is about. */
export const wireMission = (fields: object = {}) => ({
  schema: "MissionProjection@1",
  cwl_mission_id: MISSION_ID,
  title: "Station health",
  goal: "Know by noon which stations will not get through the week",
  status: "running",
  revision: 3,
  controls: ["pause", "cancel", "add_constraint"],
  ...fields,
});

export const wireRead = (fields: object = {}) => ({ mission: wireMission(fields), last_seq: 7, refresh: {} });
