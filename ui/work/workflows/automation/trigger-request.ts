import { cutText } from "@core";
import { type FlowDisclosure, sentDisclosure } from "./flow-disclosure";

export const CONTAINS_FILTER_MAX = 200;
export const OBJECTIVE_MAX = 2000;
const NAME_MAX = 120;
const DEFAULT_FILTER_MAX = 80;

export interface AutomationInput {
  channelId: string;
  name?: string;
  /** A new message, where none is given. */
  event?: string;
  objective: string;
  contentContains: string;
  /** Of a trigger that this one replaces. */
  baseConditions?: Readonly<Record<string, unknown>>;
  /** The version that was shown. */
  specHash: string;
  disclosure: FlowDisclosure;
}

const withFilter = (contains: string, base: Readonly<Record<string, unknown>> = {}): Record<string, unknown> => {
  const filter = cutText(contains.trim(), CONTAINS_FILTER_MAX);
  return filter ? { ...base, content_contains: filter } : { ...base };
};

/** Only what people write may start a workflow by itself. */
export function postMessageConditions(contains: string, base?: Readonly<Record<string, unknown>>) {
  const { content_contains: _, ...others } = base ?? {};
  return { ...withFilter(contains, others), authorType: "user" };
}

/** What the engine is sent for a trigger that somebody has agreed to. */
export function buildTriggerRequest(input: AutomationInput) {
  const { channelId, name = "", event = "post_message", objective, contentContains, baseConditions } = input;
  const message = cutText(objective.trim(), OBJECTIVE_MAX);
  const conditions =
    event === "post_message"
      ? postMessageConditions(contentContains, baseConditions)
      : withFilter(contentContains, baseConditions);
  return {
    channel_id: channelId,
    event,
    name: cutText(name.trim(), NAME_MAX) || "Automation",
    consent: { consentedSpecHash: input.specHash, ...sentDisclosure(input.disclosure) },
    ...(message && { message }),
    ...(Object.keys(conditions).length > 0 && { conditions }),
  };
}

export const automationTriggerName = (flowName: string, slug: string): string =>
  cutText(`Automate: ${flowName} in #${slug}`, NAME_MAX);

/** The first words of a message, to find others like it. */
export function defaultContainsFilter(text: string): string {
  const lines = text.replace(/\[attachment:att_[\w-]+\]/g, "").split(/\r?\n/);
  return cutText(lines.map((line) => line.trim()).find(Boolean) ?? "", DEFAULT_FILTER_MAX);
}
