/*
 * Draws one button of the classic rail from its props alone.
 */
import type { LucideIcon } from "lucide-react";
import { Count, Icon } from "../../look";

export interface ClassicRailButtonProps {
  icon: LucideIcon;
  label: string;
  active?: boolean;
  badge?: number;
  onClick: () => void;
}

/**
 * An inactive button has no `aria-current` at all, and a caller without a count passes 0 on to
 * Count.
 */
export const ClassicRailButton = ({ icon, label, active, badge = 0, onClick }: ClassicRailButtonProps) => (
  <button type="button" className="rail-btn" title={label} aria-current={active ? "page" : undefined} onClick={onClick}>
    <Icon icon={icon} size="lg" />
    <span className="cut">{label}</span>
    <Count value={badge} />
  </button>
);
