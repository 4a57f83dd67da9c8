import { type LivePage, letFail } from "./browser/live-page";
import { Emitter } from "./emitter";
import type { Shell, Unsubscribe } from "./types";

/** What pages see as the user's preferred colours, and what the system itself prefers. */
export class Theme implements NonNullable<Shell["theme"]> {
  private readonly events = new Emitter<{ change: undefined }>();
  private readonly pages = new Map<LivePage, () => void>();
  private mode: "light" | "dark" | "system" = "system";
  private isSystemDark = false;

  setSource(mode: "light" | "dark" | "system"): void {
    this.mode = mode;
    this.applyAll();
    for (const onChosen of this.pages.values()) onChosen();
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
    this.applyAll();
    this.events.emit("change", undefined);
  }

  /** `onChosen` hears each choice of colours, also one that leaves dark and light as they were. */
  async adopt(page: LivePage, onChosen = () => {}): Promise<void> {
    this.pages.set(page, onChosen);
    page.events.on("ended", () => this.pages.delete(page));
    await this.apply(page);
  }

  private applyAll(): void {
    for (const page of this.pages.keys()) letFail(this.apply(page));
  }

  /** Always one of the two: the browser itself was started in the colours of its first window. */
  private async apply({ session }: LivePage): Promise<void> {
    const value = this.isDark() ? "dark" : "light";
    await session.send("Emulation.setEmulatedMedia", { features: [{ name: "prefers-color-scheme", value }] });
  }
}
