import { clearUserAuth, logoutUser, showNotice } from "@core";

/** Ends the session here even when the host fails to, and begins anew with a fresh page. */
export async function logOut(): Promise<void> {
  const isForgotten = await logoutUser().catch(() => false);
  clearUserAuth();
  if (!isForgotten)
    await showNotice({
      title: "This device may sign you in again",
      message:
        "Tamberlyn could not delete your sign-in: the disk takes no changes. Make room on it, start Tamberlyn again and log out once more.",
    });
  // The next one to sign in doesn't begin where this one was.
  window.history.replaceState(null, "", "#/");
  window.location.reload();
}
