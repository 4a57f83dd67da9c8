/*
 * Checks the two classifiers of field names, the stricter one for boundaries and the one for
 * configurations, and then the walk that applies them to nested values. A refusal must name the
 * path of the field and not its value.
 */
import { expect, it } from "vitest";
import {
  assertNoSecretConfig,
  assertNoSecretFields,
  isSecretBoundaryField,
  isSecretConfigKey,
} from "./secret-field-policy";

const words = (text: string) => text.trim().split(/\s+/);

// Names are split into words first: "safe=credential" turns into `safe_credential`, and
// "API_KEY=forged" into `api_key_forged`, so text behind "=" hides nothing.
it.each([
  ...words(`apiKey authToken password PASSWORD clientSecret client_secret private_key accessKey token secret API_TOKEN
    apikey secretkey authtoken accesstoken bearertoken sessiontoken apisecret deploy_key ssh_key master_key sas_token
    id_token deployKey X-Api-Key accessCredential db.password python_api_key`),
  "safe=credential",
  "API_KEY=forged",
])("a configuration may not hold %s", (key) => {
  expect(isSecretConfigKey(key)).toBe(true);
});

// `apiKeyName` passes by its ending, and "validtoken" because run-together spellings must match
// whole, though it contains "idtoken".
it.each([
  ...words(`monkey keyboard_shortcut public_key publicKey task_key tokenLimit maxTokens credentialRef secretName
    apiKeyName validToken validtoken uuid_token auth_header python_api_url`),
  "",
  7,
])("a configuration may hold %s", (key) => {
  expect(isSecretConfigKey(key)).toBe(false);
});

it("a boundary refuses the pointers to secrets too, and lets identities pass", () => {
  for (const key of words("adminToken credentialRef secret_name apiKey authValue privateKey"))
    expect(isSecretBoundaryField(key), key).toBe(true);
  // `tokens` passes, as the boundary's words are matched in the singular.
  for (const key of words("public_key taskKey idempotencyKey authType tokens toolFilter"))
    expect(isSecretBoundaryField(key), key).toBe(false);
});

const circular: Record<string, unknown> = { name: "x" };
// Without its memory of visited objects the walk would follow this circle down to the depth limit
// and refuse a harmless value.
circular.self = circular;

/**
 * Puts `levels` lists around an empty record, which then lies at exactly that depth.
 */
function nested(levels: number): unknown {
  return levels === 0 ? {} : [nested(levels - 1)];
}

// A null password is refused as well, for the name decides. In the circular row the walk must
// leave the circle and still find the field behind it. 101 levels are one more than allowed, and
// the path is then that of the place where the walk stopped.
it.each<[unknown, string]>([
  [{ transport: { apiToken: "hidden" } }, "transport.apiToken"],
  [{ list: [{}, { apiKey: "hidden" }] }, "list[1].apiKey"],
  [{ items: new Set([{ clientSecret: "hidden" }]) }, "items[0].clientSecret"],
  [new Map<unknown, unknown>([[7, { token: "hidden" }]]), "7.token"],
  [[{ password: null }], "[0].password"],
  [{ ...circular, authToken: "hidden" }, "authToken"],
  [nested(101), "[0]".repeat(101)],
])("%# is refused by its path, without its value", (value, path) => {
  expect(() => assertNoSecretConfig(value, "Agent adapter config")).toThrow(
    expect.objectContaining({
      name: "SecretFieldPolicyError",
      code: "SECRET_FIELD_DENIED",
      message: `Agent adapter config: secret-like field "${path}" is not allowed; store credentials through the secure secret store`,
    }),
  );
});

it("harmless values pass, however deep or circular", () => {
  const config = { baseUrl: "x", timeoutMs: 1, publicKey: "x", credentialRef: "x" };
  // 100 levels are the deepest that pass, and a bare "token" is a value, not a field name.
  for (const value of [config, circular, nested(100), "token", null])
    expect(() => assertNoSecretConfig(value)).not.toThrow();
  expect(() => assertNoSecretFields({ task: { task_key: "x", id: "x" } })).not.toThrow();
  expect(() => assertNoSecretFields({ task: { adminToken: "x" } })).toThrow(
    /^Boundary projection: .*"task.adminToken"/,
  );
});
