import { mergeClassNames, parseEngineTime } from "@core";
import { createContext, useContext } from "react";

/** From when to when a run went on, in milliseconds. Where it is given, its parts show when they took place. */
export const RunTimeline = createContext<{ from: number; to: number } | null>(null);

interface RunSpanProps {
  startedAt: string | null;
  endedAt: string | null;
  tone?: "danger" | "attention" | false;
}

/** A part of a run as a bar on the run's time line. */
export function RunSpan({ startedAt, endedAt, tone }: RunSpanProps) {
  const timeline = useContext(RunTimeline);
  if (!timeline) return null;
  const { from, to } = timeline;
  const start = parseEngineTime(startedAt);
  const end = endedAt ? parseEngineTime(endedAt) : to;
  if (start === null || end === null || !(to > from && end >= start)) return <span className="run-span-none" />;
  const share = (time: number) => Math.min(1, Math.max(0, (time - from) / (to - from)));
  return (
    <span
      className={mergeClassNames("run-span", tone && `tone-${tone}`)}
      style={{ "--from": share(start), "--to": share(end) }}
    />
  );
}
