/*
 * Draws one row of the member list, for an agent or for a person. Both kinds fill the same `Row`
 * with a picture, a name that may link to the profile, a short remark and the actions. The rows
 * keep no state of their own: presence, work and running writes come in as props, and clicks go
 * out through callbacks. Whether a row has any actions depends on `onRemove`.
 */
import { AgentRing, type AgentState, Avatar, IconButton, mergeClassNames, Row } from "@core";
import { Ear, UserMinus } from "lucide-react";
import type { ReactNode } from "react";
import type { ChannelMember } from "../record";
import { nextListenMode } from "./listen-mode";
import { MemberProfileLink } from "./profile-context";

interface MemberRowProps {
  member: ChannelMember;
  /** The name opens the profile. */
  hasProfile: boolean;
  /**
   * A single flag for the row: with an agent it marks the mode button and the remove button alike.
   */
  busy: boolean;
  /** Absent where the user may not remove the member. */
  onRemove?: () => void;
}

interface AgentRowProps extends MemberRowProps {
  isWorking: boolean;
  isWaiting: boolean;
  /** It lives outside, and was ended for good. */
  isRevoked?: boolean;
  /**
   * Takes effect only together with `onRemove`, because the row shows no actions without that.
   */
  onCycleMode?: () => void;
}

/**
 * Without `onRemove` this returns undefined, which React renders as nothing.
 */
const RemoveButton = ({ busy, onRemove }: Pick<MemberRowProps, "busy" | "onRemove">) =>
  onRemove && <IconButton icon={UserMinus} size="sm" label="Remove from channel" busy={busy} onClick={onRemove} />;

/**
 * Maps the record's `member_id` and `member_type` to the names that a profile target uses.
 * `className` styles the name itself, not the link.
 */
function NameLink({
  member,
  hasProfile,
  className,
}: Pick<MemberRowProps, "member" | "hasProfile"> & { className?: string }) {
  const { member_id: memberId, member_type: memberType, name } = member;
  return (
    <MemberProfileLink enabled={hasProfile} target={{ memberId, name, memberType }}>
      <span className={mergeClassNames("cut", className)}>{name}</span>
    </MemberProfileLink>
  );
}

const Mark = ({ children }: { children: ReactNode }) => <span className="mark">{children}</span>;

export function AgentRow(props: AgentRowProps) {
  const { member, hasProfile, isWorking, isWaiting, isRevoked, busy, onCycleMode, onRemove } = props;
  // An agent without a stored mode is shown as "mention", the same default that `listenModeText`
  // uses.
  const mode = member.listen_mode ?? "mention";
  // Waiting outranks working: with both set, the ring shows "waits" and the text asks for the
  // user's input. An idle agent gets no text.
  const state: AgentState = isWaiting ? "waits" : isWorking ? "working" : "idle";
  const stateText = isWaiting ? "Waiting for your input" : isWorking ? "Working…" : undefined;
  // The button for the mode names the present and the next one, so an agent stored as "always"
  // reads "Cycle mode: always → orchestrator".
  return (
    <Row
      className={isRevoked ? "member-revoked" : undefined}
      mark={
        <Mark>
          <AgentRing
            size="sm"
            id={member.member_id}
            name={member.name}
            state={state}
            label={stateText}
            title={stateText}
          />
        </Mark>
      }
      label={<NameLink member={member} hasProfile={hasProfile} className="bot" />}
      trailing={<span className="meta">{mode}</span>}
      actions={
        onRemove && (
          <>
            {onCycleMode && (
              <IconButton
                icon={Ear}
                size="sm"
                label={`Cycle mode: ${mode} → ${nextListenMode(member.listen_mode)}`}
                busy={busy}
                onClick={onCycleMode}
              />
            )}
            <RemoveButton busy={busy} onRemove={onRemove} />
          </>
        )
      }
    />
  );
}

/**
 * Presence shows twice, in the avatar with its label and in the name, which turns faint when
 * offline. An agent's row has no presence and shows its work instead.
 */
export function UserRow({ member, hasProfile, isOnline, busy, onRemove }: MemberRowProps & { isOnline: boolean }) {
  return (
    <Row
      mark={
        <Mark>
          <Avatar
            size="sm"
            id={member.member_id}
            name={member.name}
            online={isOnline}
            label={isOnline ? "Online" : "Offline"}
            title={isOnline ? "Online" : "Offline"}
          />
        </Mark>
      }
      label={<NameLink member={member} hasProfile={hasProfile} className={isOnline ? undefined : "faint"} />}
      trailing={member.role === "admin" && <span className="meta">admin</span>}
      actions={onRemove && <RemoveButton busy={busy} onRemove={onRemove} />}
    />
  );
}
