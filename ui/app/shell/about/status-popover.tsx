/*
 * Shows a pill with the version, which opens a panel of facts about the program and the agent.
 * Opening the panel starts a health request; its answer goes into state, and healthLook turns that
 * state into a text and a tone for the API row. The pill's own dot reads the same state, so it
 * stays plain until an "ok" has arrived. Closing the panel by its button, by the pill or by a
 * press elsewhere runs the effect's cleanup.
 */
import { API_BASE, fetchWithTimeout, IconButton, mergeClassNames, modelDisplayName, recordOf, takeAnswer } from "@core";
import { X } from "lucide-react";
import { type ReactNode, useEffect, useRef, useState } from "react";
import "./status-popover.css";

/** A page outside the program cannot ask it for its version. */
const VERSION = "v1.3.2";

interface Health {
  /**
   * Taken from JSON that nobody has checked, so it stays unknown and is just compared with fixed
   * strings.
   */
  status: unknown;
  timestamp?: unknown;
}

/**
 * A rejection anywhere in the chain, be it the request or the reading of its JSON, becomes the
 * status "error", so callers need no failure path of their own. An answer without a status gives
 * undefined, which healthLook also words as "Error".
 */
const fetchHealth = (): Promise<Health> =>
  fetchWithTimeout("/api/health")
    .then((response) => response.json())
    .then((answer: unknown) => ({ status: recordOf(answer)["status"] }))
    .catch(() => ({ status: "error", timestamp: new Date().toISOString() }));

/**
 * Null means that no answer has come yet. The text has one word for all that is not "ok", but the
 * tone tells them apart: "error" gives tone-danger, while another status such as "slow" gives
 * "Error" with tone-attention.
 */
function healthLook(health: Health | null): { text: string; tone: string } {
  if (!health) return { text: "Checking...", tone: "tone-attention pulses" };
  if (health.status === "ok") return { text: "Connected", tone: "tone-ok" };
  return { text: "Error", tone: health.status === "error" ? "tone-danger" : "tone-attention" };
}

export interface StatusPopoverProps {
  agentName?: string;
  agentModel?: string;
  agentProvider?: string;
}

/** Where the pages run in a plain browser: which version this is, and whether the engine answers. */
export function StatusPopover({ agentName, agentModel, agentProvider }: StatusPopoverProps) {
  const [open, setOpen] = useState(false);
  const [health, setHealth] = useState<Health | null>(null);
  const widget = useRef<HTMLDivElement>(null);

  // Runs when the panel opens or closes, so every opening asks anew. Nothing here clears the
  // health on closing: a reopened panel starts from the last answer rather than from
  // "Checking...".
  useEffect(() => {
    if (!open) return;
    const leave = takeAnswer(fetchHealth(), setHealth);
    const closeOutside = ({ target }: MouseEvent) => {
      // The pill lies inside the widget and so does not count as outside. Otherwise its mousedown
      // would close the panel and the click that follows would open it again.
      if (!(target instanceof Node && widget.current?.contains(target))) setOpen(false);
    };
    document.addEventListener("mousedown", closeOutside);
    // Both must be undone together, or the document would gather one more listener with every
    // opening.
    return () => {
      leave();
      document.removeEventListener("mousedown", closeOutside);
    };
  }, [open]);

  const { text, tone } = healthLook(health);
  return (
    <div ref={widget} className="status-widget">
      {open && (
        <section className="status-panel" aria-label="About">
          <header>
            <h2 className="grow">Tamberlyn</h2>
            <IconButton icon={X} label="Close" onClick={() => setOpen(false)} />
          </header>
          <dl className="pairs">
            <Fact name="Version">{VERSION}</Fact>
            <Fact name="API">
              <span className={mergeClassNames("dot", tone)} />
              {text}
            </Fact>
            {agentName && <Fact name="Agent">{agentName}</Fact>}
            {agentModel && <Fact name="Model">{modelDisplayName(agentModel)}</Fact>}
            {agentProvider && (
              <Fact name="Provider">{agentProvider.charAt(0).toUpperCase() + agentProvider.slice(1)}</Fact>
            )}
          </dl>
          <footer className="meta">
            <span className="grow">Multi-Agent Platform</span>
            <a href="#/console/changelog">Changelog</a>
            <a href={`${API_BASE}/api/health`} target="_blank" rel="noopener noreferrer">
              API
            </a>
          </footer>
        </section>
      )}
      <button type="button" className="status-pill" aria-expanded={open} onClick={() => setOpen(!open)}>
        <span className={mergeClassNames("dot", health?.status === "ok" && "tone-ok")} />
        {VERSION}
      </button>
    </div>
  );
}

/**
 * A fragment, so that the dt and dd stand directly in the dl without a wrapper.
 */
const Fact = ({ name, children }: { name: string; children: ReactNode }) => (
  <>
    <dt>{name}</dt>
    <dd>{children}</dd>
  </>
);
