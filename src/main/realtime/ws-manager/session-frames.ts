import { isRecord, type UnknownRecord } from "../../../shared/is-record";

/** What was last told of each piece of agents' work that is under way or has failed: the whole, and its steps since. */
export type SessionFrames = Map<string, UnknownRecord[]>;

const mostSteps = 200;
const isOver = ({ status }: UnknownRecord) => status === "completed" || status === "cancelled";

export const sessionIdOf = ({ session, sessionId }: UnknownRecord): unknown =>
  isRecord(session) ? session.id : sessionId;

export function noteSessionFrame(sessions: SessionFrames, frame: UnknownRecord): void {
  const { type, session } = frame;
  const id = sessionIdOf(frame);
  if (typeof id !== "string") return;
  if (type === "session_complete" || type === "session_deleted") sessions.delete(id);
  else if (type === "session_step") {
    const told = sessions.get(id);
    if (told && told.push(frame) > mostSteps) told.splice(1, 1);
  } else if ((type === "session_created" || type === "session_updated") && isRecord(session)) {
    if (isOver(session)) sessions.delete(id);
    else sessions.set(id, [{ type: "session_updated", session }]);
  }
}
