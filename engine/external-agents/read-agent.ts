/*
 * Turns unchecked request values into the fields of an external agent, or throws a refusal whose
 * code tells the caller what was wrong. Single values pass through one helper that runs a zod
 * shape, and addresses then go through further checks on the parsed URL. The reader for a whole
 * new agent settles the transport first, because that decides which other fields are required.
 * Nothing is stored or contacted here; the only outside input is the settings that the caller
 * passes in.
 */
import { z } from "zod";
import { refuse } from "./external-agent";
import type { ExternalAgentSettings, NewExternalAgent } from "./external-agents";

/**
 * Taken from the parameter of refuse, so the codes used here follow whatever refuse accepts.
 */
type Code = Parameters<typeof refuse>[0];

/**
 * Answers the parsed output, not the value given, so trimming and defaults in a shape take effect.
 * Zod's own account of the failure is dropped and the caller learns only the code.
 */
function read<Shape extends z.ZodType>(shape: Shape, value: unknown, code: Code): z.output<Shape> {
  const { success, data } = shape.safeParse(value);
  if (!success) throw refuse(code);
  return data;
}

/**
 * Trimming comes before both length checks: three blanks are refused as empty, while 80 letters
 * with blanks around them still fit a limit of 80.
 */
const textUpTo = (length: number) => z.string().trim().min(1).max(length);

export const readName = (value: unknown): string => read(textUpTo(80), value, "invalid_name");

/**
 * The default applies to undefined only, so null is turned into undefined first. A missing
 * description thus becomes empty text, but one of 501 characters is refused.
 */
export const readDescription = (value: unknown): string =>
  read(z.string().trim().max(500).default(""), value ?? undefined, "invalid_description");

export const readAvailability = (value: unknown): "open" | "admin_only" =>
  read(z.enum(["open", "admin_only"]), value, "invalid_availability");

export const readRoutineKey = (value: unknown): string => read(textUpTo(512), value, "routine_key_required");

/** Nobody can listen at an address that holds a password, and it would stand in every list that shows the address. */
const isPlainHttps = ({ protocol, username, password }: URL) => protocol === "https:" && !username && !password;

/**
 * Text that is missing, blank or over 2000 characters is refused as endpoint_required whatever
 * code was passed; that code covers text that is no URL or no plain https address.
 */
function readAddress(value: unknown, code: Code): URL {
  const text = read(textUpTo(2000), value, "endpoint_required");
  // The URL constructor throws a TypeError of its own on bad text, so this test has to come first
  // for the caller to get a refusal.
  if (!URL.canParse(text)) throw refuse(code);
  const url = new URL(text);
  if (!isPlainHttps(url)) throw refuse(code);
  return url;
}

function readEndpoint(value: unknown): string {
  const url = readAddress(value, "invalid_endpoint_url");
  if (!url.hostname.includes(".")) throw refuse("invalid_endpoint_url");
  return url.href;
}

/**
 * The host must equal a listed one exactly: with routine.example listed, eu.routine.example is
 * refused. An empty list lets nothing through and has its own code, so a missing setting can be
 * told from a wrong host. ExternalAgents.check compares the hostname with the same list later, so
 * a host taken off it shows up there.
 */
export function readRoutineAddress(value: unknown, { routineHosts }: ExternalAgentSettings): string {
  const url = readAddress(value, "invalid_routine_webhook_url");
  if (url.search || url.hash) throw refuse("invalid_routine_webhook_url");
  if (!routineHosts.length) throw refuse("grok_routine_hosts_unset");
  if (!routineHosts.includes(url.hostname)) throw refuse("grok_routine_host_not_allowed");
  return url.href;
}

/** Nothing is known yet of what a body holds; each field has a refusal of its own. */
export const fieldsOf = (body: unknown) => z.record(z.string(), z.unknown()).catch({}).parse(body);

/**
 * The first character must be a letter or digit: "Acme 2.0" passes, "-acme" doesn't.
 */
const provider = textUpTo(64).regex(/^[a-z0-9][a-z0-9 ._-]*$/i);

/** Without a transport it is a webhook. */
export const transportOf = (body: unknown) =>
  read(
    z.enum(["signed_webhook", "grok_routine"]).default("signed_webhook"),
    fieldsOf(body).transport,
    "invalid_transport",
  );

/**
 * Name and description are read before the transports part ways, so a bad name is refused first
 * even where routines are switched off. The result is what ExternalAgents.create takes, apart from
 * who invited the agent.
 */
export function readNewAgent(body: unknown, settings: ExternalAgentSettings): NewExternalAgent {
  const transport = transportOf(body);
  const given = fieldsOf(body);
  const common = { transport, name: readName(given.name), description: readDescription(given.description) };
  if (transport === "signed_webhook")
    return {
      ...common,
      provider: read(provider, given.provider, "invalid_provider"),
      endpointUrl: readEndpoint(given.endpointUrl),
    };
  // Only routines depend on this setting; webhooks have returned above. A provider given for a
  // routine is ignored, since a fixed one is set below.
  if (!settings.grok) throw refuse("feature_disabled");
  return {
    ...common,
    provider: "xAI",
    endpointUrl: readRoutineAddress(given.endpointUrl, settings),
    routineKey: readRoutineKey(given.routineKey),
  };
}
