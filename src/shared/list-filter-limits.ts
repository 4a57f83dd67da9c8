/** A saved view is applied in the window of everybody who opens its list. */
export const MOST_LIST_FILTERS = 50;
/** The browser looks for longer texts far more slowly. */
export const LONGEST_LIST_FILTER = 200;
