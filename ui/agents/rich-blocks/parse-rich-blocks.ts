/*
 * Finds blocks in a message text, swaps them for placeholders and returns them as data.
 * parseRichBlocks gives cutElements a callback that reads the opening tag at a found position,
 * looks for the closing mark and answers where the piece ends and what replaces it. Attributes and
 * elements are then read from the tag and the body by regular expressions. What cannot be read is
 * left out or left in the text instead of throwing.
 */
import { pickScalarFields, type Scalar } from "@core";
import { appSlot } from "../app-slot";
import { cutElements } from "../cut-elements";

export type BlockElementType = "card" | "button" | "input" | "select" | "option" | "row";

export interface BlockElement {
  type: BlockElementType;
  attributes: Readonly<Record<string, string>>;
  params?: Record<string, Scalar>;
}

/** A small interactive piece that an agent wrote into its message. */
export interface RichBlock {
  /** Unique within one message. */
  id: string;
  type: string;
  attributes: Readonly<Record<string, string>>;
  elements: readonly BlockElement[];
  /** As the agent wrote it. */
  source?: string;
}

const MAX_TEXT = 500_000;
const MAX_BLOCKS = 20;
const MAX_ELEMENTS = 50;
const CLOSING = "[/block]";

/**
 * Sticky, so a match must begin exactly at lastIndex, and afterwards lastIndex is where the body
 * begins. One line break after the tag belongs to the tag.
 */
const OPENING_TAG = /\[block:(\w+)((?:\s+[\w-]+="[^"]*")*)\](?:\r?\n)?/y;
/**
 * Needs a blank after the word, so [card] without attributes is not an element, while either kind
 * of quote is accepted.
 */
const ELEMENT = /\[(\w+)\s+((?:[\w-]+=(?:"[^"]*"|'[^']*')\s*)*)\]/g;
const ATTRIBUTE = /([\w-]+)=(?:"([^"]*)"|'([^']*)')/g;

const ELEMENT_TYPES: readonly BlockElementType[] = ["card", "button", "input", "select", "option", "row"];
const BLOCK_TYPES: ReadonlySet<string> = new Set(["cards", "buttons", "form", "progress", "alert", "table"]);
const isAllowedBlockType = (type: string) => BLOCK_TYPES.has(type) || appSlot.parts?.bringsBlockType(type) === true;

const readAttributes = (text: string): Record<string, string> =>
  Object.fromEntries(
    Array.from(text.matchAll(ATTRIBUTE), ([, name = "", double, single = ""]) => [name, double ?? single]),
  );

/**
 * Broken JSON costs the element its params, not its place in the block.
 */
function readParams(json: string | undefined): Record<string, Scalar> | undefined {
  if (json === undefined) return undefined;
  try {
    return pickScalarFields(JSON.parse(json));
  } catch {
    return undefined;
  }
}

function readElements(body: string): BlockElement[] {
  const elements: BlockElement[] = [];
  for (const [, word, attributeText = ""] of body.matchAll(ELEMENT)) {
    const type = ELEMENT_TYPES.find((known) => known === word);
    // Unknown words are skipped before the count, so they use up none of MAX_ELEMENTS.
    if (!type) continue;
    const { params, ...attributes } = readAttributes(attributeText);
    elements.push({ type, attributes, params: readParams(params) });
    if (elements.length === MAX_ELEMENTS) break;
  }
  return elements;
}

const ownLine = (id: string) => `\n[block:${id}]\n`;

/** Takes the blocks out of a message text and leaves a placeholder for each. */
export function parseRichBlocks(
  text: string,
  placeholder: (id: string) => string = ownLine,
): { content: string; blocks: RichBlock[] } {
  const blocks: RichBlock[] = [];
  // A text over the limit comes back whole, with no blocks taken out.
  if (typeof text !== "string" || text.length > MAX_TEXT) return { content: text, blocks };
  const content = cutElements(text, "[block:", (start) => {
    OPENING_TAG.lastIndex = start;
    const tag = OPENING_TAG.exec(text);
    if (!tag) return null;
    const bodyStart = OPENING_TAG.lastIndex;
    const bodyEnd = text.indexOf(CLOSING, bodyStart);
    // If no closing mark follows here, none follows a later opening either, so the search can end.
    // A full list ends it too, and the remaining blocks stay in the text as written.
    if (bodyEnd === -1 || blocks.length === MAX_BLOCKS) return "stop";
    const end = bodyEnd + CLOSING.length;
    const [, type = "", attributes = ""] = tag;
    // Without a replacement the piece stays as it was written, and it uses up no id.
    if (!isAllowedBlockType(type)) return { end };
    const id = `block-${blocks.length}`;
    blocks.push({
      id,
      type,
      attributes: readAttributes(attributes),
      elements: readElements(text.slice(bodyStart, bodyEnd)),
      source: text.slice(start, end),
    });
    return { end, replacement: placeholder(id) };
  });
  return { content, blocks };
}
