import { type AppRailEntry, canActAsAdmin, isFeatureEnabled, openPlace, type Place, setFeatureFlag } from "@core";
import {
  Blocks,
  Bookmark,
  BookOpen,
  Clock,
  Files,
  FolderCode,
  FolderOpen,
  Hammer,
  Hash,
  Inbox,
  Library,
  type LucideIcon,
  MessageSquare,
  MessageSquareText,
  PencilLine,
  SquareTerminal,
  Target,
  Users,
} from "lucide-react";
import { listAppCommands } from "../../apps";
import { CONSOLE_NAV_GROUPS, mergeAppNavItems } from "../../console";
import { areMissionsAvailable } from "../../work";
import type { ProjectPaletteEntry } from "../sidebar";
import type { ListedPlace } from "./listed-places";
import type { PaletteItem } from "./palette-item";

interface Command {
  id: string;
  label: string;
  hint: string;
  icon: LucideIcon;
  place?: Place;
  /** Happens before the place opens. */
  act?: () => void;
  /** When it is offered; always, where nothing is said. */
  applies?: (isNewLook: boolean) => boolean;
}

const LIBRARY_FLAG = "capability-library";
const isLibraryOn = () => isFeatureEnabled(LIBRARY_FLAG);

const BUILD_APP: Command = {
  id: "build-app",
  label: "Build an app",
  hint: "Apps",
  icon: Hammer,
  place: { kind: "app-builder" },
};

const inNewLook = (isNewLook: boolean) => isNewLook;

const OWN_LISTS: readonly Command[] = [
  {
    id: "activity",
    label: "Activity",
    hint: "What is new for you",
    icon: Inbox,
    place: { kind: "activity" },
    applies: inNewLook,
  },
  {
    id: "threads",
    label: "Threads",
    hint: "Replies in threads that you follow",
    icon: MessageSquareText,
    place: { kind: "threads" },
    applies: inNewLook,
  },
  {
    id: "drafts",
    label: "Drafts",
    hint: "What you have not sent yet",
    icon: PencilLine,
    place: { kind: "drafts" },
    applies: inNewLook,
  },
  {
    id: "later",
    label: "Later",
    hint: "Saved messages, runs and approvals",
    icon: Bookmark,
    place: { kind: "later" },
    applies: inNewLook,
  },
  {
    id: "scheduled",
    label: "Scheduled",
    hint: "Recurring tasks, reminders and their runs",
    icon: Clock,
    place: { kind: "scheduled" },
    applies: inNewLook,
  },
];

const DIRECTORIES: readonly Command[] = [
  {
    id: "people-directory",
    label: "People directory",
    hint: "People and agents",
    icon: Users,
    place: { kind: "people-directory" },
  },
  {
    id: "channel-directory",
    label: "Channel directory",
    hint: "Browse and join channels",
    icon: BookOpen,
    place: { kind: "channel-directory" },
  },
  { id: "files", label: "Files", hint: "Run artifacts and attachments", icon: Files, place: { kind: "files" } },
  {
    id: "missions",
    label: "Missions",
    hint: "Delegated outcomes and what waits on you",
    icon: Target,
    place: { kind: "mission" },
    applies: areMissionsAvailable,
  },
  {
    id: "capability-library",
    label: "Open Capability Library",
    hint: "Search skills, tools, plugins and agents",
    icon: Library,
    place: { kind: "library" },
  },
  {
    id: "capability-library-disable",
    label: "Disable Capability Library",
    hint: "Turn it off on this machine",
    icon: Library,
    act: () => setFeatureFlag(LIBRARY_FLAG, false),
    applies: isLibraryOn,
  },
  {
    id: "capability-library-enable",
    label: "Enable Capability Library",
    hint: "Turn it back on",
    icon: Library,
    place: { kind: "library" },
    act: () => setFeatureFlag(LIBRARY_FLAG, true),
    applies: () => !isLibraryOn(),
  },
];

const isForAdmins = (path: string) => path.startsWith("/console") || path.startsWith("/apps/");

function pageItems(apps: readonly AppRailEntry[]): PaletteItem[] {
  const isAdmin = canActAsAdmin();
  return mergeAppNavItems(CONSOLE_NAV_GROUPS, apps).flatMap(({ title, items }) =>
    items
      .filter(({ path }) => isAdmin || !isForAdmins(path))
      .map(({ label, path, icon, words }) => ({
        id: `page:${path}:${label}`,
        label,
        hint: title || "Console",
        words,
        group: "Pages",
        icon,
        run: () => openPlace({ kind: "page", path }),
      })),
  );
}

const appCommands = (): Command[] =>
  (canActAsAdmin() ? listAppCommands() : []).map(({ hint = "Command", path, ...command }) => ({
    ...command,
    place: { kind: "page", path },
    hint,
    icon: SquareTerminal,
  }));

export interface PaletteSources {
  isNewLook: boolean;
  apps: readonly AppRailEntry[];
  projects: readonly ProjectPaletteEntry[];
}

/** All pages and commands of this user. Their order decides between equally good matches. */
export function paletteItems({ isNewLook, apps, projects }: PaletteSources): PaletteItem[] {
  const openApps = apps.map(
    ({ appId, title, Icon }): Command => ({
      id: `appopen:${appId}`,
      label: `Open app: ${title}`,
      hint: "App",
      icon: Icon ?? Blocks,
      place: { kind: "app", appId },
    }),
  );
  const openProjects = projects.map(
    ({ id, label, hint, req }): Command => ({
      id,
      label,
      hint,
      icon: req.tab === "code" ? FolderCode : FolderOpen,
      place: { kind: "project", ...req },
    }),
  );
  const commands = [...openApps, BUILD_APP, ...OWN_LISTS, ...openProjects, ...DIRECTORIES, ...appCommands()];
  return [
    ...pageItems(apps),
    ...commands
      .filter(({ applies }) => applies?.(isNewLook) ?? true)
      .map(
        ({ id, label, hint, icon, place, act }): PaletteItem => ({
          id,
          label,
          hint,
          group: "Commands",
          icon,
          run: () => {
            act?.();
            if (place) openPlace(place);
          },
        }),
      ),
  ];
}

export const channelItems = (places: readonly ListedPlace[]): PaletteItem[] =>
  places.map(({ slug, name, personId }) => ({
    id: `chan:${slug}`,
    label: name,
    hint: personId === null ? `#${slug}` : "Direct message",
    group: "Channels",
    icon: personId === null ? Hash : MessageSquare,
    run: () => openPlace({ kind: "channel", slug }),
  }));
