import { AgentRing, Avatar, Icon, Tooltip, WaitsMark } from "@core";
import { Users } from "lucide-react";
import type { ChannelMember } from "../record";

const MAX_FACES = 4;

export interface MembersButtonProps {
  members: ChannelMember[];
  /** How many there are by the list of channels: it is known before they are. */
  count: number | undefined;
  pressed: boolean;
  onClick: () => void;
  /** The classic bar shows the number alone. */
  faces?: boolean;
  /** People who ask to join. */
  asking?: number;
}

export function MembersButton({ members, count, pressed, onClick, faces, asking = 0 }: MembersButtonProps) {
  const waiting = asking === 1 ? "1 person asks to join" : `${asking} people ask to join`;
  return (
    <Tooltip label={asking ? `Members · ${waiting}` : "Members"}>
      <button type="button" className="head-members" aria-label="Members" aria-pressed={pressed} onClick={onClick}>
        {faces && members.length > 0 ? (
          <span className="stack">
            {members.slice(0, MAX_FACES).map(({ member_id: id, member_type: type, name }) => {
              const Face = type === "agent" ? AgentRing : Avatar;
              return <Face key={id} size="sm" id={id} name={name} />;
            })}
          </span>
        ) : (
          <Icon icon={Users} />
        )}
        {members.length || count}
        {asking > 0 && <WaitsMark label={waiting} />}
      </button>
    </Tooltip>
  );
}
