import { holdsUpWindow } from "@core";
import { type Grammar, grammarOf } from "./code-grammars";
import type { CodeLine, CodeQuestion } from "./read-code";

/** Longer code stays plain: to draw all its words would hold up the page. */
const MAX_LENGTH = 100_000;
/** Grammars can be made to read a short line for ever. Such code stays plain. */
const PATIENCE_MS = 5000;
/** Other code waits no longer than this, and then gets a worker of its own. */
const SLOW_MS = 1000;
/** The host looks after each worker several times a second, which one that nobody needs isn't worth. */
const REST_MS = 300_000;

const after = (ms: number) => new Promise<null>((resolve) => setTimeout(resolve, ms, null));

class CodeReader {
  private readonly worker = new Worker(new URL("./read-code.ts", import.meta.url), { type: "module" });
  private readonly languages = new Set<string>();

  async read(code: string, language: string, load: Grammar): Promise<CodeLine[] | null> {
    const grammar = this.languages.has(language) ? null : (await load()).default;
    this.languages.add(language);
    const answer = new Promise<CodeLine[]>((resolve, reject) => {
      this.worker.onmessage = ({ data }) => resolve(data);
      this.worker.onerror = reject;
    });
    this.worker.postMessage({ code, language, grammar } satisfies CodeQuestion);
    return Promise.race([answer, after(PATIENCE_MS)]);
  }

  end(): void {
    this.worker.terminate();
  }
}

/** It knows the languages that were read before. */
let spare: CodeReader | null = null;
let rest: ReturnType<typeof setTimeout>;
let turn: Promise<unknown> = Promise.resolve();

async function readCode(code: string, language: string, load: Grammar): Promise<CodeLine[] | null> {
  const reader = spare ?? new CodeReader();
  spare = null;
  clearTimeout(rest);
  const lines = await reader.read(code, language, load).catch(() => null);
  if (!lines || spare) reader.end();
  else {
    spare = reader;
    rest = setTimeout(() => {
      spare = null;
      reader.end();
    }, REST_MS);
  }
  return lines;
}

/** The words of each line with their colours; null for what stays plain. Fails when the signal comes before its turn. */
export function colourCode(code: string, language: string, signal: AbortSignal): Promise<CodeLine[] | null> {
  const load = grammarOf(language);
  if (!load || code.length > MAX_LENGTH || holdsUpWindow(code)) return Promise.resolve(null);
  const answer = turn.then(() => {
    signal.throwIfAborted();
    return readCode(code, language, load);
  });
  const isOver = answer.catch(() => null);
  turn = turn.then(() => Promise.race([isOver, after(SLOW_MS)]));
  return answer;
}
