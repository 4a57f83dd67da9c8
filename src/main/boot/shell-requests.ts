/*
 * Answers what pages ask of the host itself: boot marks, the theme, the clipboard and links for
 * the browser. The requests form two groups, because the first must be in place before a window
 * exists and the second follows later in the start.
 */
import { desktop, type HandlerRegistry } from "../../shell";
import { bestEffort } from "../best-effort";
import { log } from "../egress/log";
import { answerPages } from "../ipc-handlers/answer-pages";
import { openAddress } from "../links/open-address";
import { applyThemeChrome } from "../windows/main-window";
import { keepThemeMode } from "../windows/theme-chrome-mode";
import { getBootMetrics } from "./boot-metrics";

const OK = { ok: true } as const;

/** What the pages send as soon as their code runs. Registered before there is a window, or the first calls are lost. */
export function registerFirstPaintRequests(registry: HandlerRegistry, onFirstInteractive: () => void): void {
  const answer = answerPages(registry);
  answer("bootMark", (_event, name) => {
    // The name comes from a page, so it starts the second phase only after the metrics have
    // accepted it.
    if (getBootMetrics().markFromRenderer(name) && name === "first-interactive") onFirstInteractive();
    return OK;
  });
  answer("setThemeMode", (_event, mode) => {
    // Kept first, because the listener for theme changes in `boot.ts` reads the kept mode.
    keepThemeMode(mode);
    bestEffort(() => desktop().theme.setSource(mode));
    applyThemeChrome();
    return OK;
  });
}

export function registerShellRequests(registry: HandlerRegistry): void {
  const answer = answerPages(registry);
  answer("writeClipboard", (_event, text) => {
    desktop().writeClipboardText(text);
    return OK;
  });
  answer("openExternal", async (_event, url) => {
    // `new URL` throws on text that it cannot parse, so that case is answered before it.
    if (!URL.canParse(url)) {
      log.warn("[qor-desktop] Blocked invalid URL:", url);
      return;
    }
    const { protocol } = new URL(url);
    if (protocol === "https:" || protocol === "http:") await openAddress(url);
    else log.warn("[qor-desktop] Blocked open-external with protocol:", protocol);
  });
}
