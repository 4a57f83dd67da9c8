import { countBadgeText, Icon, Tooltip } from "@core";
import type { LucideIcon } from "lucide-react";
import type { ComponentProps } from "react";

export interface RailButtonProps extends Omit<ComponentProps<"button">, "aria-label"> {
  Icon: LucideIcon;
  label: string;
  active?: boolean;
  badge?: number;
  /** How the badge's number is read out. */
  spoken?: number | string;
  /** In place of the label, where the tooltip says more. */
  tooltip?: string;
}

/** A badge is short, its spoken number is not. */
const spokenCount = (count: number) => (count > 99 ? "99+" : count);

/** One area of the program: an icon whose name shows beside it on hover. */
export function RailButton(props: RailButtonProps) {
  const { Icon: glyph, label, active, badge = 0, spoken = spokenCount(badge), tooltip = label, ...rest } = props;
  return (
    <Tooltip label={tooltip} placement="right-center">
      <button
        type="button"
        className="rail-btn"
        aria-label={badge > 0 ? `${label}, ${spoken} unread` : label}
        aria-current={active ? "page" : undefined}
        {...rest}
      >
        <Icon icon={glyph} size="lg" />
        {badge > 0 && <span className="count">{countBadgeText(badge)}</span>}
      </button>
    </Tooltip>
  );
}
