/** "1 step", "2 steps"; `many` for words that don't take an s. */
export const countText = (count: number, one: string, many = `${one}s`): string =>
  `${count} ${count === 1 ? one : many}`;
