import type { LivePage } from "./browser/live-page";
import { letFail } from "./browser/live-page";
import type { ShellWorld } from "./drawn/shell-world";
import { Emitter } from "./emitter";
import type { Shell, Unsubscribe } from "./types";

type Mode = "light" | "dark" | "system";

/** What pages see as the user's preferred colours, and what the system itself prefers. */
export class Theme implements NonNullable<Shell["theme"]> {
  private readonly events = new Emitter<{ change: undefined }>();
  private readonly pages = new Set<LivePage>();
  private mode: Mode = "system";
  private isSystemDark = false;

  setSource(mode: Mode): void {
    this.mode = mode;
    for (const page of this.pages) letFail(this.apply(page));
  }

  prefersDark(): boolean {
    return this.isSystemDark;
  }

  isDark(): boolean {
    return this.mode === "system" ? this.isSystemDark : this.mode === "dark";
  }

  onChange(listener: () => void): Unsubscribe {
    return this.events.on("change", listener);
  }

  setSystemDark(isDark: boolean): void {
    if (isDark === this.isSystemDark) return;
    this.isSystemDark = isDark;
    this.events.emit("change", undefined);
  }

  async adopt(page: LivePage, world: ShellWorld): Promise<void> {
    this.pages.add(page);
    page.events.on("ended", () => this.pages.delete(page));
    // A page reports the system's choice only while none is put over it.
    world.events.on("message", ({ message }) => {
      if (message[0] === "scheme" && this.mode === "system") this.setSystemDark(message[1]);
    });
    await this.apply(page);
  }

  private async apply({ session }: LivePage): Promise<void> {
    const value = this.mode === "system" ? "" : this.mode;
    await session.send("Emulation.setEmulatedMedia", { features: [{ name: "prefers-color-scheme", value }] });
  }
}
