import { analyzeLink, type LinkAnalysis } from "../../shared/link-safety";
import { messageOf } from "../../shared/message-of";
import { desktop, type HandlerRegistry, type MessageBoxOptions, type Shell, type ShellWindow } from "../../shell";
import { ENGINE_URL } from "../egress/engine-url";
import { log } from "../egress/log";
import { answerPages } from "../ipc-handlers/answer-pages";
import { openAddress } from "./open-address";

export const MAX_URL = 8192;
const MAX_TEXT = 300;
const MAX_URL_SHOWN = 400;
const ENGINE_HOST = new URL(ENGINE_URL).hostname;
const BUTTONS = ["Cancel", "Open link"];

export function buildConfirmOptions(analysis: LinkAnalysis): MessageBoxOptions {
  const { href, host, hostDisplay, idn, userinfo, mismatch } = analysis;
  const shown = href.length > MAX_URL_SHOWN ? `${href.slice(0, MAX_URL_SHOWN)}...` : href;
  const detail = [
    mismatch &&
      `WARNING: the link text says "${analysis.claimedHost}" but it actually goes to "${hostDisplay}". This is a common phishing trick.`,
    idn && `This address uses international characters. Its raw form is "${host}".`,
    userinfo && "This address contains a username/password section, which can disguise the real destination.",
    `Full address:\n${shown}`,
  ];
  return {
    type: mismatch || idn || userinfo ? "warning" : "question",
    title: "Open external link",
    message: `Open ${hostDisplay} in your browser?`,
    detail: detail.filter(Boolean).join("\n\n"),
    buttons: BUTTONS,
    defaultId: BUTTONS.indexOf("Cancel"),
    cancelId: BUTTONS.indexOf("Cancel"),
  };
}

/**
 * Hands an address that came from content to the system browser, once its user has agreed where that is needed. True
 * when it was handed over; it never raises. The link's visible text is untrusted and only a hint for the look-alike test.
 */
export async function openExternalConfirmed(
  window: ShellWindow | null | undefined,
  url: unknown,
  linkText?: unknown,
): Promise<boolean> {
  if (typeof url !== "string" || url.length > MAX_URL) {
    log.warn("[qor-desktop] Blocked external link (missing or over-long URL)");
    return false;
  }
  const text = typeof linkText === "string" ? linkText.slice(0, MAX_TEXT) : "";
  const analysis = analyzeLink(url, text, [ENGINE_HOST]);
  if (!analysis) {
    log.warn("[qor-desktop] Blocked external link (not http/https)");
    return false;
  }
  try {
    const parent = window && !window.isDestroyed() ? window : null;
    if (analysis.needsConfirm) {
      const answer = await desktop().showMessageBox(buildConfirmOptions(analysis), parent);
      if (answer !== BUTTONS.indexOf("Open link")) {
        log.info(`[qor-desktop] External link declined: ${analysis.host}`);
        return false;
      }
    }
    return await openAddress(analysis.href, parent);
  } catch (error) {
    log.warn("[qor-desktop] External link open failed:", messageOf(error));
    return false;
  }
}

/** For callers without a window of their own; the question then belongs to the window that has the focus. */
export async function openExternalGuarded(url: unknown, linkText?: unknown): Promise<boolean> {
  let focused: ShellWindow | null = null;
  try {
    focused = desktop().focusedWindow();
  } catch {
    // The question can stand by itself.
  }
  return openExternalConfirmed(focused, url, linkText);
}

export function setupExternalLinkGuard(registry: HandlerRegistry, windows: Pick<Shell, "windowOf">): void {
  answerPages(registry)("openExternalLink", async ({ page }, url, linkText) => ({
    opened: await openExternalConfirmed(windows.windowOf(page), url, linkText),
  }));
}
