/**
 * Milliseconds on a clock that only counts up, for waits, limits and durations. The time of day can be set back, and
 * whatever waits for it would then stand still for as long.
 */
export const elapsed = (): number => Math.round(performance.now());
