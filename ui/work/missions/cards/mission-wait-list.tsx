import { useState } from "react";
import type { MissionWaitItem } from "./mission-wait";
import { MissionWaitCard, type MissionWaitCardProps } from "./mission-wait-card";

export interface MissionWaitListProps extends Omit<MissionWaitCardProps, "wait" | "onKept"> {
  waits: readonly MissionWaitItem[];
  /** Shows only so many of those that wait. */
  max?: number;
}

const KEPT = 20;

/** What a mission waits for. One that was answered here stays when the mission no longer names it. */
export function MissionWaitList({ waits, max = waits.length, ...card }: MissionWaitListProps) {
  const [kept, setKept] = useState<readonly MissionWaitItem[]>([]);
  const open = waits.slice(0, max);
  const isShown = ({ waitId }: MissionWaitItem) => open.some((wait) => wait.waitId === waitId);
  const shown = [...open, ...kept.filter((wait) => !isShown(wait))];
  if (shown.length === 0) return null;
  const keep = (wait: MissionWaitItem) =>
    setKept((before) => [...before.filter(({ waitId }) => waitId !== wait.waitId), wait].slice(-KEPT));
  return (
    <section aria-label="Waiting on you">
      {shown.map((wait) => (
        <MissionWaitCard key={wait.waitId} {...card} wait={wait} onKept={() => keep(wait)} />
      ))}
    </section>
  );
}
