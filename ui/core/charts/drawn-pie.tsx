/*
 * Draws the slices clockwise from the top as a pie, each filled with the text colour that its
 * class gives, and shows the text of the slice under the pointer. The tooltip finds that text by
 * its index in `slices`, so the drawn data must keep their order.
 */
import { PieChart, Pie as Slices, Tooltip } from "recharts";
import { ChartTip } from "./chart-tip";
import { FILL_SIZE } from "./drawn-chart";

export interface DrawnPieProps {
  name: string;
  slices: readonly { text: string; value: number; className: string }[];
}

export const DrawnPie = ({ name, slices }: DrawnPieProps) => (
  <PieChart responsive style={FILL_SIZE} role="img" aria-label={name}>
    <Slices
      data={slices.map((slice) => ({ ...slice, fill: "currentColor" }))}
      dataKey="value"
      outerRadius="100%"
      startAngle={90}
      endAngle={-270}
      stroke="var(--bg)"
      isAnimationActive={false}
    />
    <Tooltip
      isAnimationActive={false}
      content={({ active, activeIndex }) => (
        <ChartTip
          lines={
            active
              ? slices
                  .slice(Number(activeIndex))
                  .slice(0, 1)
                  .map(({ text }) => text)
              : []
          }
        />
      )}
    />
  </PieChart>
);
