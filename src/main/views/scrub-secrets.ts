import { isRecord, type UnknownRecord } from "../../shared/is-record";

const SECRET_NAME =
  /password|passwd|passphrase|pwd|secret|token|apikey|credential|privatekey|bearer|authorization|username/;
const USER_INFO = /:\/\/[^\s/@:]{1,256}:[^\s/@]{1,256}@/g;
const DEEPEST = 12;

const isSecret = (name: string) => SECRET_NAME.test(name.toLowerCase().replace(/[_\-\s]/g, ""));

/** A copy without members that are named like a secret, and without the passwords in addresses. */
export function scrubSecrets(value: unknown, depth = 0): unknown {
  if (depth > DEEPEST) return null;
  if (typeof value === "string") return value.replace(USER_INFO, "://");
  if (Array.isArray(value)) return value.map((item) => scrubSecrets(item, depth + 1));
  if (!isRecord(value)) return value;
  const open = Object.entries(value).filter(([name]) => !isSecret(name));
  return Object.fromEntries(open.map(([name, item]) => [name, scrubSecrets(item, depth + 1)]));
}

const PROXIES = "/api/v1/proxies";
const PROXY_FIELDS = [
  ...["id", "name", "type", "host", "port", "country", "city", "status"],
  ...["lastCheckedAt", "latency", "createdAt", "updatedAt"],
];

function projected(proxy: unknown): unknown {
  if (!isRecord(proxy)) return proxy;
  const safe: UnknownRecord = {};
  for (const name of PROXY_FIELDS) if (Object.hasOwn(proxy, name)) safe[name] = proxy[name];
  return safe;
}

/** Proxies come with their passwords in clear, so of them only what is known to be harmless goes on. */
export function projectByEndpoint(pathname: string, data: unknown): unknown {
  if (pathname !== PROXIES) return data;
  return Array.isArray(data) ? data.map(projected) : projected(data);
}
