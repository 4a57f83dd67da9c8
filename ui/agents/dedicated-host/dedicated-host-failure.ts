/*
 * Turns the error of a failed turn into what the chat shows for it, or into null when it carries
 * none of the codes in FAILURES. The error becomes text, the JSON object is cut out of that text,
 * and its code, reason and message are checked or tidied against the table. lookOf then adds
 * title, tone and the offered actions by code and reason. The code type, the known reasons and the
 * fallback texts all come from FAILURES, so a code added there also needs a case in lookOf.
 */
import { stripControlChars } from "@core";
import { asFields, type Fields, isText } from "../wire-values";

/** Why a turn with an agent on its owner's machine had no reply, by the engine's codes. */
const FAILURES = {
  dedicated_owner_only: {
    reasons: ["not_owner"],
    text: "This teammate runs on its owner's machine; only the owner can chat with it directly.",
  },
  dedicated_host_message_too_long: {
    reasons: ["message_too_long", "host_command_line_limit"],
    text: "This message is too long for this teammate's host. Shorten it or split it into parts.",
  },
  dedicated_host_sign_in_required: { reasons: ["anonymous"], text: "Sign in to chat with this teammate." },
  dedicated_host_offline: {
    reasons: ["no_live_host", "registry_unavailable", "draft", "went_offline", "lost_mid_turn"],
    text: "This teammate's host is offline. Start the host and send the message again.",
  },
  dedicated_host_no_reply: {
    reasons: ["not_picked_up", "still_running", "client_gone"],
    text: "The host has not replied yet.",
  },
  dedicated_host_failed: {
    reasons: ["host_failed", "queue_lapsed", "reply_unreadable"],
    text: "The host could not complete this message.",
  },
} as const;

type FailureCode = keyof typeof FAILURES;

export interface DedicatedHostError {
  code: FailureCode;
  /** "unknown" where the engine's own is not one of the code's. */
  reason: string;
  message: string;
}

export interface DedicatedHostView {
  code: FailureCode;
  kind: "owner_only" | "too_long" | "sign_in" | "offline" | "not_picked_up" | "waiting" | "failed";
  tone: "info" | "error";
  title: string;
  message: string;
  /** What the notice offers, and what the chat does by itself. */
  retry?: boolean;
  startHost?: boolean;
  restoreDraft?: boolean;
  pollForReply?: boolean;
}

const MAX_ERROR = 8000;
const MAX_MESSAGE = 600;

/**
 * Looking at own keys only keeps inherited names such as toString from passing as codes.
 */
const isCode = (value: unknown): value is FailureCode => isText(value) && Object.hasOwn(FAILURES, value);

function errorText(error: unknown): string {
  if (isText(error)) return error;
  if (error instanceof Error) return error.message;
  try {
    // JSON.stringify throws on a circular object, for one; that counts as an error without text,
    // so no failure is read from it.
    return (asFields(error) && JSON.stringify(error)) || "";
  } catch {
    return "";
  }
}

/** The one object that the text holds, whatever stands around it. */
function objectIn(text: string): Fields | null {
  // Cuts from the first opening brace to the last closing one, so HTTP 503: {...} (end) yields the
  // object. Two objects in a row are cut out as one piece, which does not parse and gives null.
  const start = text.indexOf("{");
  const end = text.lastIndexOf("}");
  // A missing closing brace gives -1, which is below any start and so is covered by the last test.
  if (text.length > MAX_ERROR || start === -1 || end < start) return null;
  try {
    return asFields(JSON.parse(text.slice(start, end + 1)));
  } catch {
    return null;
  }
}

function messageOf(code: FailureCode, message: unknown): string {
  const text = isText(message) ? stripControlChars(message).replace(/\s+/g, " ").trim() : "";
  // A message that is empty or begins like JSON is not fit to read, so the code's own text takes
  // its place.
  if (!text || /^[[{]/.test(text)) return FAILURES[code].text;
  // The ellipsis counts towards the limit: 700 characters become 599 and the ellipsis, 600 in all.
  return text.length > MAX_MESSAGE ? `${text.slice(0, MAX_MESSAGE - 1)}…` : text;
}

/**
 * A message set here replaces the one from the error, because dedicatedHostView spreads the look
 * last.
 */
type Look = Omit<DedicatedHostView, "code" | "message"> & { message?: string };

function lookOf(code: FailureCode, reason: string): Look {
  switch (code) {
    case "dedicated_owner_only":
      return { kind: "owner_only", tone: "info", title: "Only the owner can chat here" };
    case "dedicated_host_message_too_long":
      return { kind: "too_long", tone: "info", title: "Message too long for the host", restoreDraft: true };
    case "dedicated_host_sign_in_required":
      return { kind: "sign_in", tone: "info", title: "Sign in required" };
    case "dedicated_host_offline":
      if (reason === "draft") return { kind: "offline", tone: "info", title: "Not active yet" };
      if (reason === "registry_unavailable")
        return { kind: "offline", tone: "error", title: "Host status unavailable", retry: true };
      // Every other reason ends here, unknown included, and offers both starting the host and
      // trying again.
      return { kind: "offline", tone: "error", title: "Host is offline", startHost: true, retry: true };
    case "dedicated_host_no_reply":
      if (reason === "not_picked_up")
        return {
          kind: "not_picked_up",
          tone: "error",
          title: "The host did not pick this up",
          startHost: true,
          retry: true,
        };
      // Any reason but not_picked_up, unknown included, is taken as a turn that still runs. It
      // offers no retry and asks the chat to poll for the reply instead.
      return {
        kind: "waiting",
        tone: "info",
        title: "Still running on the host",
        message: "The reply will appear here when your machine finishes.",
        pollForReply: true,
      };
    case "dedicated_host_failed":
      return { kind: "failed", tone: "error", title: "The host could not finish", retry: true };
  }
}

/** What a failed turn says of the owner's machine; null for every other failure. */
export function parseDedicatedHostError(error: unknown): DedicatedHostError | null {
  const fields = objectIn(errorText(error));
  // The code field is tried first; error counts only when code holds none of the known codes.
  const code = [fields?.["code"], fields?.["error"]].find(isCode);
  if (!fields || !code) return null;
  const reasons: readonly string[] = FAILURES[code].reasons;
  // A reason has to belong to the code it came with: draft is known for dedicated_host_offline but
  // turns into unknown under dedicated_host_failed.
  const reason = reasons.find((known) => known === fields["reason"]) ?? "unknown";
  return { code, reason, message: messageOf(code, fields["message"]) };
}

/** What the user reads of it, and what can be done. */
export const dedicatedHostView = ({ code, reason, message }: DedicatedHostError): DedicatedHostView => ({
  code,
  message,
  ...lookOf(code, reason),
});

export function parseDedicatedHostFailure(error: unknown): DedicatedHostView | null {
  const failure = parseDedicatedHostError(error);
  return failure && dedicatedHostView(failure);
}
