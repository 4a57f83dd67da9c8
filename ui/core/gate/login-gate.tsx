import type { ReactNode } from "react";
import { PageSpinner } from "./page-spinner";
import { SignInCard } from "./sign-in-card";
import { useSessionGate } from "./use-session-gate";

/** Shows its children to a signed-in user, and the sign-in card to everybody else. */
export function LoginGate({ children }: { children: ReactNode }) {
  const { gate, letIn } = useSessionGate();
  if (gate === "checking") return <PageSpinner />;
  return gate === "open" ? children : <SignInCard expired={gate === "expired"} onSignedIn={letIn} />;
}
