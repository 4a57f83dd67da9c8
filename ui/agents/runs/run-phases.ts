/*
 * Gives a run's phases their names and icons, and its steps their labels, for the activity view.
 */
import {
  AppWindow,
  BadgeCheck,
  CircleDashed,
  FilePenLine,
  FlaskConical,
  Hourglass,
  ListChecks,
  type LucideIcon,
  Search,
} from "lucide-react";
import type { RunActivityStep, RunPhase } from "./run-activity";

/**
 * Typed by RunPhase, so a phase added there does not compile until it has an entry here.
 */
export const RUN_PHASE_INFO: Record<RunPhase, { label: string; icon: LucideIcon }> = {
  planning: { label: "Planning", icon: ListChecks },
  researching: { label: "Researching", icon: Search },
  editing: { label: "Editing", icon: FilePenLine },
  testing: { label: "Testing", icon: FlaskConical },
  browser: { label: "Browser", icon: AppWindow },
  verification: { label: "Verification", icon: BadgeCheck },
  waiting: { label: "Waiting", icon: Hourglass },
  other: { label: "Other", icon: CircleDashed },
};

/**
 * The kind goes first, so a done-check keeps its name even with a tool set. For plain steps
 * stepType is the last resort, as it is never null.
 */
export function runStepLabel({ kind, toolName, stepType }: RunActivityStep): string {
  if (kind === "done_check") return "Done-check";
  if (kind === "approval") return toolName ? `Approval: ${toolName}` : "Approval";
  return toolName ?? stepType;
}
