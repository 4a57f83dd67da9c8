import { latePart } from "@core";
import type { ComponentType } from "react";
import type { AppPanelProps } from "./app-panel";
import type { EmbeddedSurface } from "./tool-views";

/** A tool whose own pages the host lays over its panel, or a panel that shows what the host reads of it. */
export type ToolSurface = EmbeddedSurface | { Panel: ComponentType<AppPanelProps> };

const SURFACES: ReadonlyMap<string, ToolSurface> = new Map<string, ToolSurface>([
  [
    "dev.tamberlyn.wiki",
    {
      tool: "wiki",
      title: "Wiki",
      name: "the wiki",
      pages: [
        { label: "Home", route: "/home" },
        { label: "Search", route: "/search" },
        { label: "Drafts", route: "/drafts" },
      ],
    },
  ],
  ["dev.tamberlyn.n8n", { tool: "n8n", title: "n8n", name: "n8n" }],
  ["dev.tamberlyn.loomcart", { tool: "loomcart", title: "Loomcart", name: "Loomcart" }],
  ["dev.tamberlyn.skarvel", { tool: "skarvel", title: "Skarvel", name: "Skarvel" }],
  ["hestomar", { Panel: latePart(() => import("../hestomar/hestomar-panel").then((module) => module.HestomarPanel)) }],
  [
    "dev.tamberlyn.mailbox",
    { Panel: latePart(() => import("../mail/mailbox-panel").then((module) => module.MailboxPanel)) },
  ],
  [
    "dev.tamberlyn.webmail",
    { Panel: latePart(() => import("../mail/webmail-panel").then((module) => module.WebmailPanel)) },
  ],
  ["dev.tamberlyn.domains", { Panel: latePart(() => import("./domains-panel").then((module) => module.DomainsPanel)) }],
]);

/** The panel of a tool, by the app that stands for it. */
export const surfaceForApp = (appId: string): ToolSurface | undefined => SURFACES.get(appId);
