/*
 * Picks the component that draws a parsed block by its type. RichBlockView first weighs the
 * block's source and shows it as plain text if wrapping it would keep the browser busy too long;
 * otherwise the props go unchanged to the component found in VIEWS. The small components here
 * translate attributes and elements, which are all strings from the agent, into the props of more
 * general ones. Clicks and submitted values go back through onAction.
 */
import { cutText, stripControlChars, wrappingEffort } from "@core";
import { type ComponentType, memo } from "react";
import { PlainText } from "../text/plain-text";
import type { BlockAction } from "./block-action";
import { CardsBlock } from "./cards-block";
import { FormBlock } from "./form-block";
import type { RichBlock } from "./parse-rich-blocks";
import { RichBlockAlert } from "./rich-block-alert";
import { RichBlockButton } from "./rich-block-button";
import "./rich-blocks.css";
import { SimpleTable } from "./rich-block-table";
import { StepList } from "./step-list";
import type { BlockTone } from "./tones";

export interface RichBlockViewProps {
  block: RichBlock;
  messageId?: string;
  onAction?: BlockAction;
  /** Without the "Save for later" of cards. */
  hideSaveOverlay?: boolean;
}

/**
 * Elements of other types yield false, which React does not draw. Without onAction every button is
 * disabled, and a click on a button without an action name reports nothing.
 */
function ButtonsBlock({ block, onAction }: RichBlockViewProps) {
  return (
    <div className="block block-buttons" data-direction={block.attributes.style === "vertical" ? "column" : "row"}>
      {block.elements.map(({ type, attributes, params = {} }, index) => {
        const { label, action, variant, size, disabled } = attributes;
        return (
          type === "button" && (
            <RichBlockButton
              key={index}
              variant={variant}
              size={size}
              disabled={disabled === "true" || !onAction}
              onClick={() => action && onAction?.(action, params)}
            >
              {label}
            </RichBlockButton>
          )
        );
      })}
    </div>
  );
}

/**
 * A variant that is missing here gives undefined, so the default tone of RichBlockAlert, info,
 * applies.
 */
const ALERT_TONES: ReadonlyMap<string | undefined, BlockTone> = new Map([
  ["error", "danger"],
  ["success", "success"],
  ["warning", "warning"],
]);

/**
 * The message attribute is shown only if the block has no elements.
 */
const AlertBlock = ({ block: { attributes, elements } }: RichBlockViewProps) => (
  <RichBlockAlert compact tone={ALERT_TONES.get(attributes.variant)} title={attributes.title} className="block">
    {elements.length === 0 ? attributes.message : null}
  </RichBlockAlert>
);

/**
 * The status goes on unchecked, because StepList itself turns an unknown one into pending.
 */
const ProgressBlock = ({ block: { elements } }: RichBlockViewProps) => (
  <StepList
    steps={elements
      .filter(({ type }) => type === "option")
      .map(({ attributes: { label = "", status } }) => ({ label, status }))}
  />
);

const MAX_COLUMNS = 12;
/**
 * As high as the parser's MAX_ELEMENTS, so raising this one alone gives no longer tables.
 */
const MAX_ROWS = 50;

const clean = (text: string) => cutText(stripControlChars(text), 200);
/**
 * Cuts to twelve cells before cleaning, so surplus cells cost no work. An empty text still gives
 * one empty cell.
 */
const splitCells = (cells: string) => cells.split("|").slice(0, MAX_COLUMNS).map(clean);

function TableBlock({ block: { attributes, elements } }: RichBlockViewProps) {
  // The check is needed because splitting "" would give one empty header instead of none.
  const headers = attributes.columns ? splitCells(attributes.columns) : [];
  const rows = elements
    .filter(({ type }) => type === "row")
    .slice(0, MAX_ROWS)
    .map((row) => splitCells(row.attributes.cells ?? ""));
  // A title alone draws nothing.
  if (headers.length === 0 && rows.length === 0) return null;
  return <SimpleTable title={attributes.title && clean(attributes.title)} headers={headers} rows={rows} />;
}

/**
 * A Map has no inherited keys, so a type such as "constructor" finds no component, as it would in
 * a plain object.
 */
const VIEWS: ReadonlyMap<string, ComponentType<RichBlockViewProps>> = new Map<
  string,
  ComponentType<RichBlockViewProps>
>([
  ["cards", CardsBlock],
  ["buttons", ButtonsBlock],
  ["form", FormBlock],
  ["alert", AlertBlock],
  ["progress", ProgressBlock],
  ["table", TableBlock],
]);

/** In letters; their squares count for the browser. */
const LONGEST_WORD = 2000;

/** A block as its type draws it; a type that nothing draws shows nothing. */
export const RichBlockView = memo(function RichBlockView(props: RichBlockViewProps) {
  const { type, source = "" } = props.block;
  const View = VIEWS.get(type);
  // The limit is 2000 squared, 4,000,000. The type is checked first, so a block that nothing draws
  // stays hidden however long it is.
  if (View && wrappingEffort(source) > LONGEST_WORD ** 2) return <PlainText text={source} />;
  return View ? <View {...props} /> : null;
});
