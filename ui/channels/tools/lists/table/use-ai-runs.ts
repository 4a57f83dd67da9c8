/*
 * Runs an AI column's prompt for single items and tracks each run for the screen. A run fills the
 * column's template from the item, asks the agent, and sends the answer to the cell with its
 * timing and a token estimate. The map has an entry while a run is under way or after it failed;
 * success removes it.
 */
import { failureText } from "@core";
import { useCallback, useRef, useState } from "react";
import { askAgentOnce } from "../../../../agents";
import type { AiRunState } from "../cells";
import { sendCell } from "../items";
import {
  type AiCellValue,
  aiColumnOptions,
  estimateTokens,
  type ListColumn,
  type ListItem,
  type ListPlace,
  renderPromptTemplate,
} from "../record";

const TIMEOUT_MS = 60_000;

async function runAiCell(agentSlug: string, prompt: string): Promise<Pick<AiCellValue, "result" | "estTokens">> {
  const result = await askAgentOnce(agentSlug, prompt, TIMEOUT_MS);
  // The estimate covers prompt and answer together.
  return { result, estTokens: estimateTokens(prompt + result) };
}

/** The agent's answer for one item, as it is stored. */
async function askForCell(item: ListItem, column: ListColumn, columns: readonly ListColumn[]): Promise<AiCellValue> {
  const options = aiColumnOptions(column);
  if (!options) throw new Error("AI column is not configured");
  const { promptTemplate, agentSlug, model } = options;
  const start = Date.now();
  const answer = await runAiCell(agentSlug, renderPromptTemplate(promptTemplate, item, columns));
  const ranAt = Date.now();
  // `ranAt` is the end of the run: a start at 1000 and an end at 3500 give `ms` 2500.
  return { ...answer, status: "done", ranAt, ms: ranAt - start, ...(model && { model }) };
}

export type AiRuns = ReadonlyMap<string, AiRunState>;

/**
 * With the column in the key, two AI columns of one item can run side by side.
 */
export const runKey = (item: ListItem, column: ListColumn): string => `${item.id}:${column.id}`;

/** The cells that agents are filling now, and those where that failed. Any number of them at a time. */
export function useAiRuns({ channelSlug, listId }: ListPlace, columns: readonly ListColumn[]) {
  const [runs, setRuns] = useState<AiRuns>(new Map());
  // A ref changes at once, whereas two presses before the next render would both see the old
  // `runs`.
  const running = useRef(new Set<string>());
  const runAiCellForItem = useCallback(
    async (item: ListItem, column: ListColumn) => {
      const key = runKey(item, column);
      // A second press may come before the button is gone.
      if (running.current.has(key)) return;
      running.current.add(key);
      const show = (state: AiRunState | null) =>
        setRuns((before) => {
          // React skips the update if it gets the same object back, so each change needs a new
          // map.
          const now = new Map(before);
          if (state) now.set(key, state);
          else now.delete(key);
          return now;
        });
      show({ status: "running" });
      try {
        const value = await askForCell(item, column, columns);
        await sendCell({ channelSlug, listId }, { itemId: item.id, columnId: column.id }, value);
        show(null);
      } catch (failure) {
        // Covers a failure to store the answer as well as one of the agent. It stays until the
        // cell is run again.
        show({ status: "error", error: failureText(failure, "Run failed") });
      } finally {
        running.current.delete(key);
      }
    },
    [channelSlug, listId, columns],
  );
  return { runs, runAiCellForItem };
}
