import { bridge, changeShared, listOf, numberOf, perUser, recordOf, sanitizeText, sharedQuery, textOf } from "@core";
import type { MailboxRequest } from "@shared/bridge";
import { MAX_BODY_BYTES } from "@shared/mailbox";
import { orRaise } from "../or-raise";

/** What the mailbox service refused, by its kind. */
class MailError extends Error {
  constructor(
    message: string,
    readonly code: string,
  ) {
    super(message);
  }
}

/** Asks the team's mailbox service. The host adds the token, and decides who may read which mailbox. */
async function askMailbox(request: MailboxRequest): Promise<Record<string, unknown>> {
  const answer = await bridge()?.mailboxRest?.(request);
  if (!answer) throw new Error("Open the desktop app to use this tool.");
  if (!answer.ok) {
    if (answer.code === "unauthorized") changeShared(MAIL_TOKEN, "device", () => "rejected");
    throw new MailError(answer.error, answer.code);
  }
  return recordOf(answer.data);
}

export type Folder = "in" | "sent";

export interface Mail {
  id: string;
  from: string;
  to: string;
  subject: string;
  text: string;
  receivedAt: number | null;
  isRead: boolean;
}

export interface MailFolder {
  address: string;
  folder: Folder;
}

/** The host takes answers up to a certain size, so of long letters only the newest come. */
async function askForMails(folder: MailFolder): Promise<Record<string, unknown>> {
  const ask = (limit: number) => askMailbox({ path: "/messages", query: { ...folder, limit } });
  for (const limit of [200, 50]) {
    try {
      return await ask(limit);
    } catch (error) {
      if (!(error instanceof MailError && error.code === "bad-upstream")) throw error;
    }
  }
  return ask(10);
}

const NO_SUBJECT = "(no subject)";
const LONGEST_LETTER = 100_000;
const wordsOf = (value: unknown) => sanitizeText(value, 320);

async function loadMails(folder: MailFolder): Promise<Mail[]> {
  const { messages } = await askForMails(folder);
  return listOf(messages).flatMap((entry): Mail[] => {
    const { id, from, to, subject, text, receivedAt, isRead } = recordOf(entry);
    const known = textOf(id);
    if (!known) return [];
    const at = numberOf(receivedAt);
    return [
      {
        ...{ id: known, from: wordsOf(from), to: wordsOf(to), subject: wordsOf(subject) || NO_SUBJECT },
        ...{ text: sanitizeText(text, LONGEST_LETTER), isRead: isRead === true },
        receivedAt: at !== undefined && Number.isFinite(at) ? at : null,
      },
    ];
  });
}

export const MAILS = sharedQuery("mails", ({ address, folder }: MailFolder) => loadMails({ address, folder }));

export const markRead = (address: string, { id }: Mail) =>
  askMailbox({ method: "POST", path: "/read", body: { address, id } });

export interface Draft {
  to: string;
  subject: string;
  text: string;
}

/** When the letters were first sent whose sending has failed: a late answer says so of one that has arrived. */
const failed = perUser(new Map<string, number>());
/** Whoever sends the same words later means another letter. */
const DOUBTFUL_MS = 60 * 60_000;
/** The service may have another time than this computer. */
const CLOCKS_APART_MS = 60_000;

async function hasArrived(from: string, letter: Draft, sentAt: number): Promise<boolean> {
  const wordsIn = ({ to, subject, text }: Draft) =>
    JSON.stringify([wordsOf(to).toLowerCase(), wordsOf(subject) || NO_SUBJECT, sanitizeText(text, LONGEST_LETTER)]);
  const mails = await loadMails({ address: from, folder: "sent" });
  return mails.some((mail) => wordsIn(mail) === wordsIn(letter) && (mail.receivedAt ?? 0) > sentAt - CLOCKS_APART_MS);
}

const toSend = (from: string, draft: Draft) => ({ from, ...draft, to: draft.to.trim() });

/** Why a letter cannot be sent as it is. */
export function lackOf(from: string, draft: Draft): string | null {
  if (!draft.to.trim()) return "Whom is it for?";
  const tooMany = new TextEncoder().encode(JSON.stringify(toSend(from, draft))).length - MAX_BODY_BYTES;
  return tooMany > 0 ? `The letter is too long by ${tooMany.toLocaleString("en")} characters.` : null;
}

/** The service takes no keys by which it would know a letter again. */
export async function sendMail(from: string, draft: Draft): Promise<void> {
  const letter = toSend(from, draft);
  const name = JSON.stringify(letter);
  const before = failed.get(name) ?? 0;
  const sentAt = Date.now() - before < DOUBTFUL_MS ? before : undefined;
  if (sentAt === undefined || !(await hasArrived(from, letter, sentAt))) {
    failed.set(name, sentAt ?? Date.now());
    await askMailbox({ method: "POST", path: "/internal-send", body: letter });
  }
  failed.delete(name);
}

/** Every mailbox of the team; null for those who may only see their own. */
export const ADDRESSES = sharedQuery("mail addresses", async (_: "all") => {
  try {
    const { addresses } = await askMailbox({ path: "/addresses" });
    return listOf(addresses).flatMap((address) => wordsOf(address) || []);
  } catch (error) {
    if (error instanceof MailError && error.code === "admin-only") return null;
    throw error;
  }
});

export interface SignInCode {
  code: string;
  address: string;
}

export const CODES = sharedQuery("mail codes", async (_: "all") => {
  const { codes } = await askMailbox({ path: "/code" });
  const found = listOf(codes).map((entry): SignInCode => {
    const { code, address } = recordOf(entry);
    return { code: wordsOf(code), address: wordsOf(address) };
  });
  // A letter that came twice brings its code twice.
  return [...new Map(found.map((one) => [`${one.address} ${one.code}`, one])).values()].filter(({ code }) => code);
});

export const addAddress = (localPart: string) =>
  askMailbox({ method: "POST", path: "/mailboxes", body: { localPart } });

type TokenState = "missing" | "set" | "rejected";

/** Whether this device has a token, and whether the service still takes it. */
export const MAIL_TOKEN = sharedQuery("mail token", async (_: "device"): Promise<TokenState> => {
  const status = await bridge()?.mailboxTokenStatus?.();
  return status?.hasToken ? "set" : "missing";
});

/** Null forgets the token of this device. */
export const setMailToken = (token: string | null): Promise<void> =>
  orRaise(bridge()?.mailboxSetToken?.(token === null ? { clear: true } : { token }));
