import { type RefObject, useEffect } from "react";
import { useFewMessages } from "./use-few-messages";
import { useKeysKeptOut } from "./use-keys-kept-out";
import { usePaintKept } from "./use-paint-kept";

/** The page that shows one posted document in a frame without an origin of its own. */
export const SANDBOX_FRAME_SRC = "./sandbox-frame.html";

const POLICY =
  "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data:; font-src data:; media-src data:; base-uri 'none'; form-action 'none';";
const POLICY_TAG = `<meta http-equiv="Content-Security-Policy" content="${POLICY}">`;

/** Puts the policy before everything that the document could load. */
export function wrapHtmlWithCsp(html: string): string {
  const afterTag = (tag: RegExp, inserted: string) => html.replace(tag, (opening) => opening + inserted);
  if (/<head(?:\s[^>]*)?>/i.test(html)) return afterTag(/<head(?:\s[^>]*)?>/i, POLICY_TAG);
  if (/<html(?:\s[^>]*)?>/i.test(html)) return afterTag(/<html(?:\s[^>]*)?>/i, `<head>${POLICY_TAG}</head>`);
  return `<!DOCTYPE html><html><head>${POLICY_TAG}</head><body>${html}</body></html>`;
}

/**
 * Hands a document to the relay page in the frame. The relay takes one only, so each further one needs a fresh page. Gives the
 * reason for which a document may not stay.
 */
export function useSandboxDocument(frame: RefObject<HTMLIFrameElement | null>, document: string | null): string | null {
  const isThief = useKeysKeptOut(frame, document);
  const isTooMuch = usePaintKept(document);
  const isTooLoud = useFewMessages(frame, document);
  useEffect(() => {
    const element = frame.current;
    if (!element || document === null) return;
    const presses = new MessageChannel();
    // The browser itself tells of a mouse over the frame, but of no finger and no pen.
    presses.port1.onmessage = () => element.dispatchEvent(new PointerEvent("pointerover", { bubbles: true }));
    const message = { type: "qor-sandbox-doc", doc: document };
    // The frame has no origin that could be named.
    const post = () => element.contentWindow?.postMessage(message, "*", [presses.port2]);
    // The document's own pages are none of ours: whatever it loads later gets nothing.
    element.addEventListener("load", post, { once: true });
    if (element.dataset["used"]) element.src = SANDBOX_FRAME_SRC;
    element.dataset["used"] = "true";
    return () => {
      element.removeEventListener("load", post);
      presses.port1.close();
    };
  }, [frame, document]);
  if (isThief) return "It kept taking the keyboard from you.";
  if (isTooLoud) return "It sent this window more messages than it can read.";
  return isTooMuch ? "It kept the window from showing anything new." : null;
}
