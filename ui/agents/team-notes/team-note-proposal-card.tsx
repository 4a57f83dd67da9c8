/*
 * Shows one proposed team note with buttons to save or dismiss it, and puts a final message in
 * their place once it is settled. It settles either by the person's own click, through
 * decideTeamNote, or by the shared lists of proposals, which reveal that it was decided or ran out
 * elsewhere. Both ways end in the decided state, which nothing here clears, and from then on the
 * lists are no longer asked for.
 */
import { Button, Icon, TextParts, useLoaded, useOneAtATime } from "@core";
import { BookmarkCheck, Brain, Check, CircleSlash, Clock, type LucideIcon, TriangleAlert, X } from "lucide-react";
import { useState } from "react";
import { expiryText, type TeamNoteProposal } from "./team-note-proposal";
import {
  decidedElsewhere,
  decideTeamNote,
  type FinalNoteState,
  type NoteDecision,
  TEAM_NOTES,
} from "./team-note-requests";

/**
 * Being a Record over the union, this won't compile until a newly added final state has its words
 * and icon.
 */
const FINAL: Record<FinalNoteState, { text: string; icon: LucideIcon }> = {
  saved: { text: "Saved to team memory.", icon: BookmarkCheck },
  dismissed: { text: "Dismissed. Nothing was saved.", icon: X },
  expired: { text: "Expired. Nothing was saved.", icon: Clock },
  changed: { text: "Changed elsewhere.", icon: TriangleAlert },
  "not-shared": { text: "This teammate no longer keeps team memory.", icon: TriangleAlert },
  full: { text: "Team memory is full. An admin must remove a note first.", icon: TriangleAlert },
  unavailable: { text: "Team memory isn't available yet.", icon: CircleSlash },
};

export interface TeamNoteProposalCardProps {
  proposal: TeamNoteProposal;
  /** The agent's slug; without one nothing can be decided. */
  agent: string | undefined;
}

/** Something that an agent wants to remember for the whole team. A person saves it, or not. */
export function TeamNoteProposalCard({ proposal, agent }: TeamNoteProposalCardProps) {
  const { id, content, category, expiresMs } = proposal;
  // duplicate comes only from the person's own save; a state learnt from the lists leaves it out.
  const [decided, setDecided] = useState<{ state: FinalNoteState; duplicate?: boolean } | null>(null);
  // One slot serves both decisions: while one runs, its button is busy and the other is disabled.
  const { running: busy, run } = useOneAtATime<NoteDecision>();
  const [error, setError] = useState<string | null>(null);

  const isAsked = agent && !decided;
  const pending = useLoaded(isAsked ? { agent, onlyPending: true } : null, TEAM_NOTES).value;
  // Falsy while the list is loading and where there is no team memory. Only a loaded list that
  // doesn't have this proposal as pending sets off the second, wider query.
  const isMissing = pending && pending.get(id) !== "pending";
  const all = useLoaded(isAsked && isMissing ? { agent, onlyPending: false } : null, TEAM_NOTES).value;
  const found = agent ? decidedElsewhere(proposal, pending, all, Date.now()) : "unavailable";
  // Setting state during rendering makes React render again at once, and the check on decided
  // keeps that from looping. While a click is being answered the lists have to wait, or they could
  // settle the card before the answer with its duplicate mark arrives.
  if (!decided && !busy && found) setDecided({ state: found });

  const decide = (decision: NoteDecision) =>
    run(decision, async () => {
      // Narrows the type; without an agent the card settles as unavailable and has no buttons.
      if (!agent) return;
      setError(null);
      const outcome = await decideTeamNote(agent, id, decision);
      // An error leaves decided at null, so the buttons stay for another try.
      if ("error" in outcome) setError(`Could not ${decision === "accept" ? "save" : "dismiss"}: ${outcome.error}`);
      else setDecided(outcome);
    });

  const final = decided && FINAL[decided.state];
  // The deadline turns to false once the card is final and is filtered out below, so "Fact ·
  // Expires in 5 min" becomes "Fact".
  const facts = [category.charAt(0).toUpperCase() + category.slice(1), !final && expiryText(expiresMs, Date.now())];
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div
      className="ask"
      role="group"
      aria-label="Team memory proposal"
      data-team-note={id}
      data-team-note-state={decided?.state ?? "pending"}
    >
      <div className="ask-title">
        <Icon icon={Brain} />
        Save to team memory?
      </div>
      <div className="ask-text">
        <TextParts text={content} />
      </div>
      <p className="meta">{facts.filter(Boolean).join(" · ")}</p>
      <p className="meta" role="status">
        {final && (
          <>
            <Icon icon={final.icon} size="sm" /> {final.text}
            {decided.duplicate && " It was already there."}
          </>
        )}
        {!final && error && <span className="tone-danger">{error}</span>}
      </p>
      {!final && (
        <div className="ask-acts">
          <Button
            kind="primary"
            icon={Check}
            busy={busy === "accept"}
            disabled={busy === "reject"}
            onClick={() => void decide("accept")}
          >
            Save
          </Button>
          <Button icon={X} busy={busy === "reject"} disabled={busy === "accept"} onClick={() => void decide("reject")}>
            Dismiss
          </Button>
        </div>
      )}
    </div>
  );
}
