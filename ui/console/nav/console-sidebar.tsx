import { Count, IconButton, mergeClassNames, useAppRailItems, useUnseenRuns } from "@core";
import { PanelLeft } from "lucide-react";
import { useLocation } from "react-router";
import { CONSOLE_NAV_GROUPS, type ConsoleNavItem } from "./console-nav-groups";
import { isNavItemActive } from "./is-nav-item-active";
import { mergeAppNavItems } from "./merge-app-nav-items";
import { NavGroups } from "./nav-groups";
import { useProposedBotsCount } from "./use-proposed-bots-count";
import "./console-nav.css";

export interface ConsoleSidebarProps {
  collapsed: boolean;
  onToggle: () => void;
}

/** The way through the console, beside each of its screens. */
export function ConsoleSidebar({ collapsed, onToggle }: ConsoleSidebarProps) {
  const { pathname } = useLocation();
  const apps = useAppRailItems();
  const runs = useUnseenRuns();
  const bots = useProposedBotsCount();

  const badgeOf = ({ path, badge }: ConsoleNavItem) => {
    if (path === "/console/runs" && runs.count > 0) {
      const label = `${runs.count} unseen runs${runs.failed ? ", newest failed" : ""}`;
      return <Count value={runs.count} role="img" aria-label={label} className={runs.failed ? "tone-danger" : ""} />;
    }
    if (path === "/console/inbox" && bots > 0) {
      const label = `${bots} proposed ${bots === 1 ? "bot" : "bots"} awaiting review`;
      return <Count value={bots} role="img" aria-label={label} />;
    }
    return badge && <span className="count">{badge}</span>;
  };

  return (
    <nav className={mergeClassNames("sidebar narrow console-sidebar", collapsed && "collapsed")} aria-label="Console">
      <div className="side-head">
        {!collapsed && (
          <>
            <h1>Pellmark</h1>
            <span className="meta grow">Console</span>
          </>
        )}
        <IconButton icon={PanelLeft} label={collapsed ? "Expand sidebar" : "Collapse sidebar"} onClick={onToggle} />
      </div>
      <NavGroups
        groups={mergeAppNavItems(CONSOLE_NAV_GROUPS, apps)}
        isActive={(path) => isNavItemActive(path, pathname)}
        collapsed={collapsed}
        trailing={badgeOf}
      />
    </nav>
  );
}
