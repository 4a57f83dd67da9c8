/*
 * Shows a bare screen with the user's name and mail address, and a button that ends the session
 * and reloads the page.
 */
import { useState } from "react";
import { getGateUser, Skin } from "../gate";
import { Button } from "../look";
import { clearUserAuth, logoutUser } from "../session";

/** Says who is signed in, and signs out. */
export function SignedInScreen() {
  const [leaving, setLeaving] = useState(false);
  const user = getGateUser();

  const logOut = async () => {
    setLeaving(true);
    // A failed request is swallowed, so the local sign-in is cleared all the same. `leaving` is
    // not reset, as the reload discards this screen.
    await logoutUser().catch(() => {});
    clearUserAuth();
    window.location.reload();
  };

  return (
    <Skin as="main" className="screen">
      <header className="screen-head">
        <h1 className="grow cut">{user?.name ?? "Signed in"}</h1>
        <span className="meta cut">{user?.email}</span>
        <Button busy={leaving} onClick={() => void logOut()}>
          Log out
        </Button>
      </header>
    </Skin>
  );
}
