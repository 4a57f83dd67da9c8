/*
 * Shows a status as a small sign with a spoken name. A running one gets Busy, the others a glyph
 * from the table.
 */
import {
  Check,
  Circle,
  CircleCheck,
  CircleDot,
  CircleEllipsis,
  CircleMinus,
  CircleSlash,
  type LucideIcon,
  X,
} from "lucide-react";
import { Busy } from "./busy";
import { Icon } from "./icon";
import { mergeClassNames } from "./merge-class-names";

export type CueKind =
  "on" | "off" | "run" | "done" | "idle" | "ok" | "err" | "todo" | "progress" | "blocked" | "review" | "cancelled";

/**
 * Leaving out `run` makes the compiler ask for a glyph for each other kind. Some share one, as
 * `progress` and `done` do; the class, `data-cue` and label still tell them apart.
 */
const CUE_GLYPHS: Record<Exclude<CueKind, "run">, LucideIcon> = {
  on: CircleCheck,
  ok: Check,
  err: X,
  progress: CircleDot,
  done: CircleDot,
  review: CircleEllipsis,
  blocked: CircleMinus,
  cancelled: CircleSlash,
  todo: Circle,
  idle: Circle,
  off: Circle,
};

export interface StatusCueProps {
  kind: CueKind;
  label: string;
  className?: string;
}

export function StatusCue({ kind, label, className }: StatusCueProps) {
  return (
    <span className={mergeClassNames("cue", `cue-${kind}`, className)} role="img" aria-label={label} data-cue={kind}>
      {kind === "run" ? <Busy /> : <Icon icon={CUE_GLYPHS[kind]} />}
    </span>
  );
}
