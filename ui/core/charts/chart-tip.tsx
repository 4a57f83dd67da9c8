/** What a hovered or chosen place of a chart says. */
export const ChartTip = ({ lines }: { lines: readonly string[] }) =>
  lines.length > 0 && (
    <div className="chart-tip" role="status">
      {lines.map((line, place) => (
        <div key={place}>{line}</div>
      ))}
    </div>
  );
