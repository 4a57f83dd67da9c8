/*
 * Draws small badges with an icon and a text, and picks the one for whoever did something by
 * looking up the kind.
 */
import { Icon, mergeClassNames } from "@core";
import { Bot, type LucideIcon, ShieldUser, User } from "lucide-react";
import "./approvals.css";

export interface PillBadgeProps {
  icon: LucideIcon;
  text: string;
  className?: string;
}

/**
 * The text may be cut to fit, so the title holds it in full.
 */
export const PillBadge = ({ icon, text, className }: PillBadgeProps) => (
  <span className={mergeClassNames("actor", className)} title={text}>
    <Icon icon={icon} size="sm" />
    <span className="cut">{text}</span>
  </span>
);

const ACTORS: ReadonlyMap<string, PillBadgeProps> = new Map([
  ["agent", { icon: Bot, text: "AI", className: "bot" }],
  ["human", { icon: User, text: "human" }],
  ["operator", { icon: ShieldUser, text: "operator", className: "tone-attention" }],
]);

export interface ActorBadgeProps {
  /** "agent", "human" or "operator"; nobody is known for any other. */
  kind: string;
  /**
   * Replaces the usual word; an empty one counts as absent, so "human" with "" still reads
   * "human". Unknown kinds ignore it.
   */
  label?: string | null;
}

/** Who did something, or for whom. */
export function ActorBadge({ kind, label }: ActorBadgeProps) {
  const actor = ACTORS.get(kind);
  return actor ? <PillBadge {...actor} text={label || actor.text} /> : <em className="faint">unattributed</em>;
}
