/*
 * Turns an untyped stats value into four tiles about the intake and a row of counts by source.
 * Each field passes through numberOf or recordOf first, so one that holds no number ends as 0 or a
 * dash instead of breaking the panel.
 */
import { numberOf, recordOf, StatTile, StatTiles } from "@core";
import { CheckCheck, Gauge, Hourglass, Inbox } from "lucide-react";

/** How the intake goes; the service keeps the record. */
export function TriageStatsPanel({ stats }: { stats: unknown }) {
  const { pending, todayProcessed, todayReceived, avgProcessingTime, bySource } = recordOf(stats);
  const processed = numberOf(todayProcessed) ?? 0;
  // With nothing received the rate shows a dash, as there is nothing to divide by. Otherwise 8
  // processed of 10 received give 80%, and 12 of 10 give 120%: the rate has no upper limit.
  const received = numberOf(todayReceived) ?? 0;
  // Stays undefined when absent, unlike the counts above: an average of 0 shows as "0m", a missing
  // one as "—".
  const minutes = numberOf(avgProcessingTime);
  return (
    <>
      <StatTiles label="Intake">
        <StatTile icon={Inbox} value={numberOf(pending) ?? 0} label="Pending" />
        <StatTile icon={CheckCheck} value={processed} label="Processed today" />
        <StatTile
          icon={Gauge}
          value={received ? `${Math.round((processed / received) * 100)}%` : "—"}
          label="Processing rate"
        />
        <StatTile icon={Hourglass} value={minutes === undefined ? "—" : `${Math.round(minutes)}m`} label="Avg time" />
      </StatTiles>
      <div className="triage-sources facts">
        {Object.entries(recordOf(bySource)).map(([source, count]) => (
          <span key={source}>
            {source} <b>{numberOf(count) ?? 0}</b>
          </span>
        ))}
      </div>
    </>
  );
}
