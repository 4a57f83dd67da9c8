/*
 * Pins down the rules for typed input, the wording of failures, the reading of engine answers and
 * the explanations of readiness. Most expectations match only a telling part of a sentence, so
 * texts can be polished without breaking them. Tables drive the validators and the failure
 * functions; the parsers are fed deliberately odd data.
 */
import { expect, it } from "vitest";
import { createExternalAgentError, credentialChangeError } from "./agent-failures";
import {
  buildRoutineUpdateBody,
  validateAgentName,
  validateEndpointUrl,
  validateProvider,
  validateRoutineUpdate,
  validateRoutineUrl,
} from "./agent-rules";
import { connectorUrlFor } from "./agent-texts";
import { parseExternalAgents, parseReadinessCheck, parseWebhookAgentCreated } from "./external-agent";
import { grokReadinessLabel, preflightLabel } from "./status-labels";

// The last column is the expected complaint, and undefined means the text is accepted. The name of
// 80 letters has spaces around it to prove that trimming comes before counting. The two URL
// validators differ on purpose: an endpoint may have a query but needs a dot in its host, while a
// routine URL is the other way round.
it.each([
  [validateAgentName, "  ", /^Enter a name/],
  [validateAgentName, ` ${"x".repeat(80)} `, undefined],
  [validateAgentName, "x".repeat(81), /under 80/],
  [validateProvider, "Acme 2.0_b-c", undefined],
  [validateProvider, "-Acme", /^Use letters/],
  [validateEndpointUrl, "agent.example/hook", /^Enter a full URL such as https:\/\//],
  [validateEndpointUrl, "http://agent.example", /must use https/],
  [validateEndpointUrl, "https://me@agent.example", /credentials/],
  [validateEndpointUrl, "https://localhost/hook", /^Enter a public hostname/],
  [validateEndpointUrl, "https://agent.example/hook?a=1", undefined],
  [validateRoutineUrl, "https://agent.example/hook?a=1", /query string/],
  [validateRoutineUrl, "https://routines/r", undefined],
])("%o says of %j: %s", (validate, text, said) => {
  if (said) expect(validate(text)).toMatch(said);
  else expect(validate(text)).toBeUndefined();
});

it("changes only what was typed of a routine", () => {
  // toEqual ignores keys that are undefined, so this also holds if key and url are present without
  // a value.
  expect(validateRoutineUpdate({ routineKey: " ", endpointUrl: "" })).toEqual({
    form: "Enter a new routine key, a new routine URL, or both.",
  });
  // "x" cannot be parsed as a URL and so earns a complaint, while the blank key beside it is no
  // fault.
  expect(validateRoutineUpdate({ routineKey: " ", endpointUrl: "x" })).toMatchObject({ url: expect.any(String) });
  expect(buildRoutineUpdateBody({ routineKey: " k ", endpointUrl: " " })).toEqual({ routineKey: "k" });
});

// Several rows guard the order of checks: a code beats the 404 or 409 it comes with, and "Channel
// not found" is told apart from any other 404. "toString" proves that names inherited by every
// object are not taken for known codes.
it.each([
  [createExternalAgentError, 404, { code: "feature_disabled" }, "unavailable", /^Grok Bots aren't enabled/],
  [createExternalAgentError, 404, undefined, "unavailable", /^External agents aren't available/],
  [createExternalAgentError, 503, { error: "busy" }, "error", /^Could not reach/],
  [createExternalAgentError, 422, { error: "No such host." }, "invalid", /^No such host\.$/],
  [createExternalAgentError, 0, undefined, "error", /^Could not reach/],
  [credentialChangeError, 404, { error: "Channel not found" }, "invalid", /already gone/],
  [credentialChangeError, 404, { error: "Not found" }, "unavailable", /doesn't support/],
  [credentialChangeError, 409, { code: "binding_revoked", error: "x" }, "invalid", /has been revoked/],
  [credentialChangeError, 400, { code: "toString" }, "invalid", /^The server rejected/],
  [credentialChangeError, 0, undefined, "error", /Nothing was changed/],
])("%o tells a refusal with %d and %j as %s", (describeFailure, status, body, kind, message) => {
  expect(describeFailure(status, body)).toEqual({ kind, message: expect.stringMatching(message) });
});

it("reads what an engine says of its agents, whatever is missing or odd", () => {
  expect(parseExternalAgents({ agents: "none" })).toEqual([]);
  // Nothing in this entry is fatal. The upper-case transport is not recognised and becomes
  // "signed_webhook", unknown states become "unknown", and the missing updatedAt takes the value
  // of at. The null and the entry with only a slug are dropped.
  const odd = {
    agentId: "a1",
    transport: "GROK_ROUTINE",
    readiness: "fine",
    lastRun: { id: "r", status: "?", at: "now" },
  };
  expect(parseExternalAgents({ agents: [null, { slug: "x" }, odd] })).toEqual([
    {
      ...{ agentId: "a1", slug: "", name: "", provider: "", protocol: "webhook", transport: "signed_webhook" },
      ...{ connectorSeenAt: null, readiness: "unknown", readinessDetail: "" },
      lastRun: { id: "r", status: "unknown", at: "now", updatedAt: "now" },
    },
  ]);
  // Values of the wrong type are left out, not converted: the status given as a string and the
  // check whose result is 1 both vanish.
  expect(parseReadinessCheck({ httpStatus: "401", preflight: { flag: true, key: 1 } })).toEqual({
    ...{ readiness: "unknown", detail: "", preflight: { flag: true } },
  });
  // Null tells the caller that the answer cannot be used, here with an empty binding and secret.
  expect(parseWebhookAgentCreated({ agent: { id: "a1" }, binding: {}, secret: "" })).toBeNull();
});

it("explains readiness by what the engine knows of it", () => {
  // "degraded" alone says too little, so the detail picks the explanation, and "EXPIRED" is found
  // in upper case as well.
  expect(grokReadinessLabel("degraded", "run EXPIRED").help).toMatch(/never replied/);
  expect(grokReadinessLabel("degraded", "http_500").help).toMatch(/could not be confirmed/);
  expect(preflightLabel("preflight_failed:flag").help).toMatch(/switched off/);
  // An unknown check is named in a general sentence, even when its name is one that every object
  // inherits.
  expect(preflightLabel("preflight_failed:constructor").help).toBe('Check "constructor" failed.');
  expect(preflightLabel("preflight_failed:")).toEqual({ label: "Pre-flight", tone: "muted", help: "" });
  expect(connectorUrlFor("https://engine.example//")).toBe("https://engine.example/external-agents/mcp");
});
