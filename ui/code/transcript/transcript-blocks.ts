import type { CodeToolItem, CodeTranscriptItem } from "../session/session-state";

type ItemOf<Kind> = Extract<CodeTranscriptItem, { kind: Kind }>;

/** What stands together on the page. Blocks only grow at their end, so that what is shown already stays as it is. */
export type TranscriptBlock =
  | { kind: "user"; key: string; item: ItemOf<"user"> }
  /** `begins`: the first words since the last prompt. */
  | { kind: "assistant"; key: string; item: ItemOf<"assistant">; begins: boolean; isLatest: boolean }
  | { kind: "calls"; key: string; items: CodeToolItem[]; isLatest: boolean }
  | { kind: "turn-end"; key: string; item: ItemOf<"turn-end"> };

export function transcriptBlocks(items: readonly CodeTranscriptItem[]): TranscriptBlock[] {
  const blocks: TranscriptBlock[] = [];
  const lastPrompt = items.findLastIndex(({ kind }) => kind === "user");
  let hasSpoken = false;
  for (const [at, item] of items.entries()) {
    const isLatest = at > lastPrompt;
    const last = blocks.at(-1);
    if (item.kind === "user") hasSpoken = false;
    if (item.kind === "tool") {
      if (last?.kind === "calls") last.items.push(item);
      else blocks.push({ kind: "calls", key: item.key, items: [item], isLatest });
    } else if (item.kind === "assistant") {
      blocks.push({ kind: item.kind, key: item.key, item, begins: !hasSpoken, isLatest });
      hasSpoken = true;
    } else if (item.kind === "user") blocks.push({ kind: item.kind, key: item.key, item });
    else blocks.push({ kind: item.kind, key: item.key, item });
  }
  return blocks;
}
