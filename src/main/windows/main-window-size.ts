/** Apart from the window itself, because the browser starts with it before the host's modules load. */
export const MAIN_WINDOW_SIZE = { width: 1200, height: 800 };
