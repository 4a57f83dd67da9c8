const COLOURS = [1, 2, 3, 4, 5, 6] as const;

/** The last of the six is a grey, for what others are measured against. Bars of one matter side by side are its shades. */
export type ChartTone = (typeof COLOURS)[number] | "pale" | "plain";

export interface ChartSeries {
  kind: "area" | "line" | "bar";
  /** Stands in the legend and before each value. One series alone does without. */
  name?: string;
  /** One for each label; null where there is none. */
  values: readonly (number | null)[];
  /** Without one it has the colour of text. */
  tone?: ChartTone;
  isDashed?: boolean;
  /** From point to point without a curve. */
  isStraight?: boolean;
  hasDots?: boolean;
  /** Not in the legend. */
  isUnlisted?: boolean;
}

/** The colour of the series, or of the slice, at a place. */
export const toneAt = (place: number): ChartTone => COLOURS[place % COLOURS.length] ?? 1;

export const toneClass = (tone: ChartTone | undefined): string => `chart-tone-${tone ?? "text"}`;

/** What stands for the series in the legend: a piece of it. */
export const legendClass = ({ kind, tone, isDashed }: ChartSeries): string =>
  `${toneClass(tone)} chart-piece-${isDashed ? "dashed" : kind}`;

/** What a point says of itself. */
export const pointText = (name: string | undefined, label: string, value: string): string =>
  `${name ? `${name} · ` : ""}${label}: ${value}`;
