import { type AppRailEntry, listAppRailItems } from "@core";
import type { ConsoleNavGroup, ConsoleNavItem } from "./console-nav-groups";

const navItemOf = ({ appId, title, Icon, badge }: AppRailEntry): ConsoleNavItem => ({
  label: title,
  icon: Icon,
  path: `/apps/${appId}`,
  ...(badge && { badge }),
});

/** The navigation with the installed apps: each in the group that it names, the others in one of their own at the end. */
export function mergeAppNavItems(
  groups: readonly ConsoleNavGroup[],
  apps: readonly AppRailEntry[] = listAppRailItems(),
): readonly ConsoleNavGroup[] {
  if (apps.length === 0) return groups;
  const titles = new Set(groups.map(({ title }) => title));
  const itemsOf = (isIn: (app: AppRailEntry) => boolean) => apps.filter(isIn).map(navItemOf);
  const merged = groups.map(({ title, items }) => ({
    title,
    items: [...items, ...itemsOf(({ section }) => section === title)],
  }));
  const others = itemsOf(({ section }) => section === undefined || !titles.has(section));
  return others.length > 0 ? [...merged, { title: "Apps", items: others }] : merged;
}
