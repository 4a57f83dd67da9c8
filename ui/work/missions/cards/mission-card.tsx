/*
 * Shows a mission inside a chat: its title, status and counts, and the first things it waits for,
 * which can be answered on the spot. The loader reads the mission by id and passes the hook's take
 * down as onChanged, so what an answer brings back goes to the same hook that feeds the card.
 * MissionInlineCard itself needs only a read and loads nothing.
 */
import { Button, countText, Icon, openPlace } from "@core";
import { TriangleAlert } from "lucide-react";
import { useRef } from "react";
import { cleanText, type MissionRead, missionStatusInfo } from "../mission";
import { missionTitle, useMissionRead } from "../reading";
import { MissionStatusPill } from "./mission-status-pill";
import { missionWaitItems, waitingTotal } from "./mission-wait";
import { MissionWaitList } from "./mission-wait-list";

export const openMission = (id: string): boolean => openPlace({ kind: "mission", id });

/** A mission in a chat, by its id. One that is not there shows nothing. */
export const MissionCardLoader = ({ missionId }: { missionId: string }) => (
  <LoadedMissionCard key={missionId} missionId={missionId.toLowerCase()} />
);

/**
 * Mounted with the mission's id as its key, so another id begins with fresh state and not with
 * what was read for the one before.
 */
function LoadedMissionCard({ missionId }: { missionId: string }) {
  const { read, failure, take } = useMissionRead(missionId);
  // A read goes before a failure: whenever the hook gives both, the card stays. Without a read, a
  // missing mission shows nothing, while any other failure shows a line of text.
  if (read) return <MissionInlineCard read={read} onChanged={take} />;
  if (failure === "not_found" || failure === "gone") return null;
  return (
    <div className="mission-card meta" role="status">
      {failure ? "Mission status is unavailable right now." : "Loading mission..."}
    </div>
  );
}

/**
 * How many waits the chat shows; the rest are only counted and left to the mission's page.
 */
const MAX_WAITS = 2;

interface MissionInlineCardProps {
  read: MissionRead;
  onChanged: (read: MissionRead | null) => void;
}

/** A mission in short, with what it waits for. */
export function MissionInlineCard({ read: { mission }, onChanged }: MissionInlineCardProps) {
  const title = missionTitle(mission);
  const goal = cleanText(mission.goal, 400, true);
  const waiting = waitingTotal(mission);
  const waits = missionWaitItems(mission);
  const hasWaited = useRef(false);
  // Once something has waited, the list stays mounted even when the count falls to 0. Without
  // this, answering the last wait would take away the list together with the card that tells the
  // outcome.
  hasWaited.current ||= waiting > 0;
  // Taken from the total and not from the list, which may hold fewer. A total of 5 with 3 items
  // shows 2 and hides 3; a total of 3 with 1 item hides 2.
  const hidden = waiting - Math.min(waits.length, MAX_WAITS);
  // The number of tasks is always named, also when it is 0; blocked and waiting only when there
  // are some.
  const counts = [
    countText(mission.children.length, "task"),
    ...(mission.blockers.length ? [`${mission.blockers.length} blocked`] : []),
    ...(waiting ? [`${waiting} waiting on you`] : []),
  ];
  const { icon, tone } = missionStatusInfo(mission.status, mission.terminal);
  return (
    <section className="mission-card" aria-label="Mission">
      <div className="mission-line">
        <Icon icon={icon} className={tone && `tone-${tone}`} />
        <b className="cut grow" title={title}>
          {title}
        </b>
        <span className="mission-state">
          <MissionStatusPill status={mission.status} terminal={mission.terminal} plain />
          <span className="meta"> · {counts.join(" · ")}</span>
        </span>
        <Button kind="quiet" small flush="end" onClick={() => openMission(mission.id)}>
          Open mission
        </Button>
      </div>
      {goal && goal !== title && <p className="mission-goal meta">{goal}</p>}
      {mission.stale && (
        <p className="tone-attention">
          <Icon icon={TriangleAlert} size="sm" /> May be out of date
        </p>
      )}
      {hasWaited.current && (
        <MissionWaitList missionId={mission.id} waits={waits} surface="chat" max={MAX_WAITS} onChanged={onChanged} />
      )}
      {hidden > 0 && <p className="meta">{`+${hidden} more waiting. Open the mission to answer them.`}</p>}
    </section>
  );
}
