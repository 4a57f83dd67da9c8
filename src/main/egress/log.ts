import { inspect } from "node:util";
import { findSecretLeak, redactSecrets, safeStringify } from "./egress-guard";

// The terminal may be closed; each line would then fail, and be a failure to write another line about.
for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});

type Level = "info" | "warn" | "error" | "debug";

/** Takes the error's place; its other fields and its cause stay behind, since the console would print them. */
function redactedError(error: Error): Error {
  const copy = new Error(redactSecrets(String(error.message)));
  const hidden = { configurable: true, writable: true, enumerable: false };
  Object.defineProperties(copy, {
    name: { ...hidden, value: redactSecrets(String(error.name)) },
    stack: { ...hidden, value: redactSecrets(String(error.stack ?? "")) },
  });
  return copy;
}

/** The argument itself when neither its JSON text nor what the console prints of it holds a registered value. */
function sanitize(value: unknown): unknown {
  if (typeof value === "string") return redactSecrets(value);
  const printed = inspect(value);
  if (value instanceof Error) {
    const texts = [String(value.message), String(value.stack ?? ""), printed];
    return texts.some(findSecretLeak) ? redactedError(value) : value;
  }
  const json = safeStringify(value);
  if (findSecretLeak(json)) return redactSecrets(json);
  return findSecretLeak(printed) ? redactSecrets(printed) : value;
}

function sanitizeSafely(value: unknown): unknown {
  try {
    return sanitize(value);
  } catch {
    // A value whose own code fails while it is being read; the console would fail on it too.
    return "[unprintable]";
  }
}

function write(level: Level, args: unknown[]): void {
  const [first, ...rest] = args.map(sanitizeSafely);
  // With more than one argument the console would take "%d" and the like in the first for a place to fill.
  const opening = typeof first === "string" && rest.length > 0 ? first.replaceAll("%", "%%") : first;
  console[level](...(args.length > 0 ? [opening, ...rest] : []));
}

/** The host's only road to the console. It never fails its caller, and no registered secret passes it. */
export const log = {
  info: (...args: unknown[]): void => write("info", args),
  warn: (...args: unknown[]): void => write("warn", args),
  error: (...args: unknown[]): void => write("error", args),
  debug: (...args: unknown[]): void => write("debug", args),
};
