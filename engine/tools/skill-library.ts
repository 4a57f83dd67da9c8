import { type Records, recordsOf } from "../core/records";
import type { Store } from "../core/store";

/** Something that any agent can be told to do, written down once for the workspace. */
export interface Skill {
  id: string;
  name: string;
  emoji: string | null;
  description: string;
  instructions: string;
}

export const skillLibrary = (store: Store): Records<Skill> => recordsOf(store, "skill");
