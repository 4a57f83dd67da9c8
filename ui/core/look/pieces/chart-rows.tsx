/*
 * Shows the number tiles and each kind of chart with fixed sample figures, so the drawing is the
 * same at every visit. Nothing here keeps state, and the one tile that can be opened does nothing
 * when it is.
 */
import { Bot, Coins, MessagesSquare, TrendingUp } from "lucide-react";
import { Chart, Pie, StatTile, StatTiles } from "../../charts";
import { StateLabel } from "../state-label";
import { SheetHead } from "./sheet-row";

/**
 * Labels and values belong together by position, so this list and `MESSAGES` must both keep seven
 * entries.
 */
const DAYS = ["3 Apr", "4 Apr", "5 Apr", "6 Apr", "7 Apr", "8 Apr", "9 Apr"];
/**
 * Used for the area and the bars alike, so the two kinds can be compared on equal figures.
 */
const MESSAGES = [48, 22, 17, 31, 214, 236, 318];
/**
 * The last name is long on purpose, to show what a chart does with such a label.
 */
const SPRINTS = ["Sprint 1", "Sprint 2", "Sprint 3", "A sprint with a long name"];
/**
 * Drawn as bars and again as the trend line, so each dot belongs to the bar of the same sprint.
 */
const VELOCITY = [18, 24, 21, 30];

/**
 * In the chart of lines, "Ideal" falls by 5 a day from 30 to 0, while "Remaining" ends in two
 * nulls for days that have no figure yet.
 */
export function ChartRows() {
  return (
    <>
      <SheetHead title="Figures and charts" />
      <StatTiles label="Overview">
        <StatTile icon={Bot} value="9" label="Agents" title="Open Agents" onOpen={() => {}} />
        <StatTile
          icon={MessagesSquare}
          value="18,402"
          label="Messages"
          after={
            <StateLabel tone="ok" icon={TrendingUp}>
              31%
            </StateLabel>
          }
        />
        <StatTile icon={Coins} value="42.6M" label="Total Tokens" detail="38.4M in / 4.2M out" />
      </StatTiles>
      <div className="sheet-charts">
        <Chart title="Area" labels={DAYS} series={[{ kind: "area", values: MESSAGES }]} />
        <Chart title="Bars" labels={DAYS} series={[{ kind: "bar", values: MESSAGES }]} />
        <Chart
          title="Bars and a line"
          isTall
          isWhole
          labels={SPRINTS}
          series={[
            { kind: "bar", name: "Capacity", tone: "pale", values: [20, 26, 26, 28] },
            { kind: "bar", name: "Velocity", tone: "plain", values: VELOCITY },
            { kind: "line", name: "Trend", values: VELOCITY, hasDots: true, isUnlisted: true },
          ]}
        />
        <Chart
          title="Lines"
          isTall
          labels={DAYS}
          series={[
            { kind: "line", name: "Ideal", tone: 6, isDashed: true, values: [30, 25, 20, 15, 10, 5, 0] },
            { kind: "line", name: "Remaining", values: [30, 28, 21, 19, 12, null, null] },
          ]}
        />
        <Pie
          title="Shares"
          isTall
          slices={[
            { label: "Chat", value: 60 },
            { label: "Channels", value: 25 },
            { label: "Tasks", value: 15 },
          ]}
        />
      </div>
    </>
  );
}
