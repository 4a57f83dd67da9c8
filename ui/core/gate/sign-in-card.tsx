/*
 * Draws the sign-in form and runs both ways in, by password and by Slack, through one routine that
 * keeps the busy state and the error text. While it is idle and no session has expired, it also
 * looks for a sign-in that was completed elsewhere. Success by any way ends in onSignedIn, and the
 * card leaves the opening of the screen to its owner.
 */
import type { AuthResult } from "@shared/bridge";
import { Clock, KeyRound } from "lucide-react";
import { useEffect, useState } from "react";
import { Busy, Button } from "../look";
import { bridge, joinSignIn, loginUser, loginWithSlack } from "../session";
import { GateCard, GateError, GateNotice, GateSubmit } from "./gate-card";
import { useFocusBack } from "./use-focus-back";
import { useFocusOnShow } from "./use-focus-on-show";

export interface SignInCardProps {
  expired: boolean;
  /**
   * Should stay the same function between drawings: a new one makes the card subscribe and ask the
   * host again.
   */
  onSignedIn: () => void;
}

export function SignInCard({ expired, onSignedIn }: SignInCardProps) {
  const [email, setEmail] = useState("");
  const [password, setPassword] = useState("");
  const [error, setError] = useState("");
  const [signingIn, setSigningIn] = useState(false);
  const [slackRuns, setSlackRuns] = useState(false);
  const emailField = useFocusOnShow<HTMLInputElement>();
  useFocusBack(signingIn || slackRuns);
  // Spaces alone are no e-mail, but they do count as a password, which is passed on as typed.
  const incomplete = !email.trim() || !password;

  // A running sign-in reports its own end, so the card stops listening meanwhile. After a refusal
  // it is idle again, subscribes anew and asks once more.
  const isIdle = !expired && !signingIn && !slackRuns;
  useEffect(() => {
    if (!isIdle) return;
    const join = async () => {
      if (await joinSignIn()) onSignedIn();
    };
    // A sign-in can outlive the page that began it. To one that was opened anew meanwhile, the first socket tells its end,
    // unless that was before anybody here listened.
    const unsubscribe = bridge()?.onConnectionChange?.(({ connected }) => void (connected && join()));
    // Asked after subscribing, so that a sign-in ending in between is not missed.
    void join();
    return unsubscribe;
  }, [isIdle, onSignedIn]);

  // The request has already begun when it is handed in; `setRunning` marks which of the two
  // buttons is busy.
  const signIn = async (ask: Promise<AuthResult>, setRunning: (runs: boolean) => void, fallback: string) => {
    setRunning(true);
    // Takes away the last refusal while the new answer is awaited.
    setError("");
    const result = await ask;
    setRunning(false);
    if (result.success) onSignedIn();
    else setError(result.error || fallback);
  };
  const submit = () => {
    // Enter can submit again while the answer is awaited, hence the check here as well as on the
    // button.
    if (!incomplete && !signingIn) void signIn(loginUser(email.trim(), password), setSigningIn, "Login failed");
  };

  return (
    <GateCard icon={KeyRound} title="Sign In" line="Enter your email and password to continue" onSubmit={submit}>
      {expired && <GateNotice icon={Clock}>Your session expired. Please sign in again to continue.</GateNotice>}
      <Button
        disabled={signingIn || slackRuns}
        onClick={() => void signIn(loginWithSlack(), setSlackRuns, "Slack login failed")}
      >
        {slackRuns ? "Connecting to Slack…" : "Sign in with Slack"}
        {slackRuns && (
          <span className="key">
            <Busy />
          </span>
        )}
      </Button>
      <div className="or">or</div>
      <div className="joined">
        <input
          ref={emailField}
          type="email"
          placeholder="Email"
          aria-label="Email"
          autoComplete="email"
          value={email}
          onChange={(event) => setEmail(event.target.value)}
        />
        <input
          type="password"
          placeholder="Password"
          aria-label="Password"
          autoComplete="current-password"
          value={password}
          onChange={(event) => setPassword(event.target.value)}
        />
      </div>
      <GateError>{error}</GateError>
      <GateSubmit label="Sign In" busyLabel="Signing in..." busy={signingIn} disabled={incomplete} />
    </GateCard>
  );
}
