/**
 * Writes a chart's numbers in English style, in full to four decimals or shortened by a unit.
 */
const exact = new Intl.NumberFormat("en-US", { maximumFractionDigits: 4 });
const compact = new Intl.NumberFormat("en-US", { notation: "compact", maximumFractionDigits: 2 });

/** 18,402 */
export const exactNumber = (value: number): string => exact.format(value);
/** 18.4K */
export const compactNumber = (value: number): string => compact.format(value);
