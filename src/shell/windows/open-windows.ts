import type { ShellPage, ShellWindow } from "../types";
import type { DesktopWindow } from "./desktop-window";

/** The windows that are there, shown or hidden. */
export class OpenWindows extends Set<DesktopWindow> {
  first(is: (window: DesktopWindow) => boolean): DesktopWindow | null {
    for (const window of this) if (is(window)) return window;
    return null;
  }

  /** The host knows a window by less than the shell does. */
  own(window: ShellWindow | null | undefined): DesktopWindow | null {
    return this.first((known) => known === window);
  }

  ofPage(page: ShellPage): DesktopWindow | null {
    return this.first((window) => window.page === page);
  }

  focused(): DesktopWindow | null {
    return this.first((window) => window.isFocused());
  }

  /** Where the user is looking, as far as anybody can tell. */
  front(): DesktopWindow | null {
    return this.focused() ?? this.first((window) => window.isVisible());
  }

  dropDestroyed(): void {
    for (const window of this) if (window.isDestroyed()) this.delete(window);
  }
}
