import { clearUserAuth, logoutUser } from "@core";

/** Ends the session here even when the host fails to, and begins anew with a fresh page. */
export async function logOut(): Promise<void> {
  await logoutUser().catch(() => undefined);
  clearUserAuth();
  window.location.reload();
}
