/*
 * Draws who did something, with a small badge for what it was, and decides whether that actor
 * counts as an agent.
 */
import { AgentRing, Avatar, Icon } from "@core";
import type { LucideIcon } from "lucide-react";
import type { ActivityRecord } from "./activity-record";
import type { ActivityBadge } from "./activity-types";

export interface ActivityFaceProps {
  id: string;
  name: string;
  /** What it was, in the corner of the face. */
  icon: LucideIcon;
  badge: ActivityBadge;
  agent?: boolean;
  /**
   * Shows only on an agent's ring; an avatar ignores it.
   */
  waits?: boolean;
}

/**
 * The kind decides alone when it is set: "user" with the type "agent" is no agent. The type counts
 * only when the kind is missing or empty.
 */
export const isAgentActor = ({ actorKind, actorType }: ActivityRecord): boolean =>
  actorKind ? actorKind === "agent" : actorType === "agent" || actorType === "orchestrator";

export function ActivityFace({ id, name, icon, badge, agent, waits }: ActivityFaceProps) {
  return (
    <span className="act-who">
      {agent ? <AgentRing id={id} name={name} state={waits ? "waits" : "idle"} /> : <Avatar id={id} name={name} />}
      <span className="act-kind" data-badge={badge}>
        <Icon icon={icon} />
      </span>
    </span>
  );
}
