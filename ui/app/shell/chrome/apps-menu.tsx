/*
 * Draws a button and the menu it opens: the installed apps first, then an optional footer row, the
 * app builder and, behind a feature flag, the library. Choosing an app or one of the two last
 * places goes through openPlace, while the footer calls its own callback. The variant decides the
 * button's form, where the menu hangs and whether an empty list hides it all.
 */
import { IconButton, isFeatureEnabled, Menu, type MenuItem, openPlace, useAppRailItems, useMenuButton } from "@core";
import { Blocks, LayoutGrid, Library, Store } from "lucide-react";
import { RailButton } from "./rail-button";

export interface AppsMenuProps {
  /** In a header the menu hangs below its button, and there is none without apps. */
  variant?: "header" | "rail";
  /**
   * Changes nothing but the size of the header's button.
   */
  skin?: "classic" | "new";
  /**
   * Reaches only the rail's button; the header's has no active state.
   */
  active?: boolean;
  footer?: { label: string; onClick: () => void };
}

/** The installed apps, and where more of them come from. */
export function AppsMenu({ variant = "header", skin = "classic", active, footer }: AppsMenuProps) {
  const apps = useAppRailItems();
  const { button, menu } = useMenuButton();
  const inRail = variant === "rail";
  // Must come after both hooks, so that their order holds when apps appear or vanish. The rail
  // goes on without apps, since "Build an app" is still to be reached there.
  if (!inRail && apps.length === 0) return null;

  // Rebuilt on every render, so an open menu follows the list of apps as it changes.
  const items: MenuItem[] = [
    ...apps.map(({ id, appId, title, Icon }) => ({
      key: id,
      label: title,
      icon: Icon,
      // A row's key and the app it opens are two different ids: the item "crm:1" opens the app
      // "crm".
      onSelect: () => openPlace({ kind: "app", appId }),
    })),
    ...(footer
      ? [{ key: "footer", label: footer.label, icon: Store, separatorBefore: true, onSelect: footer.onClick }]
      : []),
    {
      key: "build",
      label: "Build an app",
      icon: Blocks,
      separatorBefore: true,
      onSelect: () => openPlace({ kind: "app-builder" }),
    },
    ...(isFeatureEnabled("capability-library")
      ? [{ key: "library", label: "Capability Library", icon: Library, onSelect: () => openPlace({ kind: "library" }) }]
      : []),
  ];

  return (
    <>
      {inRail ? (
        <RailButton Icon={LayoutGrid} label="Apps" active={active} {...button} />
      ) : (
        <IconButton icon={LayoutGrid} label="Open app" size={skin === "new" ? "sm" : "md"} {...button} />
      )}
      {menu && (
        <Menu
          label="Apps"
          placement={inRail ? "right-start" : "bottom-end"}
          {...menu}
          header={
            <>
              <div className="tq-menu-caption">Apps</div>
              {apps.length === 0 && <p className="menu-note">No apps enabled yet.</p>}
            </>
          }
          items={items}
        />
      )}
    </>
  );
}
