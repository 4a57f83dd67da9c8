import { type ReactNode, useEffect } from "react";
import { endStart, PageSpinner } from "./page-spinner";
import { SignInCard } from "./sign-in-card";
import { useSessionGate } from "./use-session-gate";

/** Shows its children to a signed-in user, and the sign-in card to everybody else. */
export function LoginGate({ children }: { children: ReactNode }) {
  const { gate, letIn } = useSessionGate();
  const isOut = gate === "signed-out" || gate === "expired";
  useEffect(() => {
    if (isOut) endStart();
  }, [isOut]);
  if (gate === "checking") return <PageSpinner />;
  return gate === "open" ? children : <SignInCard expired={gate === "expired"} onSignedIn={letIn} />;
}
