import { dropKeptText, useKeptForm } from "@core";
import { useState } from "react";
import type { ConnectorType } from "./connector";
import type { NewConnector } from "./connectors-client";

export const AUTH_KINDS = [
  { value: "bearer", label: "Bearer Token" },
  { value: "basic", label: "Basic Auth" },
  { value: "header", label: "Custom Header" },
  { value: "none", label: "No Auth" },
] as const;

export const MOST_RETRIES = 5;

const keptName = (slug: string) => `new-connector:${slug}`;

/** What is typed into the form of a new connector. What another kind needs stays while one tries them. */
export const EMPTY_DRAFT = {
  name: "",
  type: "inbound_webhook" as ConnectorType,
  authorName: "",
  triggerAgents: "",
  filterEvents: "",
  messageTemplate: "",
  baseUrl: "",
  authType: "bearer" as (typeof AUTH_KINDS)[number]["value"],
  authValue: "",
  url: "",
  /** In the order in which they were chosen. */
  events: [] as readonly string[],
  bodyTemplate: "",
  retries: "3",
  sign: false,
};
export type ConnectorDraft = typeof EMPTY_DRAFT;

/** Whoever has the address of a webhook may post to it. */
const SECRETS: readonly string[] = ["authValue", "url"] satisfies (keyof ConnectorDraft)[];

/** What is typed outlasts a look elsewhere and a crash, but for its secrets. */
export function useConnectorDraft(slug: string) {
  const [kept, keep] = useKeptForm(keptName(slug), () => EMPTY_DRAFT);
  const [secrets, setSecrets] = useState<Partial<ConnectorDraft>>({});
  const change = (changed: Partial<ConnectorDraft>) => {
    if (Object.keys(changed).some((name) => SECRETS.includes(name))) setSecrets({ ...secrets, ...changed });
    else keep(changed);
  };
  return { draft: { ...kept, ...secrets }, change };
}

export const dropConnectorDraft = (slug: string) => dropKeptText(keptName(slug));

const piecesOf = (text: string) => (text ? text.split(",").map((piece) => piece.trim()) : []);

function retryCount(text: string): number {
  const count = Number.parseInt(text, 10);
  return Number.isNaN(count) ? 0 : Math.min(MOST_RETRIES, Math.max(0, count));
}

function configOf(draft: ConnectorDraft): object {
  switch (draft.type) {
    case "inbound_webhook":
      return {
        authorName: draft.authorName || draft.name,
        triggerAgents: piecesOf(draft.triggerAgents),
        filterEvents: piecesOf(draft.filterEvents),
        messageTemplate: draft.messageTemplate || undefined,
      };
    case "api":
      return {
        baseUrl: draft.baseUrl,
        authType: draft.authType,
        // A key that was typed before must not be kept for an address that needs none.
        authValue: draft.authType === "none" ? undefined : draft.authValue || undefined,
        defaultHeaders: { Accept: "application/json" },
      };
    case "outbound_webhook":
      return {
        url: draft.url,
        method: "POST",
        headers: { "Content-Type": "application/json" },
        events: draft.events,
        bodyTemplate: draft.bodyTemplate || undefined,
        retryCount: retryCount(draft.retries),
        retryDelayMs: 1000,
      };
  }
}

/** An outbound webhook without an event would never send anything. */
export const canCreate = ({ name, type, events }: ConnectorDraft): boolean =>
  name.trim() !== "" && (type !== "outbound_webhook" || events.length > 0);

export const newConnectorOf = (draft: ConnectorDraft): NewConnector => ({
  name: draft.name.trim(),
  type: draft.type,
  config: configOf(draft),
  ...(draft.type === "outbound_webhook" && { sign: draft.sign }),
});
