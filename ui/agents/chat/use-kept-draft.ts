import { isMadeHere, localStore, noteConversationKnown, readStoredJson } from "@core";
import { useEffect } from "react";
import { readAskUserReply } from "../ask-user";
import type { ChatAttachment } from "../attachments";
import {
  type ChatThread,
  isBegun,
  messageText,
  NO_DRAFT,
  type SentAttachment,
  type ThreadDraft,
  type ThreadMessage,
} from "../chat-thread";
import { fetchConversationRows, threadMessages } from "./conversation-history";

const DRAFT = "qor:chat-draft:";
const DRAFT_FILES = "qor:chat-draft-files:";
const SENT = "qor:chat-sent:";

interface Unheard {
  text: string;
  files: readonly SentAttachment[];
  /** The conversation in which it was sent, for what is kept where the next new chat finds it. */
  sentIn: string | null;
  /** It was among so many that were sent last. */
  among: number;
}

const unheardIn = (thread: ChatThread, sentIn: string | null): Unheard[] =>
  thread.unheard().flatMap(([question]) => {
    const text = messageText(question);
    // Its card asks again.
    if (readAskUserReply(text)) return [];
    const { messages } = thread.state.getState();
    const at = messages.indexOf(question);
    // An older version is shown in place of one that is not there.
    const among = at < 0 ? 1 : messages.slice(at).filter(({ role }) => role === "user").length;
    return [{ text, files: question.attachments ?? [], sentIn, among }];
  });

interface ChatPlace {
  /** The agent, and the project in which it works. */
  agent: string;
  conversationId: string | null;
}

/** Where each thread's texts belong. A thread that was left goes on until its turn has ended. */
const places = new WeakMap<ChatThread, ChatPlace>();
/** Under which names they were kept last, and whose texts are there. */
const names = new WeakMap<ChatThread, string>();
const owners = new Map<string, WeakRef<ChatThread>>();
const ownerOf = (name: string) => owners.get(name)?.deref();

const isKnown = ({ state }: ChatThread) =>
  state.getState().messages.some((message) => message.stored || (message.role === "assistant" && isBegun(message)));

/** Nobody finds a conversation again that the engine doesn't know: until then its texts are the next new chat's. */
function nameFor(thread: ChatThread, { agent, conversationId }: ChatPlace): string {
  const isNew = conversationId && !isKnown(thread) && isMadeHere(conversationId);
  return `${agent}/${(!isNew && conversationId) || ""}`;
}

/** The engine has these files already, so that their ids are enough. */
const filesToKeep = (files: readonly SentAttachment[]) =>
  files.map(({ id, name, mimeType, sizeBytes }) => ({ id, name, mimeType, sizeBytes }));

const attachmentsOf = (files: readonly SentAttachment[]): ChatAttachment[] =>
  files.map((file) => ({ ...file, key: file.id, content: "", uploading: false }));

const writeList = (name: string, list: readonly object[]) =>
  localStore.set(name, list.length ? JSON.stringify(list) : null);

function readList<Kept>(name: string): Kept[] {
  const kept = readStoredJson(name);
  return Array.isArray(kept) ? kept : [];
}

function readSent(name: string): Unheard[] {
  const kept = readList<Unheard>(SENT + name);
  const written = localStore.get(SENT + name);
  // Older versions wrote the text alone.
  return kept.length || !written ? kept : [{ text: written, files: [], sentIn: null, among: 1 }];
}

function write(name: string, draft: ThreadDraft, sent: readonly Unheard[]): void {
  localStore.set(DRAFT + name, draft.text || null);
  // One that is still on its way is kept once it has arrived.
  writeList(DRAFT_FILES + name, filesToKeep(draft.files.filter(({ id }) => id)));
  writeList(
    SENT + name,
    sent.map((one) => ({ ...one, files: filesToKeep(one.files) })),
  );
}

/** The thread's texts are kept under this name from now on, and no more under another one. */
function settle(thread: ChatThread, name: string): void {
  const before = names.get(thread);
  if (before !== undefined && before !== name && ownerOf(before) === thread) write(before, NO_DRAFT, []);
  names.set(thread, name);
  if (ownerOf(name) !== thread) owners.set(name, new WeakRef(thread));
}

/** Where questions of new chats stay that are still on their way when the next chat with the agent takes the place. */
const asideOf = (thread: ChatThread) => {
  const agent = places.get(thread)?.agent;
  return agent === undefined ? [] : [1, 2, 3].map((at) => `${agent}/left-${at}`);
};
/** With each agent, the chat that was opened last. */
const latest = new Map<string, WeakRef<ChatThread>>();

function stepAside(thread: ChatThread): void {
  const all = asideOf(thread);
  const free = all.find((one) => !localStore.get(SENT + one)) ?? all[0];
  if (free === undefined) return;
  settle(thread, free);
  keepAside(thread, free);
}

