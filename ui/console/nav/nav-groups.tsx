/*
 * Renders groups of navigation items as buttons that go to their path through the router. The
 * caller decides through isActive which row is current and through trailing what stands at its
 * end, so the list itself knows neither addresses nor badges. Collapsing drops headings, labels
 * and trailing parts; the icon stays, and the label moves to aria-label.
 */
import { Icon } from "@core";
import { Fragment, type ReactNode } from "react";
import { useNavigate } from "react-router";
import type { ConsoleNavGroup, ConsoleNavItem } from "./console-nav-groups";

export interface NavGroupsProps {
  groups: readonly ConsoleNavGroup[];
  isActive: (path: string) => boolean;
  /** Only the icons; their names show on hover. */
  collapsed?: boolean;
  /** Stands at the end of an item's row. */
  trailing?: (item: ConsoleNavItem) => ReactNode;
}

/** The list is longer than most windows, and people also come by a link. */
const showWhenOpened = (row: HTMLElement | null) => {
  // Defined outside the component, the ref keeps its identity, so a re-render with the same
  // current row does not scroll again. React passes null when the row goes away.
  row?.scrollIntoView?.({ block: "nearest" });
};

export function NavGroups({ groups, isActive, collapsed = false, trailing }: NavGroupsProps) {
  const navigate = useNavigate();
  return (
    <div className="side-scroll scroll">
      {groups.map(({ title, items }) => (
        <div className="side-group" key={title}>
          {title && !collapsed && (
            <div className="sec">
              <h2 className="sec-label">{title}</h2>
            </div>
          )}
          {items.map((item) => (
            <button
              type="button"
              key={`${item.path} ${item.label}`}
              ref={isActive(item.path) ? showWhenOpened : undefined}
              className="row"
              title={item.label}
              aria-label={collapsed ? item.label : undefined}
              aria-current={isActive(item.path) ? "page" : undefined}
              onClick={() => void navigate(item.path)}
            >
              <Icon icon={item.icon} />
              {!collapsed && (
                <Fragment>
                  <span className="grow cut">{item.label}</span>
                  {trailing?.(item)}
                </Fragment>
              )}
            </button>
          ))}
        </div>
      ))}
    </div>
  );
}
