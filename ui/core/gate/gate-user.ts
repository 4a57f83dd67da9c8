import type { UserData } from "@shared/bridge";
import { useStore } from "zustand";
import { createUserStore } from "../session";

const gateUser = createUserStore((): UserData | null => null);

/** The user whom the login gate has let in; null once signed out. */
export const getGateUser = (): UserData | null => gateUser.getState();

/** The same, for what is drawn anew when an administrator has changed their name or role. */
export const useGateUser = (): UserData | null => useStore(gateUser);

export function setGateUser(user: UserData | null): void {
  // It is looked up again and again, and is nearly always the same.
  if (JSON.stringify(user) !== JSON.stringify(gateUser.getState())) gateUser.setState(user, true);
}
