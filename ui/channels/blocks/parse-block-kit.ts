/*
 * Turns an unknown value into typed message blocks, or into null when none is left. parseBlockList
 * walks a list and charges the budget, parseBlock picks the reader for one entry by its type, and
 * a container calls parseBlockList again one level down. A reader answers null for an entry it
 * cannot use, and its caller leaves that entry out and goes on. The one Budget object is changed
 * in place during the walk, so the order of the blocks decides which of them still find room.
 */
import { safeLinkUrl } from "@core";
import { isRecord } from "@shared/is-record";
import {
  BLOCK_KIT_CAPS,
  type BlockButton,
  type BlockField,
  type ContextElement,
  type MessageBlock,
} from "./message-block";
import { parseChart, parseTable } from "./parse-data-block";
import { cutTo, type Fields, tokenOf } from "./read-fields";

const TOP_LEVEL_ENTRIES = 50;

/** Shared by all levels of one message, so that nesting buys nothing. */
interface Budget {
  blocks: number;
  /**
   * Table cells and chart points together; only data that is accepted is charged.
   */
  cells: number;
}

/**
 * Cuts before it reads: of 12 entries with a limit of 10, three bad ones among the first ten leave
 * seven, and the last two do not move up.
 */
function readSome<T>(list: unknown, most: number, read: (entry: Fields) => T | null): T[] {
  if (!Array.isArray(list)) return [];
  return list.slice(0, most).flatMap((entry: unknown) => {
    const value = isRecord(entry) ? read(entry) : null;
    return value === null ? [] : [value];
  });
}

function readField(field: Fields): BlockField | null {
  const k = cutTo(field.k, 80);
  const v = cutTo(field.v, 300);
  return k && v ? { k, v, icon: tokenOf(field.icon) } : null;
}

function readContextElement(element: Fields): ContextElement | null {
  const { type } = element;
  if (type === "sep") return { type };
  const text = cutTo(element.text, type === "status" ? 120 : 300);
  if (!text) return null;
  if (type === "text") return { type, text };
  if (type === "status") return { type, status: tokenOf(element.status) ?? "info", text };
  if (type === "icon-text") return { type, icon: tokenOf(element.icon), tone: tokenOf(element.tone), text };
  // A type that is none of those above gets no address either, and is dropped like a link without
  // a usable one.
  const url = type === "link" ? safeLinkUrl(element.url) : null;
  return url ? { type: "link", url, text } : null;
}

function readButton(element: Fields): BlockButton | null {
  const { type, style } = element;
  const text = cutTo(element.text, 80);
  if (type !== "button" || !text) return null;
  const url = safeLinkUrl(element.url) ?? undefined;
  const copies = element.action === "copy" && typeof element.value === "string";
  if (!url && !copies) return null;
  return {
    type,
    text,
    style: style === "primary" || style === "danger" ? style : undefined,
    icon: tokenOf(element.icon),
    url,
    ...(copies && { action: "copy", value: cutTo(element.value, 2048) }),
  };
}

function parseBlock(block: Fields, depth: number, budget: Budget): MessageBlock | null {
  const takeCells = <T>(data: T | null, cells: (data: T) => number): T | null => {
    // Checked before anything is taken, so the rest never falls below zero: with 100 cells left, a
    // table of 12 rows and 10 columns is dropped, and a later one of 5 by 10 still fits.
    if (!data || cells(data) > budget.cells) return null;
    budget.cells -= cells(data);
    return data;
  };
  switch (block.type) {
    case "header": {
      const text = cutTo(block.text, 300);
      return text ? { type: "header", text, url: safeLinkUrl(block.url) ?? undefined } : null;
    }
    case "section": {
      const text = cutTo(block.text, 3000);
      const fields = readSome(block.fields, 10, readField);
      if (fields.length) return { type: "section", text: text || undefined, fields };
      return text ? { type: "section", text } : null;
    }
    case "context": {
      const elements = readSome(block.elements, 10, readContextElement);
      return elements.length ? { type: "context", elements } : null;
    }
    case "actions": {
      const elements = readSome(block.elements, 6, readButton);
      return elements.length ? { type: "actions", elements } : null;
    }
    case "divider":
      return { type: "divider" };
    case "table":
      return takeCells(parseTable(block), ({ rows, columns }) => rows.length * columns.length);
    case "chart":
      return takeCells(parseChart(block), ({ series }) => series.reduce((sum, { points }) => sum + points.length, 0));
    case "container": {
      const title = cutTo(block.title, 300);
      const children = Array.isArray(block.blocks) ? block.blocks.length : 0;
      // Too many children drop the container whole, in place of being cut as at the top level. The
      // test comes before the descent, so the children of a refused container cost no budget.
      const isTooMuch = depth >= BLOCK_KIT_CAPS.containerDepth || children > BLOCK_KIT_CAPS.containerChildren;
      const blocks = title && !isTooMuch ? parseBlockList(block.blocks, depth + 1, budget) : null;
      return blocks && { type: "container", title, blocks };
    }
    default:
      return null;
  }
}

function parseBlockList(list: unknown, depth: number, budget: Budget): MessageBlock[] | null {
  if (!Array.isArray(list)) return null;
  const blocks: MessageBlock[] = [];
  for (const entry of list.slice(0, depth === 0 ? TOP_LEVEL_ENTRIES : BLOCK_KIT_CAPS.containerChildren)) {
    if (!isRecord(entry)) continue;
    if (budget.blocks <= 0) break;
    // Charged before parsing, so that entries that come to nothing are paid for as well.
    budget.blocks -= 1;
    const block = parseBlock(entry, depth, budget);
    if (block) blocks.push(block);
  }
  // An empty result is null, which also makes a container without usable children disappear.
  return blocks.length ? blocks : null;
}

/**
 * The structured content of a message, checked. Anybody can send it: what is wrong in it is left out, and the work and
 * the drawing stay bounded whatever comes. Null when there is nothing to draw.
 */
export const parseBlockKit = (list: unknown): MessageBlock[] | null =>
  parseBlockList(list, 0, { blocks: BLOCK_KIT_CAPS.totalBlocks, cells: BLOCK_KIT_CAPS.dataCells });