const isWritten = ({ draft }: ChatThread) => Boolean(draft.getState().text || draft.getState().files.length);

/** A question that was lost comes back into the chat that has taken the place, if nothing is written there yet. */
function keepAside(thread: ChatThread, aside: string): void {
  const place = places.get(thread);
  if (!place || ownerOf(aside) !== thread) return;
  const sent = unheardIn(thread, place.conversationId);
  write(aside, NO_DRAFT, sent);
  const next = latest.get(place.agent)?.deref();
  const name = next && names.get(next);
  if (!sent.length || thread.isRunning || !name || next === thread || next.isRunning || isWritten(next)) return;
  bringBack(next, name);
}

function keep(thread: ChatThread): void {
  const place = places.get(thread);
  if (!place) return;
  if (place.conversationId && isKnown(thread)) noteConversationKnown(place.conversationId);
  const name = nameFor(thread, place);
  const aside = name.endsWith("/") && asideOf(thread).find((one) => one === names.get(thread));
  if (aside) {
    keepAside(thread, aside);
    return;
  }
  // Another chat stands there by now.
  if (names.get(thread) === name && ownerOf(name) !== thread) return;
  settle(thread, name);
  write(name, thread.draft.getState(), unheardIn(thread, place.conversationId));
}

const isHeard = (messages: readonly ThreadMessage[], { text, among }: Unheard) =>
  messages
    .filter(({ role }) => role === "user")
    .slice(-among)
    .some((message) => message.stored && messageText(message).trim() === text.trim());

/** What was sent comes back into the box, unless the engine has it: then only the beginning of its answer was lost. */
function bringBack(thread: ChatThread, name: string): void {
  const sender = ownerOf(name);
  const isSending = sender?.isRunning === true;
  const draft = localStore.get(DRAFT + name);
  if (isSending && names.get(sender) === name) stepAside(sender);
  settle(thread, name);
  const { messages } = thread.state.getState();
  const lost = [...asideOf(thread), name].flatMap((place) => {
    // A chat's own questions stand in it.
    if (place === name ? isSending || sender === thread : ownerOf(place)?.isRunning) return [];
    const sent = readSent(place);
    if (place !== name && sent.length) {
      owners.delete(place);
      write(place, NO_DRAFT, []);
    }
    return sent.filter((one) => !isHeard(messages, one)).map((one) => ({ ...one, files: attachmentsOf(one.files) }));
  });
  let shown = [...lost.map(({ text }) => text), draft].filter(Boolean);
  const files = [...lost.flatMap(({ files }) => files), ...attachmentsOf(readList(DRAFT_FILES + name))];
  if (sender && sender !== thread && !isSending) {
    files.push(...sender.draft.getState().files.filter(({ uploading }) => uploading));
    sender.successor = thread;
  }
  thread.draft.setState({ text: shown.join("\n\n"), files });
  for (const one of lost) {
    const { text, files, sentIn } = one;
    const look = (stored: readonly ThreadMessage[]) => {
      if (!isHeard(stored, one) || thread.draft.getState().text !== shown.join("\n\n")) return;
      shown = shown.filter((other) => other !== text);
      thread.setDraft(shown.join("\n\n"));
      thread.changeFiles((all) => all.filter((file) => !files.includes(file)));
    };
    if (sentIn && sentIn !== places.get(thread)?.conversationId)
      void fetchConversationRows(sentIn).then((rows) => look(threadMessages(rows ?? [])));
    else if (messages.length === 0) {
      // Without a connection the conversation comes later.
      const stop = thread.state.subscribe((state) => {
        if (state.messages.length === 0) return;
        stop();
        look(state.messages);
      });
    }
  }
}

/** Keeps what is written to an agent over other chats and another start of the program, until the agent has it. */
export function useKeptDraft(
  thread: ChatThread,
  agent: string,
  projectId: string | null,
  conversationId: string | null,
  isAdopted: boolean,
) {
  useEffect(() => {
    const isFirst = !places.has(thread);
    const place = { agent: `${agent}/${projectId ?? ""}`, conversationId };
    places.set(thread, place);
    latest.set(place.agent, new WeakRef(thread));
    if (isFirst) {
      thread.draft.subscribe(() => keep(thread));
      thread.state.subscribe(() => keep(thread));
    }
    // What was just written counts, also when the chat has become another conversation meanwhile.
    if (isWritten(thread) || thread.isRunning) keep(thread);
    else bringBack(thread, nameFor(thread, place));
    // The conversation may have come before the new chat whose place it takes was on screen.
    if (isFirst && isAdopted && !isWritten(thread) && !thread.isRunning)
      bringBack(thread, nameFor(thread, { ...place, conversationId: null }));
  }, [thread, agent, projectId, conversationId, isAdopted]);
}
