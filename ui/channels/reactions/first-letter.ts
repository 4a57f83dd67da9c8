/** For the square tiles of the classic skin. */
export const firstLetter = (name: string): string => ([...name.trim()][0] ?? "?").toUpperCase();
