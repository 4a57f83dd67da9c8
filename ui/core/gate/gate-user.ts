import type { UserData } from "@shared/bridge";
import { onUserAuthCleared } from "../session";

let gateUser: UserData | null = null;

/** The user whom the login gate has let in; null once signed out. */
export const getGateUser = (): UserData | null => gateUser;

export function setGateUser(user: UserData | null): void {
  gateUser = user;
}

onUserAuthCleared(() => setGateUser(null));
