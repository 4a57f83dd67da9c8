import { asFields, type Fields } from "../wire-values";

/** The last line of a stream that has ended well. */
const END_MARK = "[DONE]";

function parseEvent(block: string): Fields | null {
  const data = block
    .split(/\r?\n/)
    .flatMap((line) => (line.startsWith("data:") ? [line.slice(5).trimStart()] : []))
    .join("\n");
  if (!data || data === END_MARK) return null;
  try {
    return asFields(JSON.parse(data));
  } catch {
    return null;
  }
}

/** The events of a streamed reply. Those that arrive together come together. */
export async function* readEventStream(body: ReadableStream<Uint8Array>): AsyncGenerator<Fields[]> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let rest = "";
  try {
    for (;;) {
      const { done, value } = await reader.read();
      rest += decoder.decode(value, { stream: !done });
      const blocks = rest.split(/\r?\n\r?\n/);
      rest = done ? "" : (blocks.pop() ?? "");
      const events = blocks.map(parseEvent).filter((event) => event !== null);
      if (events.length) yield events;
      if (done) return;
    }
  } finally {
    // A reply ends before its connection does.
    void reader.cancel().catch(() => undefined);
  }
}
