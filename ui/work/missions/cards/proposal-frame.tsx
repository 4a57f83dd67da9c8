/*
 * Draws one proposal as a card and carries its answer through. The phase starts from begin; a
 * press then goes through act, which marks the button busy, awaits decide, turns the outcome into
 * a phase, stores it under the proposal's id and last tells the caller. The buttons and the expiry
 * text exist only while the phase is pending.
 */
import { Button, Icon, mergeClassNames } from "@core";
import type { LucideIcon } from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import type { CreateOutcome } from "../proposals/create-mission";
import type { SetUpOutcome } from "../repeats/schedule-requests";
import { MissionNoteLine } from "./mission-note-line";
import {
  type ProposalAction,
  type ProposalPhase,
  phaseAfter,
  proposalExpiryText,
  rememberPhase,
} from "./proposal-phase";
import "./cards.css";

export interface ProposalFrameProps {
  name: string;
  icon: LucideIcon;
  heading: string;
  /** Who speaks, and that nothing has happened yet. */
  remark: string;
  proposal: { id: string; expiresMs: number | null };
  confirmLabel: string;
  begin: () => ProposalPhase;
  /**
   * Has to resolve with an outcome even when the request fails, since act frees its lock only
   * after the await.
   */
  decide: (action: ProposalAction) => Promise<CreateOutcome | SetUpOutcome>;
  /**
   * Runs after an error too; the phase it gets is then pending again, with a note.
   */
  onDecided?: (phase: ProposalPhase) => void;
  children: ReactNode;
  /** What stands below the note. */
  after: (phase: ProposalPhase) => ReactNode;
}

/** What an agent proposes, with the answers. Nothing is made before its person confirms. */
export function ProposalFrame(props: ProposalFrameProps) {
  const { name, icon, heading, remark, proposal, confirmLabel, begin, decide, onDecided, children, after } = props;
  const [phase, setPhase] = useState(begin);
  // A ref changes at once, while the phase seen by act stays old until the next render. Two quick
  // presses could both pass a test of the phase alone.
  const isDeciding = useRef(false);
  const card = useRef<HTMLElement>(null);
  const isPending = phase.kind === "pending";
  const expiry = isPending ? proposalExpiryText(proposal.expiresMs) : null;

  const act = async (action: ProposalAction) => {
    if (!isPending || isDeciding.current) return;
    isDeciding.current = true;
    setPhase({ kind: "pending", busy: action, note: null });
    const next = phaseAfter(await decide(action));
    isDeciding.current = false;
    rememberPhase(proposal.id, next);
    // The buttons go away with the pending phase, and focus on one of them would be lost. It moves
    // to the section first, which tabIndex -1 makes focusable, and this has to happen before
    // setPhase. Focus outside the card is left where it is.
    if (next.kind !== "pending" && card.current?.contains(document.activeElement)) card.current.focus();
    setPhase(next);
    onDecided?.(next);
  };
  const button = (action: ProposalAction, label: string) => (
    <Button
      kind={action === "confirm" ? "primary" : "default"}
      busy={isPending && phase.busy === action}
      disabled={isPending && phase.busy !== null && phase.busy !== action}
      onClick={() => void act(action)}
    >
      {label}
    </Button>
  );

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as the other frames
    <section
      ref={card}
      tabIndex={-1}
      role="group"
      className={mergeClassNames("ask mission-proposal", !isPending && "decided")}
      aria-label={name}
    >
      <div className="ask-title">
        <Icon icon={icon} className="faint" />
        <span className="grow">{heading}</span>
        {expiry && <span className="meta">{expiry}</span>}
      </div>
      <p className="meta">{remark}</p>
      {children}
      {isPending && (
        <div className="ask-acts">
          {button("confirm", confirmLabel)}
          {button("dismiss", "Dismiss")}
        </div>
      )}
      {phase.note && <MissionNoteLine note={phase.note} />}
      {after(phase)}
    </section>
  );
}
