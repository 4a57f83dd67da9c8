/*
 * Draws one person or agent of the directory as a list item, with the two actions to assign a task
 * and to open a chat. It keeps no state and reports clicks to its parent. The texts arrive
 * finished on the card, so this component mainly decides which parts an agent has and a person
 * does not.
 */
import { AgentRing, Avatar, Button, Clamp, Icon } from "@core";
import { Bot, ListPlus, MessageSquare } from "lucide-react";
import type { DirectoryCard } from "./people-directory-rules";
import type { RowNote } from "./row-note";
import { RowNoteLine } from "./row-note-line";

export interface PeopleDirectoryCardProps {
  card: DirectoryCard;
  /**
   * Undefined when there is nothing to tell about this entry.
   */
  note: RowNote | undefined;
  /**
   * True while this entry's chat is being opened; it marks the chat button as busy and leaves the
   * assign button as it is.
   */
  opening: boolean;
  onAssign: () => void;
  onOpenChat: () => void;
}

export function PeopleDirectoryCard({ card, note, opening, onAssign, onOpenChat }: PeopleDirectoryCardProps) {
  const { id, kind, name, blurb, model, attestation, isApp, isSelf, avatarUrl } = card;
  // Agents get their own name style, an icon, and a line with model and attestation. People get
  // none of these, as their cards carry neither value.
  const isAgent = kind === "agent";
  // Both components take the same id, name and image, so the choice is made once and the markup
  // stays the same.
  const Face = isAgent ? AgentRing : Avatar;
  return (
    <li className="item listed">
      <Face id={id} name={name} image={avatarUrl} />
      <div className="item-body">
        <div className="item-line">
          <h2 className={isAgent ? "bot cut" : "cut"} title={name}>
            {name}
          </h2>
          {isSelf && <span className="meta">You</span>}
          <span className="meta person-kind">
            {isAgent && <Icon icon={Bot} size="sm" />}
            {isAgent ? (isApp ? "App agent" : "Agent") : "Person"}
          </span>
        </div>
        <Clamp as="p" className="listed-about">
          {blurb}
        </Clamp>
        {isAgent && (
          <p className="facts">
            <span className="mono cut" data-testid="pdir-model">
              {model ?? "Model not shared"}
            </span>
            <span data-testid="pdir-att">{attestation}</span>
          </p>
        )}
        <RowNoteLine note={note} />
        <div className="acts person-acts">
          <Button kind="quiet" small flush icon={ListPlus} aria-label={`Assign to agent: ${name}`} onClick={onAssign}>
            Assign to agent
          </Button>
          <Button
            kind="quiet"
            small
            icon={MessageSquare}
            busy={opening}
            aria-disabled={opening || undefined}
            aria-label={`Open Bot Chat for ${name}`}
            onClick={onOpenChat}
          >
            Open Bot Chat
          </Button>
        </div>
      </div>
    </li>
  );
}
