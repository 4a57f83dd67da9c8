/*
 * Shows the missions of one conversation, two at first and the rest behind a toggle. The outer
 * component keys the inner one by conversation id, so a switch of chat starts with fresh state,
 * the folded list included. The inner one loads the list, gives each id to a card loader, and
 * reloads when the onMissionLinked callback runs.
 */
import { Button, countText, useLoaded } from "@core";
import { ChevronDown, ChevronUp } from "lucide-react";
import { useEffect, useState } from "react";
import { onMissionLinked } from "../proposals/create-mission";
import { listMissions, type MissionSummary } from "../reading/list-missions";
import { MissionCardLoader } from "./mission-card";
import "./cards.css";

const SHOWN_AT_FIRST = 2;

async function loadMissions(conversationId: string): Promise<readonly MissionSummary[]> {
  const list = await listMissions({ conversationId });
  // A failed request reads as an empty list, so the strip stays away and shows no error.
  return list.ok ? list.items : [];
}

/** The missions of a conversation, above its messages. */
export const MissionsStrip = ({ conversationId }: { conversationId: string }) => (
  <ConversationMissions key={conversationId} conversationId={conversationId} />
);

function ConversationMissions({ conversationId }: { conversationId: string }) {
  const { value: items = [], reload } = useLoaded(conversationId, loadMissions);
  const [isWhole, setWhole] = useState(false);
  useEffect(() => onMissionLinked(() => void reload()), [reload]);

  if (items.length === 0) return null;
  // Five missions give 3 and one gives -1, hence the test for more than 0 before the toggle is
  // drawn.
  const hidden = items.length - SHOWN_AT_FIRST;
  return (
    <section className="missions-strip" aria-label="Missions in this chat" data-testid="conversation-missions">
      {(isWhole ? items : items.slice(0, SHOWN_AT_FIRST)).map(({ id }) => (
        <div key={id} data-testid="conversation-mission">
          <MissionCardLoader missionId={id} />
        </div>
      ))}
      {hidden > 0 && (
        <Button
          kind="quiet"
          small
          icon={isWhole ? ChevronUp : ChevronDown}
          aria-expanded={isWhole}
          data-testid="conversation-missions-toggle"
          onClick={() => setWhole(!isWhole)}
        >
          {isWhole ? "Show fewer missions" : `Show ${countText(hidden, "more mission")}`}
        </Button>
      )}
    </section>
  );
}
