/** A task that a mission is to get. */
export interface MissionTask {
  title: string;
  description: string;
  acceptanceCriteria: string[];
  /** What its agent has to know, as a slug. */
  capability: string;
  /** The id of the criterion that it serves; its text for a mission that does not exist yet. */
  criterion: string | null;
}

export const MISSION_TASK_LIMITS = {
  tasks: 8,
  title: 300,
  description: 4000,
  criteria: 10,
  criterion: 500,
  capability: 64,
} as const;

const CAPABILITY = /^[a-z0-9][a-z0-9-]{1,63}$/;
export const isCapability = (value: unknown): value is string => typeof value === "string" && CAPABILITY.test(value);
