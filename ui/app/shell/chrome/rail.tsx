/*
 * Draws the primary navigation as a column of area buttons, with a logo above and a theme button
 * at the foot. The table of areas gives labels, icons and order; it is first narrowed by admin
 * rights and by whether there are missions, then cut at the number that useRailOverflow measures.
 * Areas before the cut become buttons, and the rest go into a "More" menu. Navigation itself is
 * left to the callbacks passed in.
 */
import { Count, canActAsAdmin, Menu, ProductMark, Tooltip, useMenuButton } from "@core";
import {
  Compass,
  Contrast,
  Ellipsis,
  Folder,
  Hash,
  House,
  Inbox,
  LayoutGrid,
  type LucideIcon,
  MessageSquare,
  SlidersHorizontal,
  SquareKanban,
  Target,
  Workflow,
} from "lucide-react";
import { useRef } from "react";
import type { CrewlineWatchEvent } from "../../../crewline";
import { AppsMenu } from "./apps-menu";
import { CrewlineNotificationsPopover } from "./crewline-notifications-popover";
import { RailButton } from "./rail-button";
import { useRailOverflow } from "./use-rail-overflow";

/**
 * The order of the keys is the order on the rail, and the areas at the end are the first to move
 * into "More". A new key also becomes a required entry in the active and go records.
 */
const AREAS = {
  home: { label: "Home", Icon: House },
  ossen: { label: "Ossen", Icon: Compass },
  activity: { label: "Activity", Icon: Inbox },
  channels: { label: "Channels", Icon: Hash },
  dms: { label: "DMs", Icon: MessageSquare },
  crewline: { label: "Crewline", Icon: SquareKanban },
  missions: { label: "Missions", Icon: Target },
  files: { label: "Files", Icon: Folder },
  workflows: { label: "Workflows", Icon: Workflow },
  apps: { label: "Apps", Icon: LayoutGrid },
  console: { label: "Console", Icon: SlidersHorizontal },
} satisfies Record<string, { label: string; Icon: LucideIcon }>;

export type RailArea = keyof typeof AREAS;

const AREA_KEYS = Object.keys(AREAS) as RailArea[];
/**
 * Left out of both the rail and "More" unless canActAsAdmin returns true.
 */
const ADMIN_AREAS: readonly RailArea[] = ["workflows", "console"];

export interface RailProps {
  active: Readonly<Record<RailArea, boolean>>;
  go: Readonly<Record<RailArea, () => void>>;
  badges: { activity: number; channels: number; dms: number };
  crewline: {
    unread: number;
    events: readonly CrewlineWatchEvent[];
    onOpenTask: (taskId: string) => void;
    onMarkAllRead: () => void;
  };
  /** Whether the workspace has missions. */
  missions: boolean;
  onTheme: () => void;
}

export function Rail({ active, go, badges, crewline, missions, onTheme }: RailProps) {
  const group = useRef<HTMLDivElement>(null);
  const isAdmin = canActAsAdmin();
  const areas = AREA_KEYS.filter((key) => (key !== "missions" || missions) && (isAdmin || !ADMIN_AREAS.includes(key)));
  // The hook gets the filtered length, so areas the user may not see take no room in the sum.
  const visible = useRailOverflow(group, areas.length);
  // Areas without a counter are absent here, and badgeOf reads them as 0, which shows no badge.
  const counts: Partial<Record<RailArea, number>> = { ...badges, crewline: crewline.unread };
  const badgeOf = (key: RailArea) => counts[key] ?? 0;

  // Crewline and apps have components of their own, since a click there may open something beside
  // the rail instead of changing the area.
  const buttonOf = (key: RailArea) => {
    if (key === "crewline") {
      return (
        <CrewlineNotificationsPopover key={key} active={active.crewline} onOpenBoard={go.crewline} {...crewline} />
      );
    }
    if (key === "apps") {
      const footer = { label: "All apps · Marketplace", onClick: go.apps };
      return <AppsMenu key={key} variant="rail" skin="new" active={active.apps} footer={footer} />;
    }
    return <RailButton key={key} {...AREAS[key]} active={active[key]} badge={badgeOf(key)} onClick={go[key]} />;
  };
  // With eleven areas and five visible, the last six land here. In the menu each entry is a plain
  // go, so Crewline leads to its board even with unread events, and apps to its page without the
  // apps menu.
  const hidden = areas.slice(visible).map((key) => ({ key, badge: badgeOf(key), active: active[key], go: go[key] }));

  return (
    <nav className="rail" aria-label="Primary">
      <Tooltip label="Tamberlyn — Home" placement="right-center">
        <button type="button" className="rail-logo" aria-label="Tamberlyn — Home" onClick={go.home}>
          <ProductMark />
        </button>
      </Tooltip>
      <div ref={group} className="rail-items">
        {areas.slice(0, visible).map(buttonOf)}
        {hidden.length > 0 && <MoreAreas areas={hidden} />}
      </div>
      <div className="rail-foot">
        <RailButton Icon={Contrast} label="Theme" tooltip="Appearance: theme, accent, density" onClick={onTheme} />
      </div>
    </nav>
  );
}

interface MoreAreasProps {
  areas: readonly { key: RailArea; badge: number; active: boolean; go: () => void }[];
}

/** The areas for which a low window has no room. */
function MoreAreas({ areas }: MoreAreasProps) {
  const { button, menu } = useMenuButton();
  // The badge on "More" is the sum over its areas, so 3 in one and 2 in another show 5. It is also
  // passed as the spoken number, which avoids the "99+" the button would otherwise read out.
  const unread = areas.reduce((sum, { badge }) => sum + badge, 0);
  return (
    <>
      <RailButton
        Icon={Ellipsis}
        label="More"
        active={areas.some(({ active }) => active)}
        badge={unread}
        spoken={unread}
        {...button}
      />
      {menu && (
        <Menu
          label="More"
          placement="right-start"
          {...menu}
          items={areas.map(({ key, badge, active, go }) => ({
            key,
            label: AREAS[key].label,
            icon: AREAS[key].Icon,
            current: active,
            trailing: <Count value={badge} />,
            onSelect: go,
          }))}
        />
      )}
    </>
  );
}
