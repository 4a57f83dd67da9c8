/*
 * Serves a handful of fixed pages, open to everybody, by registering one GET route for each entry
 * of a table.
 */
import type { Api } from "../core/api";
import { sendPage } from "../core/browser-page";

/**
 * The keys are route patterns, not just paths: "/releases/tag/:version" answers for whatever
 * version is named, with the same text. The content goes to sendPage as HTML.
 */
const PAGES: Record<string, [title: string, content: string]> = {
  "/": [
    "Tamberlyn",
    "<p>This is the local engine. It has no web version yet: the workspace opens in the Tamberlyn window on this computer.</p>",
  ],
  "/releases": [
    "What has changed",
    "<p>This Tamberlyn runs from its source, whose history tells what has changed.</p><pre>git log</pre>",
  ],
  "/releases/tag/:version": [
    "What has changed",
    "<p>What this version brings stands in the history of its source.</p><pre>git log</pre>",
  ],
  "/releases/latest": [
    "The latest version",
    "<p>No installer has been published yet. This brings the newest version to the folder that Tamberlyn runs from:</p><pre>git pull\nnpm start</pre>",
  ],
};

/** What the client's menus open in the system browser. */
export function registerWebPages(api: Api): void {
  for (const [path, [title, content]] of Object.entries(PAGES))
    api.open(`GET ${path}`, ({ reply }) => sendPage(reply, title, content));
}
