/*
 * Turns an app's icon name into a component and lists the names that it knows.
 */
import {
  Bell,
  BookOpen,
  BookText,
  Bot,
  Boxes,
  Fingerprint,
  GitPullRequest,
  Globe,
  Hash,
  Inbox,
  ListChecks,
  type LucideIcon,
  Mail,
  Puzzle,
  Search,
  Sparkles,
  SquareKanban,
  Store,
  Target,
  Workflow,
  Wrench,
} from "lucide-react";

/** By the names that apps know them by. */
const ICONS: ReadonlyMap<string, LucideIcon> = new Map(
  Object.entries({
    Boxes,
    ListChecks,
    Sparkles,
    Bot,
    Hash,
    Store,
    Workflow,
    Bell,
    Wrench,
    KanbanSquare: SquareKanban,
    Puzzle,
    Globe,
    Mail,
    Target,
    Search,
    Fingerprint,
    BookText,
    BookOpen,
    Inbox,
    GitPullRequest,
  }),
);

/**
 * No name and an unknown name both give Puzzle. As ICONS is a Map, a name such as "constructor"
 * finds nothing inherited.
 */
export const appIcon = (name: string | undefined): LucideIcon => ICONS.get(name ?? "") ?? Puzzle;

export const APP_ICON_NAMES: readonly string[] = [...ICONS.keys()];
