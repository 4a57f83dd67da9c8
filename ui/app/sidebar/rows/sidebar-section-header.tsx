/*
 * Draws the head of a section: a button that folds it and, where adding is possible, a plus beside
 * it. It keeps no state; the parent holds "open" and changes it in onToggle.
 */
import { Icon, IconButton, mergeClassNames } from "@core";
import { ChevronDown, ChevronRight, Plus } from "lucide-react";

export interface SidebarSectionHeaderProps {
  label: string;
  /**
   * Only undefined hides it; 0 is shown.
   */
  count?: number;
  open: boolean;
  onToggle: () => void;
  onAdd?: () => void;
  /** What adding does. */
  addTitle?: string;
  /**
   * Ends up as data-sec-key, the attribute by which arrow keys and focus handling find the head.
   */
  dataKey: string;
}

/** Names a section and folds it. */
export function SidebarSectionHeader(props: SidebarSectionHeaderProps) {
  const { label, count, open, onToggle, onAdd, addTitle = "Add", dataKey } = props;
  return (
    <div className="sec">
      <button
        type="button"
        className={mergeClassNames("sec-toggle grow", !open && "collapsed")}
        data-sec-key={dataKey}
        aria-expanded={open}
        onClick={onToggle}
      >
        <span className="sec-label">{label}</span>
        {count !== undefined && <span>{count}</span>}
        <Icon icon={open ? ChevronDown : ChevronRight} size="sm" />
      </button>
      {onAdd && <IconButton icon={Plus} size="sm" label={addTitle} onClick={onAdd} />}
    </div>
  );
}
