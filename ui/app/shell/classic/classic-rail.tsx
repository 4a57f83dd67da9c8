/*
 * Draws the column of navigation buttons at the side of the classic shell. Fixed places, apps and
 * the entries for admins form one ordered list, and the entry whose area equals the area prop is
 * marked as current. Home, activity, channels, the change of look and closing go back to the
 * parent through callbacks, since the parent has state of its own to update, while the other views
 * are opened directly on the shell.
 */
import { Count, canActAsAdmin, Icon, IconButton, openPlace, ProductMark, ThemePicker, useAppRailItems } from "@core";
import {
  Hash,
  House,
  Inbox,
  type LucideIcon,
  PanelLeftClose,
  SlidersHorizontal,
  Sparkle,
  SquareKanban,
  Workflow,
} from "lucide-react";
import type { ShellModel } from "../model/use-shell-model";

export interface ClassicRailProps {
  model: ShellModel;
  /** The area that is on screen. */
  area: string;
  onHome: () => void;
  onActivity: () => void;
  onChannels: () => void;
  onSwitchNew: () => void;
  onClose: () => void;
}

interface Entry extends Pick<ClassicRailButtonProps, "icon" | "label" | "badge" | "onClick"> {
  /**
   * Compared with the rail's area prop and used as the React key, so it has to be unique among the
   * entries.
   */
  area: string;
}

export function ClassicRail(props: ClassicRailProps) {
  const { model, area } = props;
  const { shell, channelUnreads, activityUnread } = model;
  const apps = useAppRailItems();
  // One badge stands for all channels: counts of 2 and 3 show 5, and without channels the sum
  // starts and stays at 0.
  const unread = Object.values(channelUnreads).reduce((sum, count) => sum + count, 0);
  // Gives a list of one entry or none, so that spreading it in place keeps the order and leaves no
  // gap for users who can't act as admin.
  const adminOnly = (entry: Entry): Entry[] => (canActAsAdmin() ? [entry] : []);
  const entries: Entry[] = [
    { area: "home", icon: House, label: "Home", onClick: props.onHome },
    { area: "activity", icon: Inbox, label: "Activity", badge: activityUnread, onClick: props.onActivity },
    { area: "channels", icon: Hash, label: "Channels", badge: unread, onClick: props.onChannels },
    { area: "crewline", icon: SquareKanban, label: "Crewline", onClick: () => shell.openView("crewline") },
    ...adminOnly({
      area: "workflows",
      icon: Workflow,
      label: "Workflows",
      onClick: () => shell.openView("workflows"),
    }),
    ...apps.map(({ appId, title, Icon }) => ({
      area: `app:${appId}`,
      icon: Icon,
      label: title,
      // ClassicMain cuts off this same prefix to get the app's id, and the entry's area must match
      // the view to be marked, so the three change together.
      onClick: () => shell.openView(`app:${appId}`),
    })),
    ...adminOnly({
      area: "console",
      icon: SlidersHorizontal,
      label: "Console",
      onClick: () => openPlace({ kind: "page", path: "/console" }),
    }),
  ];
  return (
    <nav className="rail" aria-label="Primary">
      <span className="rail-logo">
        <ProductMark label="Tamberlyn" />
      </span>
      <div className="rail-items scroll">
        {entries.map((entry) => (
          <ClassicRailButton key={entry.area} {...entry} active={entry.area === area} />
        ))}
      </div>
      <ClassicRailButton icon={Sparkle} label="New look" onClick={props.onSwitchNew} />
      <ThemePicker placement="up-right" />
      <IconButton
        icon={PanelLeftClose}
        size="lg"
        label="Close sidebar"
        tooltipPlacement="right-center"
        onClick={props.onClose}
      />
    </nav>
  );
}

interface ClassicRailButtonProps {
  icon: LucideIcon;
  label: string;
  active?: boolean;
  badge?: number;
  onClick: () => void;
}

const ClassicRailButton = ({ icon, label, active, badge = 0, onClick }: ClassicRailButtonProps) => (
  <button type="button" className="rail-btn" title={label} aria-current={active ? "page" : undefined} onClick={onClick}>
    <Icon icon={icon} size="lg" />
    <span className="cut">{label}</span>
    <Count value={badge} />
  </button>
);
