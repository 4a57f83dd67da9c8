/*
 * Checks what a user types about an external agent and builds the request bodies from it. A
 * validator returns a sentence to show, or undefined when the text is fine, and looks at the
 * trimmed text. The builders trim again but do not validate, so the matching validators have to
 * run first. On a routine update a blank field means "leave unchanged", in both the check and the
 * body.
 */
import type { Transport } from "./external-agent";

/**
 * The limits are inclusive and count trimmed text in UTF-16 units: a name of 80 letters passes and
 * one of 81 does not.
 */
export const EXTERNAL_AGENT_NAME_MAX = 80;
export const EXTERNAL_AGENT_PROVIDER_MAX = 64;
export const EXTERNAL_AGENT_DESCRIPTION_MAX = 500;
export const ROUTINE_KEY_MAX = 512;

const EXAMPLE_HOST = "agent.yourcompany.example";
export const EXAMPLE_ENDPOINT = `https://${EXAMPLE_HOST}/hook`;

/** Texts as they were typed. */
export interface RoutineUpdate {
  routineKey: string;
  endpointUrl: string;
}

/**
 * A truthy value is a complaint, so callers can test the result directly.
 */
type Fault = string | undefined;

export function validateAgentName(text: string): Fault {
  const name = text.trim();
  if (!name) return "Enter a name for the agent.";
  return name.length > EXTERNAL_AGENT_NAME_MAX
    ? `Keep the name under ${EXTERNAL_AGENT_NAME_MAX} characters.`
    : undefined;
}

export function validateProvider(text: string): Fault {
  const provider = text.trim();
  if (!provider) return "Enter the provider or product behind this agent.";
  if (provider.length > EXTERNAL_AGENT_PROVIDER_MAX) {
    return `Keep the provider under ${EXTERNAL_AGENT_PROVIDER_MAX} characters.`;
  }
  // The first character is checked apart from the rest, so "Acme 2.0_b-c" passes and "-Acme" does
  // not.
  return /^[A-Za-z0-9][A-Za-z0-9 ._-]*$/.test(provider)
    ? undefined
    : "Use letters, digits, spaces, dots, dashes or underscores (start with a letter or digit).";
}

const hasCredentials = ({ username, password }: URL) => username !== "" || password !== "";

export function validateEndpointUrl(text: string): Fault {
  const address = text.trim();
  if (!address) return "Enter the HTTPS endpoint that will receive messages.";
  // Has to come before new URL, which throws on text it cannot parse, such as "agent.example/hook"
  // without a scheme.
  if (!URL.canParse(address)) return `Enter a full URL such as ${EXAMPLE_ENDPOINT}.`;
  const url = new URL(address);
  if (url.protocol !== "https:") return "The endpoint must use https://.";
  if (hasCredentials(url)) return "Do not put credentials in the URL; the signing secret is issued for you.";
  // The dot is what rejects bare names such as "localhost". A query string is allowed here, unlike
  // in validateRoutineUrl.
  return url.hostname.includes(".") ? undefined : `Enter a public hostname such as ${EXAMPLE_HOST}.`;
}

export function validateRoutineUrl(text: string): Fault {
  const address = text.trim();
  if (!address) return "Enter the routine webhook URL from your Grok routine.";
  if (!URL.canParse(address)) return "Enter the full routine URL, starting with https://.";
  const url = new URL(address);
  if (url.protocol !== "https:") return "The routine URL must use https://.";
  if (hasCredentials(url)) return "Do not put credentials in the URL; the routine key has its own field.";
  // search and hash hold their leading "?" or "#" when they are filled: "?a=1" makes this a fault.
  return url.search || url.hash ? "Remove the query string or fragment from the routine URL." : undefined;
}

export function validateRoutineKey(text: string): Fault {
  const key = text.trim();
  if (!key) return "Enter the routine key. It is sent as a Bearer token to the routine.";
  return key.length > ROUTINE_KEY_MAX ? `Keep the routine key under ${ROUTINE_KEY_MAX} characters.` : undefined;
}

/** A blank field keeps what the engine has. */
export function validateRoutineUpdate({ routineKey, endpointUrl }: RoutineUpdate): {
  key?: Fault;
  url?: Fault;
  form?: Fault;
} {
  if (!routineKey.trim() && !endpointUrl.trim()) {
    return { form: "Enter a new routine key, a new routine URL, or both." };
  }
  // Blank fields skip their validators, which would otherwise demand a value. With a blank key and
  // "x" as the URL, only url gets a complaint.
  return {
    key: routineKey.trim() ? validateRoutineKey(routineKey) : undefined,
    url: endpointUrl.trim() ? validateRoutineUrl(endpointUrl) : undefined,
  };
}

export interface WebhookFields {
  name: string;
  provider: string;
  endpointUrl: string;
  description: string;
}

/** Without a transport the engine takes it for a signed webhook. */
export const buildWebhookCreateBody = ({ name, provider, endpointUrl, description }: WebhookFields) => ({
  name: name.trim(),
  provider: provider.trim(),
  endpointUrl: endpointUrl.trim(),
  ...(description.trim() && { description: description.trim() }),
});

/**
 * The transport must be sent here, as the engine would otherwise create a signed webhook.
 * satisfies makes the compiler reject a value that Transport does not know.
 */
export const buildGrokCreateBody = ({ name, endpointUrl, routineKey }: RoutineUpdate & { name: string }) => ({
  name: name.trim(),
  transport: "grok_routine" satisfies Transport,
  endpointUrl: endpointUrl.trim(),
  routineKey: routineKey.trim(),
});

/**
 * Spreading the empty string adds no key, so a blank field is absent from the body instead of
 * being sent empty. " k " with a blank URL gives only routineKey "k".
 */
export const buildRoutineUpdateBody = ({ routineKey, endpointUrl }: RoutineUpdate) => ({
  ...(routineKey.trim() && { routineKey: routineKey.trim() }),
  ...(endpointUrl.trim() && { endpointUrl: endpointUrl.trim() }),
});
