import { clearUserAuth, logoutUser } from "@core";

/** Ends the session here even when the host fails to, and begins anew with a fresh page. */
export async function logOut(): Promise<void> {
  await logoutUser().catch(() => undefined);
  clearUserAuth();
  // The next one to sign in doesn't begin where this one was.
  window.history.replaceState(null, "", "#/");
  window.location.reload();
}
