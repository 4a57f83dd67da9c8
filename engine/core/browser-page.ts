/*
 * Builds a small self-contained HTML page and sends it as the reply. The title is escaped here,
 * while `content` goes in as ready markup, so a caller has to pass foreign text through
 * `escapeHtml` first.
 */
import type { FastifyReply } from "fastify";

/**
 * One pass replaces all five characters, so the ampersand of a fresh entity is not escaped again.
 */
export const escapeHtml = (text: string): string =>
  text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

/** A small page for the system browser, where the engine stands in for somebody else's sign-in. */
export function sendPage(reply: FastifyReply, title: string, content: string): FastifyReply {
  // This policy loads nothing but inline styles: a script or picture in `content` stays dead.
  return reply
    .headers({
      "Content-Type": "text/html; charset=utf-8",
      "Content-Security-Policy": "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'",
      "Referrer-Policy": "no-referrer",
      "Cache-Control": "no-store",
    })
    .send(`<!doctype html>
<html lang="en">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title>
<style>
  :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif; }
  body { max-width: 22rem; margin: 15vh auto; padding: 0 1rem; }
  h1 { font-size: 1.25rem; }
  label { display: block; margin: 1rem 0; }
  input { display: block; box-sizing: border-box; width: 100%; padding: .45rem; font: inherit; }
  button { padding: .45rem .9rem; margin-right: .5rem; font: inherit; }
  [role=alert] { color: light-dark(#b3261e, #ff8a80); }
</style>
<h1>${escapeHtml(title)}</h1>
${content}
</html>`);
}
