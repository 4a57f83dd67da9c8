import { desktop, type HandlerRegistry } from "../../shell";
import { bestEffort } from "../best-effort";
import { openExternalUrl } from "../egress/egress";
import { log } from "../egress/log";
import { applyThemeChrome } from "../windows/main-window";
import { isValidMode } from "../windows/theme-chrome";
import { keepThemeMode } from "../windows/theme-chrome-mode";
import { getBootMetrics } from "./boot-metrics";

const OK = { ok: true };
const REFUSED = { ok: false };

/** What the pages send as soon as their code runs. Registered before there is a window, or the first calls are lost. */
export function registerFirstPaintRequests(registry: HandlerRegistry, onFirstInteractive: () => void): void {
  registry.handle("qor:boot-mark", (_event, name: unknown) => {
    if (getBootMetrics().markFromRenderer(name) && name === "first-interactive") onFirstInteractive();
    return OK;
  });
  registry.handle("qor:set-theme-mode", (_event, mode: unknown) => {
    if (!isValidMode(mode)) return REFUSED;
    keepThemeMode(mode);
    bestEffort(() => desktop().theme.setSource(mode));
    applyThemeChrome();
    return OK;
  });
}

export function registerShellRequests(registry: HandlerRegistry): void {
  registry.handle("qor:write-clipboard", (_event, text: unknown) => {
    if (typeof text !== "string") return REFUSED;
    desktop().writeClipboardText(text);
    return OK;
  });
  registry.handle("qor:open-external", (_event, url: unknown) => {
    if (typeof url !== "string") return;
    if (!URL.canParse(url)) {
      log.warn("[qor-desktop] Blocked invalid URL:", url);
      return;
    }
    const { protocol } = new URL(url);
    if (protocol === "https:" || protocol === "http:") return openExternalUrl(url);
    log.warn("[qor-desktop] Blocked open-external with protocol:", protocol);
  });
}
