/**
 * Which field names credentials, by its name alone. Credentials belong in the secret store, so neither a configuration
 * that people edit nor a record that crosses a boundary may have such a field, whatever it holds.
 */

const MAX_DEPTH = 100;

/** Whole names that look like a credential's and are none. */
const SAFE_KEY_FIELDS = ["agent_key", "idempotency_key", "key", "public_key", "task_key"];

/** The name or the place of a secret is no secret. */
const POINTER_SUFFIX = /_(?:ref|name|id|env|arn|uri|url)$/;

/** Run-together spellings, which the word rules cannot see. Whole names only, or "validtoken" would hold "idtoken". */
const COLLAPSED_SECRET = [
  "apikey",
  "apitoken",
  "apisecret",
  "accesskey",
  "accesstoken",
  "secretkey",
  "authtoken",
  "bearertoken",
  "sessiontoken",
  "refreshtoken",
  "privatekey",
  "clientsecret",
  "deploykey",
  "sshkey",
  "masterkey",
  "servicekey",
  "sastoken",
  "idtoken",
  "accountkey",
  "signingkey",
];

const EXACT_SECRET = ["secret", "secrets", "password", "passwd", "passphrase", "token", "credential", "credentials"];

const STRONG_SECRET_WORD = /(?:^|_)(?:password|passwd|passphrase|credentials?|secrets?)(?:_|$)/;

const QUALIFIED_SECRET =
  /(?:^|_)(?:api|access|private|signing|encryption|client|auth|bearer|refresh|session|app|service|master|deploy|ssh|sas|id|gcp|azure|aws|account)_(?:keys?|tokens?|secrets?)(?:_|$)/;

const BOUNDARY_SECRET_WORD = /(?:^|_)(?:secret|password|token|credential)(?:_|$)/;
const BOUNDARY_SECRET_FIELDS = ["api_key", "auth_value", "private_key"];

/** `apiKey`, `api-key` and `API KEY` all become `api_key`. */
function normalise(key: string): string {
  return key
    .replace(/([a-z0-9])([A-Z])/g, "$1_$2")
    .replace(/[.\-=\s]+/g, "_")
    .toLowerCase();
}

export function isSecretConfigKey(key: unknown): boolean {
  if (typeof key !== "string" || !key) return false;
  const name = normalise(key);
  if (SAFE_KEY_FIELDS.includes(name) || POINTER_SUFFIX.test(name)) return false;
  return (
    COLLAPSED_SECRET.includes(name.replaceAll("_", "")) ||
    EXACT_SECRET.includes(name) ||
    STRONG_SECRET_WORD.test(name) ||
    QUALIFIED_SECRET.test(name)
  );
}

export function isSecretBoundaryField(key: unknown): boolean {
  if (typeof key !== "string" || !key) return false;
  const name = normalise(key);
  if (SAFE_KEY_FIELDS.includes(name)) return false;
  return BOUNDARY_SECRET_WORD.test(name) || BOUNDARY_SECRET_FIELDS.includes(name);
}

/** The path of the first key that the classifier refuses, as in `list[1].apiKey`, or null. */
export function findDeniedField(value: unknown, isDenied: (key: unknown) => boolean): string | null {
  const visited = new Set<object>();

  const walk = (container: unknown, path: string, depth: number): string | null => {
    if (typeof container !== "object" || container === null) return null;
    if (depth > MAX_DEPTH) return path || "<root>";
    if (visited.has(container)) return null;
    visited.add(container);

    if (Array.isArray(container) || container instanceof Set) {
      let position = 0;
      for (const element of container) {
        const denied = walk(element, `${path}[${position++}]`, depth + 1);
        if (denied) return denied;
      }
      return null;
    }
    const entries: Iterable<[unknown, unknown]> = container instanceof Map ? container : Object.entries(container);
    for (const [key, field] of entries) {
      const fieldPath = path ? `${path}.${String(key)}` : String(key);
      if (isDenied(key)) return fieldPath;
      const denied = walk(field, fieldPath, depth + 1);
      if (denied) return denied;
    }
    return null;
  };

  return walk(value, "", 0);
}

export class SecretFieldPolicyError extends Error {
  readonly code = "SECRET_FIELD_DENIED";

  constructor(context: string, path: string) {
    super(`${context}: secret-like field "${path}" is not allowed; store credentials through the secure secret store`);
    this.name = "SecretFieldPolicyError";
  }
}

export function assertNoSecretConfig(value: unknown, context = "Configuration"): void {
  const path = findDeniedField(value, isSecretConfigKey);
  if (path !== null) throw new SecretFieldPolicyError(context, path);
}

export function assertNoSecretFields(value: unknown, context = "Boundary projection"): void {
  const path = findDeniedField(value, isSecretBoundaryField);
  if (path !== null) throw new SecretFieldPolicyError(context, path);
}
