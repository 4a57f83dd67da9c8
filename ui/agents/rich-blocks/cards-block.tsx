/*
 * Shows a block's cards in a grid or, for the horizontal layout, in a row. Each card reports its
 * own action and a "save" through the one `onAction`; without that handler the cards are plain
 * text with no buttons. The attributes arrive as strings and are read here with fallbacks.
 */
import { Clamp, IconButton, mergeClassNames } from "@core";
import { Bookmark } from "lucide-react";
import type { BlockAction } from "./block-action";
import type { BlockElement, RichBlock } from "./parse-rich-blocks";
import { ToneTag } from "./tone-tag";
import type { BlockTone } from "./tones";

/**
 * The keys are lower case because the badge is lowered before the lookup. Any other word gets no
 * tone.
 */
const BADGE_TONES: ReadonlyMap<string, BlockTone> = new Map([
  ["available", "success"],
  ["taken", "danger"],
  ["pending", "warning"],
  ["new", "info"],
]);

const MAX_COLUMNS = 4;

/**
 * Between 1 and 4, and 2 where there is no usable number: "9" gives 4, "-3" gives 1, while "0",
 * "abc" and a missing value give 2.
 */
const columnsOf = (cols = ""): number => Math.max(1, Math.min(MAX_COLUMNS, Number.parseInt(cols, 10) || 2));

export interface CardsBlockProps {
  block: RichBlock;
  onAction?: BlockAction;
  hideSaveOverlay?: boolean;
}

/**
 * Elements that are not cards are skipped. The index serves as key, so a card is known by its
 * place in the block.
 */
export function CardsBlock({ block, onAction, hideSaveOverlay }: CardsBlockProps) {
  const { title, layout, cols } = block.attributes;
  const isRow = layout === "horizontal";
  return (
    <div className="block">
      {title && <div className="block-title">{title}</div>}
      <div className={isRow ? "block-cards row-wise scroll" : "block-cards"} style={{ "--cols": columnsOf(cols) }}>
        {block.elements.map(
          (element, index) =>
            element.type === "card" && (
              <BlockCard key={index} card={element} onAction={onAction} hideSaveOverlay={hideSaveOverlay} />
            ),
        )}
      </div>
    </div>
  );
}

interface BlockCardProps extends Omit<CardsBlockProps, "block"> {
  card: BlockElement;
}

function BlockCard({ card: { attributes, params = {} }, onAction, hideSaveOverlay }: BlockCardProps) {
  const { title, subtitle, badge, action, icon } = attributes;
  // Only the exact string "true" disables a card; "false" or an empty value does not.
  const disabled = attributes.disabled === "true";
  const word = badge?.toLowerCase() ?? "";
  // Made once for both bodies below, the button and the plain one. A "premium" badge stands out by
  // its weight, as it has no tone in the map.
  const content = (
    <>
      {icon && <span className="block-card-icon">{icon}</span>}
      <span className="grow">
        <Clamp className="strong">{title}</Clamp>
        {subtitle && <Clamp className="meta">{subtitle}</Clamp>}
      </span>
      {badge && (
        <ToneTag shape="pill" tone={BADGE_TONES.get(word)} className={word === "premium" ? "strong" : undefined}>
          {badge}
        </ToneTag>
      )}
    </>
  );
  // The card can be pressed if it has an action, a handler and is not disabled. The save button is
  // a sibling of the body, since HTML allows no button inside another, and it stays on a disabled
  // card too.
  return (
    <div className={mergeClassNames("block-card", disabled && "disabled")}>
      {action && onAction && !disabled ? (
        <button type="button" className="block-card-body" onClick={() => onAction(action, params)}>
          {content}
        </button>
      ) : (
        <div className="block-card-body">{content}</div>
      )}
      {onAction && !hideSaveOverlay && (
        <IconButton
          icon={Bookmark}
          label="Save for later"
          size="sm"
          className="block-card-save"
          onClick={() => onAction("save", { d: title, subtitle, badge })}
        />
      )}
    </div>
  );
}
