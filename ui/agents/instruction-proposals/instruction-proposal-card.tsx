/*
 * Shows the instructions an agent proposes for itself and lets a person accept or reject them. The
 * hook supplies the proposal, the decision in progress and a note; the card adds only the open
 * state and a line diff against the current instructions. Proposed text passes through
 * stripControlChars before it is shown.
 */
import { Button, Icon, mergeClassNames, stripControlChars, TextParts } from "@core";
import { Check, ScrollText, X } from "lucide-react";
import { useMemo, useState } from "react";
import { type DiffLine, diffLines, diffSummary } from "./diff-lines";
import { useInstructionProposals } from "./use-instruction-proposals";
import "./instruction-proposals.css";

export interface InstructionProposalCardProps {
  /** The agent's slug. */
  agent: string;
  /** The instructions in force; with them the card shows what would change. */
  currentPrompt?: string;
  onApplied?: () => void;
  compact?: boolean;
}

/** New instructions that the agent suggests for itself. A person decides. */
export function InstructionProposalCard({ agent, currentPrompt, onApplied, compact }: InstructionProposalCardProps) {
  const { proposal, deciding, note, decide } = useInstructionProposals(agent, onApplied);
  const [open, setOpen] = useState(false);
  const proposed = proposal?.proposedPrompt;
  // Compared with undefined, so an empty current prompt still gets a diff. The memo keeps opening
  // the card or a new note from repeating the comparison, which can be costly for long texts.
  const diff = useMemo(
    () => (proposed === undefined || currentPrompt === undefined ? null : diffLines(currentPrompt, proposed)),
    [currentPrompt, proposed],
  );
  // A note can remain when there is no proposal, and is then shown alone. This return has to stay
  // below the hooks.
  if (!proposal) {
    return (
      note && (
        <p className="proposal-note" role="status" data-testid="instruction-proposal-note">
          {note}
        </p>
      )
    );
  }
  const changes = diff && diffSummary(diff);
  // While one decision is in progress, its button is busy and the other is disabled, so the
  // opposite choice cannot be clicked meanwhile. Without a diff, the opened section shows the full
  // proposed text and the line counts are left out.
  return (
    <section
      className={mergeClassNames("ask proposal", compact && "compact")}
      aria-label="Proposed instructions"
      data-testid="instruction-proposal"
    >
      <div className="ask-title">
        <Icon icon={ScrollText} />
        <span className="grow">Proposed update to its instructions</span>
        {changes && (
          <span className="meta">
            +{changes.added} / −{changes.removed} lines
          </span>
        )}
      </div>
      {proposal.rationale && (
        <div className="ask-text">
          <TextParts text={`Why: ${stripControlChars(proposal.rationale)}`} />
        </div>
      )}
      {open && (
        <section className="output scroll" aria-label="Instructions">
          {diff ? (
            diff.map((line, index) => <Line key={index} {...line} />)
          ) : (
            <TextParts text={stripControlChars(proposed)} />
          )}
        </section>
      )}
      {note && (
        <p className="meta" role="status">
          {note}
        </p>
      )}
      <div className="ask-acts">
        <Button
          kind="primary"
          icon={Check}
          busy={deciding === "accept"}
          disabled={deciding === "reject"}
          onClick={() => void decide("accept")}
        >
          Accept
        </Button>
        <Button
          icon={X}
          busy={deciding === "reject"}
          disabled={deciding === "accept"}
          onClick={() => void decide("reject")}
        >
          Reject
        </Button>
        <Button kind="quiet" aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? "Hide" : diff ? "Show changes" : "Show proposed instructions"}
        </Button>
      </div>
    </section>
  );
}

/**
 * Each sign is two characters long, so unchanged lines are indented like changed ones.
 */
const SIGNS: Record<DiffLine["op"], string> = { add: "+ ", del: "− ", same: "  " };

/**
 * Control characters are removed here, after the comparison, so the diff itself works on the raw
 * lines.
 */
const Line = ({ op, text }: DiffLine) => (
  <div className={`diff-${op}`}>
    {SIGNS[op]}
    {stripControlChars(text)}
  </div>
);
