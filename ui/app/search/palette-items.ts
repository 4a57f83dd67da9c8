import {
  type AppRailEntry,
  areMissionsAvailable,
  canActAsAdmin,
  isFeatureEnabled,
  openAppFromChat,
  openProject,
  setFeatureFlag,
} from "@core";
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
  Library,
  type LucideIcon,
  MessageSquare,
  SquareTerminal,
  Target,
  Users,
} from "lucide-react";
import { CONSOLE_NAV_GROUPS, mergeAppNavItems } from "../../console";
import type { ProjectPaletteEntry } from "../sidebar";
import { appSearchSlot } from "./app-search-slot";
import { type ListedPlace, openPlace } from "./listed-places";
import type { PaletteItem } from "./palette-item";

export type Navigate = (path: string) => void;

interface Command {
  id: string;
  label: string;
  hint: string;
  icon: LucideIcon;
  path?: string;
  /** Happens before the path opens. */
  act?: () => void;
  /** When it is offered; always, where nothing is said. */
  applies?: (isNewLook: boolean) => boolean;
}

const LIBRARY_FLAG = "capability-library";
const isLibraryOn = () => isFeatureEnabled(LIBRARY_FLAG);

const BUILD_APP: Command = { id: "build-app", label: "Build an app", hint: "Apps", icon: Hammer, path: "/apps/build" };

const OWN_LISTS: readonly Command[] = [
  { id: "later", label: "Later", hint: "Saved messages, runs and approvals", icon: Bookmark, path: "/later" },
  {
    id: "scheduled",
    label: "Scheduled",
    hint: "Recurring tasks, reminders and their runs",
    icon: Clock,
    path: "/scheduled",
  },
].map((command) => ({ ...command, applies: (isNewLook) => isNewLook }));

const DIRECTORIES: readonly Command[] = [
  {
    id: "people-directory",
    label: "People directory",
    hint: "People and agents",
    icon: Users,
    path: "/directory/people",
  },
  {
    id: "channel-directory",
    label: "Channel directory",
    hint: "Browse and join channels",
    icon: BookOpen,
    path: "/directory/channels",
  },
  { id: "files", label: "Files", hint: "Run artifacts and attachments", icon: Files, path: "/files" },
  {
    id: "missions",
    label: "Missions",
    hint: "Delegated outcomes and what waits on you",
    icon: Target,
    path: "/missions",
    applies: areMissionsAvailable,
  },
  {
    id: "capability-library",
    label: "Open Capability Library",
    hint: "Search skills, tools, plugins and agents",
    icon: Library,
    path: "/library",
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
    path: "/library",
    act: () => setFeatureFlag(LIBRARY_FLAG, true),
    applies: () => !isLibraryOn(),
  },
];

const isForAdmins = (path: string) => path.startsWith("/console") || path.startsWith("/apps/");

function pageItems(navigate: Navigate, apps: readonly AppRailEntry[]): PaletteItem[] {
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
        run: () => navigate(path),
      })),
  );
}

const appCommands = (): Command[] =>
  (canActAsAdmin() ? (appSearchSlot.parts?.listAppCommands() ?? []) : []).map(({ hint = "Command", ...command }) => ({
    ...command,
    hint,
    icon: SquareTerminal,
  }));

export interface PaletteSources {
  navigate: Navigate;
  isNewLook: boolean;
  apps: readonly AppRailEntry[];
  projects: readonly ProjectPaletteEntry[];
}

/** All pages and commands of this user. Their order decides between equally good matches. */
export function paletteItems({ navigate, isNewLook, apps, projects }: PaletteSources): PaletteItem[] {
  const openApps = apps.map(
    ({ appId, title, Icon }): Command => ({
      id: `appopen:${appId}`,
      label: `Open app: ${title}`,
      hint: "App",
      icon: Icon ?? Blocks,
      path: "/chat",
      act: () => openAppFromChat(appId),
    }),
  );
  const openProjects = projects.map(
    ({ id, label, hint, req }): Command => ({
      id,
      label,
      hint,
      icon: req.tab === "code" ? FolderCode : FolderOpen,
      path: "/chat",
      act: () => openProject(req),
    }),
  );
  const commands = [...openApps, BUILD_APP, ...OWN_LISTS, ...openProjects, ...DIRECTORIES, ...appCommands()];
  return [
    ...pageItems(navigate, apps),
    ...commands
      .filter(({ applies }) => applies?.(isNewLook) ?? true)
      .map(
        ({ id, label, hint, icon, path, act }): PaletteItem => ({
          id,
          label,
          hint,
          group: "Commands",
          icon,
          run: () => {
            act?.();
            if (path) navigate(path);
          },
        }),
      ),
  ];
}

export const channelItems = (places: readonly ListedPlace[], navigate: Navigate): PaletteItem[] =>
  places.map(({ slug, name, personId }) => ({
    id: `chan:${slug}`,
    label: name,
    hint: personId === null ? `#${slug}` : "Direct message",
    group: "Channels",
    icon: personId === null ? Hash : MessageSquare,
    run: () => openPlace(slug, navigate),
  }));
