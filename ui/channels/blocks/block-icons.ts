/*
 * Turns icon names from messages into Lucide components through one fixed lookup.
 */
import {
  BookOpen,
  Check,
  Clock,
  Copy,
  FileText,
  Folder,
  Info,
  Link,
  type LucideIcon,
  Pencil,
  SquareCheck,
  Type,
  User,
  Zap,
} from "lucide-react";

/**
 * A Map finds nothing inherited, so a name such as "constructor" gives undefined, as it could not
 * with a plain object.
 */
const ICONS: ReadonlyMap<string, LucideIcon> = new Map([
  ["folder", Folder],
  ["type", Type],
  ["clock", Clock],
  ["book", BookOpen],
  ["copy", Copy],
  ["tasks", SquareCheck],
  ["link", Link],
  ["doc", FileText],
  ["check", Check],
  ["zap", Zap],
  ["edit", Pencil],
  ["user", User],
  ["info", Info],
]);

/** The icon that a message names; any other name draws nothing. */
export const blockIcon = (name: string | undefined): LucideIcon | undefined => ICONS.get(name ?? "");
