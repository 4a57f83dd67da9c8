/*
 * Offers two ways to repeat a comment whose agent did not start: the same text again, or the text
 * with another agent in it. Both end in `onPost` with a full comment text, and the parent does the
 * sending and reports it back through `busy`. The agents are asked for only once the menu has been
 * opened.
 */
import { Button, Menu, useLoaded, useMenuButton } from "@core";
import { ChevronDown } from "lucide-react";
import { useState } from "react";
import { isAssignableAgent, listCrewlineAgents } from "../../../crewline";
import { replaceAgentMention } from "./mentions";

export interface MentionDispatchActionsProps {
  /** What had called the agent. */
  sourceContent: string;
  busy: boolean;
  onPost: (text: string) => void;
}

/**
 * A failed read turns into an empty list, so the menu then says "No available agents" and not that
 * something went wrong.
 */
const listFree = async () => (await listCrewlineAgents().catch(() => [])).filter(isAssignableAgent);

/** Another try under the word that an agent did not get to work: with it, or with somebody else. */
export function MentionDispatchActions({ sourceContent, busy, onPost }: MentionDispatchActionsProps) {
  const [wasOpened, setOpened] = useState(false);
  // The key is null until the first click and stays true afterwards, so closing the menu does not
  // change it.
  const agents = useLoaded(wasOpened || null, listFree).value;
  const { button, menu } = useMenuButton();
  // Three outcomes: no list yet gives "Loading…", an empty list gives the notice, and a filled one
  // gives false, which draws no caption.
  const header = agents ? agents.length === 0 && "No available agents" : "Loading…";
  return (
    <div className="acts" data-testid="mention-dispatch-actions">
      <Button small disabled={busy} onClick={() => onPost(sourceContent)}>
        Retry
      </Button>
      <Button
        small
        disabled={busy}
        icon={ChevronDown}
        {...button}
        onClick={(event) => {
          setOpened(true);
          button.onClick(event);
        }}
      >
        Reassign
      </Button>
      {menu && (
        <Menu
          label="Reassign to"
          header={header && <div className="tq-menu-caption">{header}</div>}
          items={(agents ?? []).map((agent) => ({
            key: agent.id,
            label: agent.name,
            onSelect: () => onPost(replaceAgentMention(sourceContent, agent)),
          }))}
          {...menu}
        />
      )}
    </div>
  );
}
