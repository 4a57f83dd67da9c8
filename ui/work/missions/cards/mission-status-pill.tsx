import { StateLabel } from "@core";
import { missionStatusInfo } from "../mission";

export interface MissionStatusPillProps {
  status: string | null;
  terminal?: boolean;
  /** Where an icon beside it says the same. */
  plain?: boolean;
}

/** How a mission stands, in a word. */
export function MissionStatusPill({ status, terminal, plain }: MissionStatusPillProps) {
  const { label, tone, icon } = missionStatusInfo(status, terminal);
  return (
    <StateLabel tone={tone} icon={plain ? undefined : icon}>
      {label}
    </StateLabel>
  );
}
