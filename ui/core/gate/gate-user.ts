import type { UserData } from "@shared/bridge";
import { createUserStore } from "../session";

const gateUser = createUserStore((): UserData | null => null);

/** The user whom the login gate has let in; null once signed out. */
export const getGateUser = (): UserData | null => gateUser.getState();

export function setGateUser(user: UserData | null): void {
  gateUser.setState(user, true);
}
