/*
 * Decides whether the console is shown or a card that asks for the admin secret. On mount the gate
 * restores the sessions and probes the admin session; until that is answered it shows a spinner.
 * From then on it is open or closed: a passed login opens it, and a render that finds the admin
 * rights gone closes it again. The card sends the secret to the session module and, when refused,
 * builds its message from the state that the session module holds afterwards.
 */
import { ShieldAlert, ShieldCheck } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { useNavigate } from "react-router";
import { takeAnswer } from "../data";
import { Button } from "../look";
import {
  canActAsAdmin,
  getAdminLoginFailure,
  getAdminTokenStatus,
  getUserToken,
  hasAdminSession,
  initAdminSession,
  initAuth,
  isUserAdmin,
  loginAdminSession,
  probeAdminSession,
  useNow,
} from "../session";
import { GateCard, GateError, GateNotice, GateSubmit } from "./gate-card";
import { PageSpinner } from "./page-spinner";
import { lockedStorageText, noKeychainText } from "./secure-storage";
import { useFocusBack } from "./use-focus-back";
import { useFocusOnShow } from "./use-focus-on-show";

const isStorageLocked = () => getAdminTokenStatus()?.state === "locked";

async function mayEnter(): Promise<boolean> {
  await initAdminSession();
  // The role is known only once the user is signed in, so this has to be awaited before
  // `isUserAdmin` is asked below.
  if (!getUserToken()) await initAuth();
  // Also for an administrator by role: a stale admin token would go out with every request of the console.
  const works = !isStorageLocked() && hasAdminSession() && (await probeAdminSession());
  // Either is enough: a session that answers the probe, or the role. With a refused session and
  // the role "admin" the gate still opens.
  return works || isUserAdmin();
}

/** Why the host kept no session for the secret that was entered last. */
export function adminRefusalText(): string {
  // The order matters: a locked store or a missing keychain explains the refusal better than the
  // login's own failure, which comes last with a general text behind it.
  if (isStorageLocked()) return lockedStorageText("the admin session", "secrets.v1.json");
  return getAdminTokenStatus()?.migration === "skipped-unreachable"
    ? noKeychainText("the admin session")
    : (getAdminLoginFailure() ?? "Invalid admin secret");
}

/** Lets administrators into the console, and asks everybody else for the admin secret. */
export function AdminGate({ children }: { children: ReactNode }) {
  const [gate, setGate] = useState<"checking" | "open" | "closed">("checking");

  // What `takeAnswer` returns serves as the cleanup of the effect. The check runs once per mount.
  useEffect(() => takeAnswer(mayEnter(), (open) => setGate(open ? "open" : "closed")), []);

  // The secret opens the console for some hours only, and nobody tells when they are over.
  useNow(60_000);
  if (gate === "checking") return <PageSpinner />;
  // Setting state while drawing makes React throw this result away and draw again at once, so the
  // console does not stay up for another frame. It cannot loop, as the gate is then no longer
  // "open". A login that passes must therefore have its session in place before `onPassed`, or the
  // gate shuts again right here.
  if (gate === "open" && !canActAsAdmin()) setGate("closed");
  return gate === "open" ? children : <AdminSecretCard onPassed={() => setGate("open")} />;
}

function AdminSecretCard({ onPassed }: { onPassed: () => void }) {
  // Read once when the card appears, so the notice stays as it is while the user types. The
  // refusal text reads the state anew.
  const [locked] = useState(isStorageLocked);
  const [secret, setSecret] = useState("");
  const [error, setError] = useState("");
  const [submitting, setSubmitting] = useState(false);
  const secretField = useFocusOnShow<HTMLInputElement>();
  useFocusBack(submitting);
  const navigate = useNavigate();

  const submit = async () => {
    // Enter can submit the form without the button, so the rules of the button are checked here as
    // well.
    if (!secret.trim() || submitting) return;
    setSubmitting(true);
    setError("");
    const passed = await loginAdminSession(secret.trim());
    setSubmitting(false);
    if (passed) onPassed();
    else setError(adminRefusalText());
  };

  return (
    <GateCard
      icon={ShieldCheck}
      title="Admin Access"
      line="Enter admin secret to continue"
      onSubmit={() => void submit()}
    >
      {locked && (
        <GateNotice icon={ShieldAlert}>
          Secure storage on this device was reset or is locked, so your saved admin session could not be restored. Enter
          the admin secret to sign in again.
        </GateNotice>
      )}
      <div className="joined">
        <input
          ref={secretField}
          type="password"
          placeholder="Admin secret..."
          aria-label="Admin secret"
          autoComplete="off"
          value={secret}
          onChange={(event) => setSecret(event.target.value)}
        />
      </div>
      <GateError>{error}</GateError>
      <GateSubmit label="Continue" busyLabel="Verifying..." busy={submitting} disabled={!secret.trim()} />
      <Button kind="quiet" onClick={() => void navigate("/chat")}>
        Back to Chat
      </Button>
      <p className="aside">This area is for workspace admins. If you need help, ask in the #help channel.</p>
    </GateCard>
  );
}
