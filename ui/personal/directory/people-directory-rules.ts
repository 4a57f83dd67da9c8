/*
 * Turns people and agents from the engine into cards, and cards into drafts for a chat.
 * `toDirectoryCard` runs first: it cleans and shortens names and descriptions and settles the
 * attestation label, and the draft functions then build on the finished card. What others wrote is
 * placed in a block of details, apart from the question, though the name appears in both.
 */
import {
  buildSafeChatPrompt,
  ORCHESTRATOR_SLUG,
  type PromptBlock,
  parseEngineTime,
  quoteUntrustedText,
  recordOf,
  textOf,
} from "@core";
import { isRecord } from "@shared/is-record";
import type { DirectoryPerson } from "../../channels";

export const PEOPLE_DIRECTORY_FILTERS = [
  { value: "all", label: "All", type: undefined },
  { value: "people", label: "People", type: "user" },
  { value: "agents", label: "Agents", type: "agent" },
] as const;
export type PeopleDirectoryFilter = (typeof PEOPLE_DIRECTORY_FILTERS)[number]["value"];

/** The agent that finds the right one for a task. */
export const TASK_ROUTER_SLUG = "crewline";

/**
 * Shown on the card, and also compared against when a task is drafted, so the placeholder is not
 * sent as if it were a description.
 */
const NO_DESCRIPTION = "No description";

/** A person or an agent as the directory shows them. */
export interface DirectoryCard {
  id: string;
  kind: "human" | "agent";
  name: string;
  blurb: string;
  /**
   * This and the attestation are set for agents only.
   */
  model?: string;
  attestation?: string;
  isApp: boolean;
  isSelf: boolean;
  avatarUrl?: string;
  /** Whose chat "Open Bot Chat" opens. */
  botChatTarget: { slugOrId: string; slug?: string };
}

/**
 * States that end an attestation. One that is not listed here reads as "Not attested".
 */
const ENDED: Record<string, string> = {
  expired: "Attestation expired",
  revoked: "Attestation revoked",
  invalid: "Attestation invalid",
};

/** What the agent's owner has vouched for, in two words. */
export function attestationLabel(attestation: unknown, now = Date.now()): string {
  // `recordOf` comes first so that a missing attestation can be taken apart without throwing; the
  // next line then turns it away.
  const { state, active, expiresAt } = recordOf(attestation);
  if (!isRecord(attestation) || typeof state !== "string") return "Not attested";
  // `Object.hasOwn` keeps inherited names out: a plain lookup of "constructor" would return a
  // function, not a label.
  if (state !== "active") return Object.hasOwn(ENDED, state) ? (ENDED[state] ?? "") : "Not attested";
  // The state and the flag must agree. An active state with `active` missing, or 1 instead of
  // true, is not accepted.
  if (active !== true) return "Attestation invalid";
  if (expiresAt === undefined || expiresAt === null) return "Attested";
  // What no date can be made of counts as over.
  return (parseEngineTime(String(expiresAt)) ?? 0) > now ? "Attested" : "Attestation expired";
}

/**
 * The attestation is judged at the moment the card is built, so an expiry that passes later shows
 * only on a new card.
 */
export function toDirectoryCard(person: DirectoryPerson): DirectoryCard {
  const isAgent = person.type === "agent";
  // An empty slug becomes undefined, so that the `??` below falls back to the id.
  const slug = person.slug || undefined;
  const both = {
    id: person.id,
    name: quoteUntrustedText(person.name, 80) || "Unnamed",
    isSelf: person["isSelf"] === true,
    avatarUrl: textOf(person["avatarUrl"]),
  };
  if (!isAgent) {
    // A person has no bot of their own, so their chat button leads to the orchestrator.
    const botChatTarget = { slugOrId: ORCHESTRATOR_SLUG, slug: ORCHESTRATOR_SLUG };
    return { ...both, kind: "human", blurb: "Teammate", isApp: false, botChatTarget };
  }
  return {
    ...both,
    kind: "agent",
    blurb: quoteUntrustedText(person["description"], 160) || NO_DESCRIPTION,
    model: quoteUntrustedText(textOf(person["model"]), 60) || undefined,
    attestation: attestationLabel(person["attestation"]),
    isApp: person["source"] === "app",
    botChatTarget: { slugOrId: slug ?? person.id, slug },
  };
}

/**
 * The slug comes from the person and not from the card, as the card keeps it only as a chat
 * target. Slug, description and model are added for agents alone, and only when there is something
 * to say. An agent named "Al\nmanac" with a blank model and no description yields just Name, Kind
 * and Slug.
 */
export function personTaskDraft(card: DirectoryCard, { slug }: DirectoryPerson): string {
  const { kind, name, blurb, model, isSelf } = card;
  const isAgent = kind === "agent";
  const fields: PromptBlock["fields"] = [
    ["Name", name],
    ["Kind", isAgent ? "agent" : "person"],
    ...(isAgent && slug ? [["Slug", slug] as const] : []),
    ...(isAgent && blurb !== NO_DESCRIPTION ? [["Description", blurb] as const] : []),
    ...(isAgent && model ? [["Model", model] as const] : []),
  ];
  return buildSafeChatPrompt({
    question: isAgent
      ? `Create a task and assign it to the agent ${name}.`
      : `Create a task for ${isSelf ? "me" : name}.`,
    blocks: [{ label: "Directory details", fields, caps: { Name: 80, Slug: 60, Description: 160, Model: 60 } }],
    trailer: "Task: ",
  });
}

/**
 * Names the person in the details even when the question says "my own tasks", so the agent still
 * learns whose tasks are meant.
 */
export const personChatDraft = ({ name, isSelf }: DirectoryCard): string =>
  buildSafeChatPrompt({
    question: `I want to work with ${isSelf ? "my own tasks" : name}.`,
    blocks: [{ label: "Directory details", fields: [["Person", name]], max: 80 }],
    trailer: "My request: ",
  });
