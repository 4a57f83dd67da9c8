import { AgentRing, Avatar, Icon, Tooltip } from "@core";
import { Users } from "lucide-react";
import type { ChannelMember } from "../record";

const MAX_FACES = 4;

export interface MembersButtonProps {
  members: ChannelMember[];
  pressed: boolean;
  onClick: () => void;
  /** The classic bar shows the number alone. */
  faces?: boolean;
}

export function MembersButton({ members, pressed, onClick, faces }: MembersButtonProps) {
  return (
    <Tooltip label="Members">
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
        {members.length}
      </button>
    </Tooltip>
  );
}
