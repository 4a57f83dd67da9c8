import { ChevronRight, type LucideIcon } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { Icon } from "../look/icon";
import "./stat-tile.css";

/** Figures that are read one after the other. */
export const StatTiles = ({ label, ...rest }: ComponentProps<"section"> & { label: string }) => (
  <section className="stat-tiles" aria-label={label} {...rest} />
);

export interface StatTileProps {
  icon: LucideIcon;
  value: ReactNode;
  label: string;
  /** A second line. */
  detail?: ReactNode;
  /** Stands behind the label, such as how the figure has changed. */
  after?: ReactNode;
  title?: string;
  /** Leads to what was counted. */
  onOpen?: () => void;
}

/** One figure, the number first. */
export function StatTile({ icon, value, label, detail, after, title, onOpen }: StatTileProps) {
  const content = (
    <>
      <Icon icon={icon} size="lg" className="mark" />
      <span className="stat-line">
        <b>{value}</b>
        <span className="cut">{label}</span>
        {after}
        {onOpen && <Icon icon={ChevronRight} />}
      </span>
      {detail && <span className="meta">{detail}</span>}
    </>
  );
  if (!onOpen) return <div className="stat-tile">{content}</div>;
  return (
    <button type="button" className="stat-tile" title={title} onClick={onOpen}>
      {content}
    </button>
  );
}
