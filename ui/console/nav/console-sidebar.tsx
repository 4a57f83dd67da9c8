/*
 * Draws the console's side navigation: it joins the fixed groups with the entries of the apps and
 * hands the result to NavGroups. The current address decides through isNavItemActive which row is
 * marked. The caller holds the collapsed state, so this component shows it and reports the press
 * of its button through onToggle.
 */
import { IconButton, mergeClassNames, useAppRailItems } from "@core";
import { PanelLeft } from "lucide-react";
import { useLocation } from "react-router";
import { CONSOLE_NAV_GROUPS } from "./console-nav-groups";
import { isNavItemActive } from "./is-nav-item-active";
import { mergeAppNavItems } from "./merge-app-nav-items";
import { NavGroups } from "./nav-groups";
import "./console-nav.css";

export interface ConsoleSidebarProps {
  collapsed: boolean;
  onToggle: () => void;
}

/** The way through the console, beside each of its screens. */
export function ConsoleSidebar({ collapsed, onToggle }: ConsoleSidebarProps) {
  const { pathname } = useLocation();
  // Passed on below, so that mergeAppNavItems does not fall back to its default
  // listAppRailItems().
  const apps = useAppRailItems();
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
        trailing={({ Badge, badge }) => (Badge ? <Badge /> : badge && <span className="count">{badge}</span>)}
      />
    </nav>
  );
}
