import { readStoredJson, recordOf, writeStoredJson } from "@core";
import type { TextDraft } from "../frame";
import { type MemoryText, readMemoryText } from "./memory-entry";

/** An entry in its form; without an id it is a new one. */
export interface OpenMemory {
  id: string | null;
  /** As it was when the form was opened. */
  entry: MemoryText;
}

const NEW = "new";
const keyOf = (slug: string) => `memory-drafts:${slug}`;
const draftsOf = (slug: string) => recordOf(readStoredJson(keyOf(slug)));

/** What is written into an entry and not stored yet: it waits while its writer is elsewhere, and outlasts a crash. */
export function memoryDraft(slug: string, { id, entry }: OpenMemory): TextDraft<MemoryText, MemoryText> {
  const key = id ?? NEW;
  return {
    read() {
      const { text, base, sent } = recordOf(draftsOf(slug)[key]);
      const written = readMemoryText(text);
      return written ? { text: written, base: readMemoryText(base) ?? entry, sent: readMemoryText(sent) } : null;
    },
    keep(writing) {
      const { [key]: _, ...others } = draftsOf(slug);
      writeStoredJson(keyOf(slug), writing ? { ...others, [key]: { ...writing, entry } } : others);
    },
  };
}

/** The form in which the user wrote last and which nobody has saved or left. */
export function draftedMemory(slug: string): OpenMemory | null {
  const [key, draft] = Object.entries(draftsOf(slug)).at(-1) ?? [];
  const entry = readMemoryText(recordOf(draft).entry);
  return key && entry ? { id: key === NEW ? null : key, entry } : null;
}
