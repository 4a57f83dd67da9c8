/*
 * Shows why a tool did not run and, when the missing piece is an account the user can connect,
 * starts that connection from a button. The view passed in picks the sentence and decides whether
 * there is a provider to follow, while useConnect holds the progress. A click takes the step from
 * idle through starting to browser, and a connection event for the same provider then settles it
 * as connected or failed. Once connected, the button goes away and the status line stays.
 */
import { Button, bridge, Icon, IconButton, onConnectionEvent } from "@core";
import { Plug, X } from "lucide-react";
import { useEffect, useState } from "react";
import type { ConnectionRequired } from "./connection-required";

export interface ConnectionNeededCardProps {
  agentSlug: string;
  view: ConnectionRequired;
  /** Absent where the card belongs to a message. */
  onDismiss?: () => void;
}

type Step = "idle" | "starting" | "browser" | "connected" | "failed";

/**
 * The steps idle and starting have no entry, so no status line appears for them; starting shows as
 * the busy state of the button.
 */
const STEP_TEXTS: Partial<Record<Step, string>> = {
  browser: "Finish connecting in your browser.",
  connected: "Connected. Ask the agent again to run it.",
  failed: "Could not connect. Try again.",
};

function reasonText(view: ConnectionRequired): string {
  if (view.kind === "operator") return "Nothing was run. An administrator has to set this tool up first.";
  if (view.kind === "note") {
    return view.reason === "no_user"
      ? `Nothing was run. ${view.providerName} needs a person's account, and this run belongs to nobody.`
      : `Nothing was run. ${view.providerName} has to be approved again in your connections.`;
  }
  // The other two kinds have returned by now, so the type is narrowed to connect and action can be
  // read.
  return view.action === "reconnect"
    ? `Nothing was run. Your ${view.providerName} connection has expired.`
    : `Nothing was run. Connect your ${view.providerName} account first.`;
}

/** Opens the provider's sign-in in the browser and follows it to its end. */
function useConnect(provider: string | null) {
  const [step, setStep] = useState<Step>("idle");
  useEffect(() => {
    if (!provider) return;
    // The return value serves as the effect's cleanup, which React runs when the provider changes
    // or the card unmounts.
    return onConnectionEvent((event) => {
      // False marks an event about another provider; an event about this one gives true, even if
      // its kind changes no step.
      if (event.provider !== provider) return false;
      if (event.kind === "connected") setStep("connected");
      if (event.kind === "error") setStep("failed");
      return true;
    });
  }, [provider]);
  const connect = async () => {
    if (!provider) return;
    setStep("starting");
    // With no bridge, no connectionsStart on it or a rejected promise, started is null or
    // undefined, and the step becomes failed just as for an answer that is not ok.
    const started = await bridge()
      ?.connectionsStart?.(provider)
      .catch(() => null);
    setStep(started?.ok ? "browser" : "failed");
  };
  return { step, connect };
}

/** Says why a tool did not run and offers to connect the account that it needs. */
export function ConnectionNeededCard({ agentSlug, view, onDismiss }: ConnectionNeededCardProps) {
  // A hook has to run on every render, so the other kinds pass null, which leaves it without a
  // subscription and makes connect do nothing.
  const { step, connect } = useConnect(view.kind === "connect" ? view.provider : null);
  const asks = view.kind === "connect" && step !== "connected";
  return (
    <section className={asks ? "ask waits" : "ask"} aria-label="Connection needed">
      <div className="ask-title">
        <span className="tone-attention">
          <Icon icon={Plug} />
        </span>
        <span className="grow cut">
          <span className="mono">{agentSlug}</span> needs a connection
        </span>
        {onDismiss && <IconButton icon={X} label="Dismiss" onClick={onDismiss} />}
      </div>
      <div className="ask-text">{reasonText(view)}</div>
      {view.kind === "operator" && view.code && <div className="facts mono">{view.code}</div>}
      {asks && (
        <div className="ask-acts">
          <Button kind="primary" busy={step === "starting"} onClick={connect}>
            {`${view.action === "reconnect" ? "Reconnect" : "Connect"} ${view.providerName}`}
          </Button>
        </div>
      )}
      {STEP_TEXTS[step] && (
        <div className="facts" role="status">
          {STEP_TEXTS[step]}
        </div>
      )}
    </section>
  );
}
