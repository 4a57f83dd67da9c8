/*
 * Turns two DevTools runtime events, a console call and a thrown exception, into the same shape of
 * entry: a numeric level, one message string and a line counted from 1.
 */
import type { Protocol } from "puppeteer-core";
import type { ConsoleEntry } from "../types";

/**
 * Types without an entry here, such as "log", get level 1.
 */
const LEVELS: { [type: string]: number } = { debug: 0, warning: 2, error: 3, assert: 3 };

function words(value: Protocol.Runtime.RemoteObject): string {
  return value.value === undefined ? (value.description ?? value.type) : String(value.value);
}

export function consoleEntry({ type, args, stackTrace }: Protocol.Runtime.ConsoleAPICalledEvent): ConsoleEntry {
  // Without a stack trace the line becomes -1 + 1 = 0 and the source an empty string.
  const place = stackTrace?.callFrames[0];
  return {
    level: LEVELS[type] ?? 1,
    message: args.map(words).join(" "),
    line: (place?.lineNumber ?? -1) + 1,
    source: place?.url ?? "",
  };
}

export function exceptionEntry({ exceptionDetails }: Protocol.Runtime.ExceptionThrownEvent): ConsoleEntry {
  const { text, exception, lineNumber, url } = exceptionDetails;
  return {
    level: 3,
    message: `${text} ${exception?.description ?? ""}`.trim(),
    line: lineNumber + 1,
    source: url ?? "",
  };
}
