/*
 * Turns two live counts, unseen runs and proposed teammates, into badges for rows of the
 * navigation; each draws nothing at zero and puts its meaning into words through aria-label.
 */
import { Count, countText, useUnseenRuns } from "@core";
import { useProposedBotsCount } from "./use-proposed-bots-count";

export function UnseenRunsBadge() {
  const { count, failed } = useUnseenRuns();
  if (count === 0) return null;
  const label = `${count} unseen runs${failed ? ", newest failed" : ""}`;
  return <Count value={count} role="img" aria-label={label} className={failed ? "tone-danger" : ""} />;
}

export function ProposedBotsBadge() {
  const count = useProposedBotsCount();
  if (count === 0) return null;
  const label = `${countText(count, "proposed bot")} awaiting review`;
  return <Count value={count} role="img" aria-label={label} />;
}
