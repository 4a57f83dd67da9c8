import { plainText, recordOf } from "@core";
import { isEmptyCellValue } from "./cell-value";
import type { ListColumn, ListItem } from "./list-record";

/** How the cells of a column are filled by an agent. */
export interface AiColumnOptions {
  /** Names other columns as `{{Column Name}}`. */
  promptTemplate: string;
  agentSlug: string;
  agentName?: string;
  model?: string;
  outputType: "text";
}

export interface AiCellValue {
  result: string;
  status: "done";
  ranAt: number;
  ms: number;
  estTokens: number;
  model?: string;
}

/** Null for another column and for one that names neither an agent nor a prompt. */
export function aiColumnOptions({ type, options }: ListColumn): AiColumnOptions | null {
  const { promptTemplate, agentSlug, agentName, model } = type === "ai" ? recordOf(options) : {};
  if (typeof promptTemplate !== "string" || typeof agentSlug !== "string" || !promptTemplate || !agentSlug) return null;
  return {
    promptTemplate,
    agentSlug,
    ...(typeof agentName === "string" && { agentName }),
    ...(typeof model === "string" && model && { model }),
    outputType: "text",
  };
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** What the agent wrote into a cell. */
export function aiCellText(value: unknown): string {
  if (typeof value === "string") return value;
  return isRecord(value) ? plainText(value["result"]) : "";
}

/** Rough: nobody is billed by it. */
export const estimateTokens = (text: string): number => Math.ceil(text.length / 4);

function promptValue(value: unknown, { type }: ListColumn): string {
  if (type === "ai") return aiCellText(value);
  if (isEmptyCellValue(value)) return "";
  if (Array.isArray(value)) return value.map(plainText).join(", ");
  return isRecord(value) ? plainText(value["label"] ?? value["url"]) : plainText(value);
}

/** The prompt for one item. A name that no column has stands for nothing. */
export function renderPromptTemplate(template: string, item: ListItem, columns: readonly ListColumn[]): string {
  return template.replace(/\{\{([^{}]+)\}\}/g, (_, name: string) => {
    const wanted = name.trim().toLowerCase();
    const column = columns.find((known) => known.name.trim().toLowerCase() === wanted);
    return column ? promptValue(item.fieldValues[column.id], column) : "";
  });
}
