import type { UserData } from "../../shared/bridge";
import { isRecord } from "../../shared/is-record";
import { getAuth } from "./local-store-auth";

/** The engine's user record is kept and handed on whole; the host checks the few fields that it reads where it reads them. */
export function isUser(value: unknown): value is UserData {
  return isRecord(value);
}

/** The signed-in user's record, or null. */
export function currentUser(): UserData | null {
  try {
    const user: unknown = JSON.parse(getAuth("user_data") ?? "null");
    return isUser(user) && user.id ? user : null;
  } catch {
    return null;
  }
}

/** As text, since frames and rows name users that way. */
export function storedUserId(): string | null {
  const user = currentUser();
  return user && String(user.id);
}
