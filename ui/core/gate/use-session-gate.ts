import { useCallback, useEffect, useRef, useState } from "react";
import {
  bridge,
  clearUserAuth,
  getAuthVerifiedAt,
  getUserData,
  getUserToken,
  initAuth,
  isAuthFresh,
  markFirstInteractive,
  refreshSession,
  verifyUserAuth,
} from "../session";
import { setGateUser } from "./gate-user";

const RECHECK_AFTER_MS = 60_000;
const RESUME_AFTER_MS = 10_000;

export type SessionGate = "checking" | "open" | "signed-out" | "expired";

const isFresh = () =>
  isAuthFresh({
    token: getUserToken(),
    hasUser: getUserData() !== null,
    verifiedAtMs: getAuthVerifiedAt(),
    nowMs: Date.now(),
  });

/** Whose session needs no answer of the engine first finds the screen in place, not a spinner for a moment. */
function firstGate(): SessionGate {
  if (!isFresh()) return "checking";
  setGateUser(getUserData());
  return "open";
}

/** Lets in whoever has a session, and looks again whenever there is reason to doubt it. */
export function useSessionGate(): { gate: SessionGate; letIn: () => void } {
  const [gate, setGate] = useState(firstGate);
  const rechecking = useRef(false);

  const letIn = useCallback(() => {
    setGateUser(getUserData());
    setGate("open");
  }, []);

  /** False once the session is over. */
  const recheck = useCallback(async (): Promise<boolean> => {
    if (rechecking.current) return true;
    rechecking.current = true;
    const alive = await verifyUserAuth();
    rechecking.current = false;
    if (alive) {
      setGateUser(getUserData());
      return true;
    }
    clearUserAuth();
    setGate("expired");
    return false;
  }, []);

  useEffect(() => {
    let left = false;
    const firstCheck = async () => {
      if (!getUserToken()) await initAuth();
      const fresh = isFresh();
      const alive = fresh || (getUserToken() !== null && (await verifyUserAuth()));
      if (left) return;
      if (alive) letIn();
      else setGate("signed-out");
      markFirstInteractive();
      if (fresh) void recheck();
    };
    void firstCheck();
    return () => {
      left = true;
    };
  }, [letIn, recheck]);

  const open = gate === "open";
  useEffect(() => {
    if (!open) return;
    let checkedAt = 0;
    const check = () => {
      checkedAt = Date.now();
      void recheck();
    };
    const checkNowAndThen = () => {
      if (Date.now() - checkedAt >= RECHECK_AFTER_MS) check();
    };
    const signals = ["online", "focus", "qor:auth-failed"];
    for (const signal of signals) window.addEventListener(signal, checkNowAndThen);
    let timer: ReturnType<typeof setTimeout> | undefined;
    let hasEnded = false;
    // The host has given up its connections. Where something on the way to the engine has refused it, such as a gateway,
    // the session is alive, and only its renewal brings them back.
    const resume = async () => {
      clearTimeout(timer);
      checkedAt = Date.now();
      if (!(await recheck()) || hasEnded || (await refreshSession()).ok || hasEnded) return;
      timer = setTimeout(() => void resume(), RESUME_AFTER_MS);
    };
    const unsubscribe = bridge()?.onAuthExpired?.(() => void resume());
    return () => {
      hasEnded = true;
      clearTimeout(timer);
      for (const signal of signals) window.removeEventListener(signal, checkNowAndThen);
      unsubscribe?.();
    };
  }, [open, recheck]);

  return { gate, letIn };
}
