/** How many closed tasks of each column a list holds that nobody has asked for more. */
export const USUALLY_CLOSED = 500;
export const MOST_CLOSED = 10_000;
