/*
 * Offers the sidebar's filter and sort order as two radio groups in a single menu. The current
 * preferences come in as a prop and each choice goes out as a partial change, so nothing is stored
 * here. While the preferences differ from the default, a dot and a status text for screen readers
 * say so.
 */
import { IconButton, isDefaultSidebarPrefs, Menu, type MenuItem, type SidebarPrefs, useMenuButton } from "@core";
import { ListFilter } from "lucide-react";

/**
 * Each choice sets one field only. A caption marks the start of a group, so the order of the
 * entries matters.
 */
const CHOICES: { label: string; caption?: string; prefs: Partial<SidebarPrefs> }[] = [
  { label: "All conversations", caption: "Show", prefs: { filter: "all" } },
  { label: "Unreads only", prefs: { filter: "unreads" } },
  { label: "Default (pinned first)", caption: "Sort by", prefs: { sort: "default" } },
  { label: "A to Z", prefs: { sort: "alpha" } },
];

export interface SidebarFilterMenuProps {
  prefs: SidebarPrefs;
  onChange: (change: Partial<SidebarPrefs>) => void;
}

/** What the sidebar lists, and in which order. */
export function SidebarFilterMenu({ prefs, onChange }: SidebarFilterMenuProps) {
  const { button, menu } = useMenuButton();
  // A field the choice lacks falls back to the current value and so matches. With filter "unreads"
  // and sort "alpha", both "Unreads only" and "A to Z" are checked.
  const items: MenuItem[] = CHOICES.map(({ label, caption, prefs: choice }, at) => ({
    key: label,
    label,
    role: "menuitemradio",
    checked: (choice.filter ?? prefs.filter) === prefs.filter && (choice.sort ?? prefs.sort) === prefs.sort,
    captionBefore: caption,
    separatorBefore: at > 0 && caption !== undefined,
    onSelect: () => onChange(choice),
  }));
  return (
    <span className="filter-menu">
      <IconButton icon={ListFilter} label="Filter and sort" tooltipPlacement="bottom-end" {...button} />
      {!isDefaultSidebarPrefs(prefs) && (
        <>
          <span className="dot" aria-hidden="true" />
          <span className="live-region" role="status">
            Sidebar filtered or sorted
          </span>
        </>
      )}
      {menu && <Menu label="Filter and sort" placement="bottom-end" items={items} {...menu} />}
    </span>
  );
}
