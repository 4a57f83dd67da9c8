/*
 * Shows the workspace's totals as a row of tiles, two of which lead to the agents and the
 * conversations. Counts are written in full, while token figures are shortened to fit. The trend
 * comes in ready-made, since it can't be derived from the overview's totals.
 */
import { exactNumber, StateLabel, StatTile, StatTiles } from "@core";
import { Bot, Coins, MessageSquareText, MessagesSquare, ThumbsUp, Timer, TrendingUp } from "lucide-react";
import { useNavigate } from "react-router";
import type { AnalyticsOverview } from "./analytics";
import { formatCompactNumber } from "./compact-number";

export interface OverviewTilesProps {
  overview: AnalyticsOverview;
  /** In percent. */
  trend: number | null;
}

export function OverviewTiles({ overview, trend }: OverviewTilesProps) {
  const navigate = useNavigate();
  // Returns a handler instead of navigating at once; otherwise the page would change while the
  // tiles are being drawn.
  const opening = (path: string) => () => void navigate(path);
  const { agents, conversations, messages, feedback, totalTokens, inputTokens, outputTokens, avgLatencyMs } = overview;
  // The trend label is left out only for null. A trend of 0 is a real result and still shows as
  // "0%".
  return (
    <StatTiles label="Overview">
      <StatTile icon={Bot} value={exactNumber(agents)} label="Agents" onOpen={opening("/console/agents")} />
      <StatTile
        icon={MessagesSquare}
        value={exactNumber(conversations)}
        label="Conversations"
        onOpen={opening("/console/conversations")}
      />
      <StatTile
        icon={MessageSquareText}
        value={exactNumber(messages)}
        label="Messages"
        after={
          trend !== null && (
            <StateLabel tone="ok" icon={TrendingUp} title="Compared with the day before">
              {`${trend}%`}
            </StateLabel>
          )
        }
      />
      <StatTile
        icon={Coins}
        value={formatCompactNumber(totalTokens)}
        label="Total Tokens"
        detail={`${formatCompactNumber(inputTokens)} in / ${formatCompactNumber(outputTokens)} out`}
      />
      <StatTile icon={Timer} value={`${avgLatencyMs}ms`} label="Avg Latency" />
      <StatTile icon={ThumbsUp} value={exactNumber(feedback)} label="Feedback" />
    </StatTiles>
  );
}
