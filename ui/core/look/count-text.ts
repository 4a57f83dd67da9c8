/** "1 step", "2 steps". */
export const countText = (count: number, word: string): string => `${count} ${word}${count === 1 ? "" : "s"}`;
