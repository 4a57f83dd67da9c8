/*
 * Builds a list of links from the props and three hooks, then draws each as a button with its
 * count. Drafts come counted from the parent, while the counts for threads, saved items and
 * scheduled runs come from hooks. The list is put together anew on each render, and its order is
 * the order on the screen.
 */
import { countBadgeText, Icon, mergeClassNames, useUnreadThreadCount } from "@core";
import { Bookmark, BookOpen, Clock, type LucideIcon, MessageSquareText, PencilLine } from "lucide-react";
import { useScheduledAlerts } from "../../../work";
import { useLaterInProgressCount } from "./use-later-in-progress-count";

export interface QuickLinksProps {
  draftsActive: boolean;
  directoriesActive: boolean;
  /**
   * Not shown as it is: it goes into useUnreadThreadCount, whose result is the count. The test
   * passes 3 here and sees 12, the engine's number.
   */
  activityUnread: number;
  drafts: number;
  onThreads: () => void;
  onDrafts: () => void;
  onDirectories: () => void;
  onLater: () => void;
  /**
   * Without it the "Scheduled" row is left out, even where the workspace has scheduled tasks.
   */
  onScheduled?: () => void;
}

interface QuickLink {
  key: string;
  text: string;
  icon: LucideIcon;
  count?: number;
  /** The count is only the beginning. */
  more?: boolean;
  active?: boolean;
  onClick: () => void;
}

/** The first rows of the sidebar: what cuts across all conversations. */
export function QuickLinks(props: QuickLinksProps) {
  const later = useLaterInProgressCount();
  const scheduled = useScheduledAlerts();
  const links: QuickLink[] = [
    {
      key: "threads",
      text: "Threads",
      icon: MessageSquareText,
      count: useUnreadThreadCount(props.activityUnread) ?? 0,
      onClick: props.onThreads,
    },
    {
      key: "drafts",
      text: "Drafts",
      icon: PencilLine,
      count: props.drafts,
      active: props.draftsActive,
      onClick: props.onDrafts,
    },
    { key: "later", text: "Later", icon: Bookmark, count: later.n, more: later.more, onClick: props.onLater },
  ];
  // Pushed before "Directories", so that one stays last whether or not this row is there.
  if (props.onScheduled && scheduled.available) {
    links.push({
      key: "scheduled",
      text: "Scheduled",
      icon: Clock,
      count: scheduled.unread,
      onClick: props.onScheduled,
    });
  }
  links.push({
    key: "directories",
    text: "Directories",
    icon: BookOpen,
    active: props.directoriesActive,
    onClick: props.onDirectories,
  });
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div className="side-group" role="group" aria-label="Quick links">
      {links.map(({ key, ...link }) => (
        <QuickLinkButton key={key} quick={key} {...link} />
      ))}
    </div>
  );
}

/**
 * React keeps "key" to itself, so the same value comes in a second time as "quick".
 */
function QuickLinkButton({
  quick,
  text,
  icon,
  count = 0,
  more,
  active,
  onClick,
}: Omit<QuickLink, "key"> & { quick: string }) {
  // A count that is only the beginning keeps its number: 50 becomes "50+". Others go through
  // countBadgeText, which makes "9+" of 12. At 0 no badge is drawn, whatever this holds.
  const badge = more ? `${count}+` : countBadgeText(count);
  return (
    <button
      type="button"
      className={mergeClassNames("row", count > 0 && !active && "unread")}
      data-quick={quick}
      aria-label={count > 0 ? `${text}, ${count}${more ? "+" : ""}` : text}
      aria-current={active ? "page" : undefined}
      onClick={onClick}
    >
      <Icon icon={icon} />
      <span className="grow">{text}</span>
      {count > 0 && <span className="count">{badge}</span>}
    </button>
  );
}
