/*
 * Draws one entry of the list as two sibling buttons, one that opens it and one that hands it to
 * an agent. The row keeps no state: the page decides which row is selected and which takes Tab,
 * and handles keys pressed on the main button.
 */
import { Clamp, Icon, IconButton, mergeClassNames, type SavedItem } from "@core";
import { Compass } from "lucide-react";
import type { KeyboardEvent } from "react";
import { clipText } from "../frame";
import { relativeSavedTime } from "./later-texts";
import { SAVED_KIND } from "./saved-kind";

export interface LaterRowProps {
  item: SavedItem;
  selected: boolean;
  /** One row at a time takes Tab. */
  inTabOrder: boolean;
  onOpen: () => void;
  onKeyDown: (event: KeyboardEvent) => void;
  onHandOff: () => void;
}

/**
 * The page finds a row by this id to scroll to it and focus it, so both must build it here.
 */
export const laterRowId = (id: string) => `later-${id}`;

export function LaterRow({ item, selected, inTabOrder, onOpen, onKeyDown, onHandOff }: LaterRowProps) {
  const { label, icon } = SAVED_KIND[item.kind];
  // Both buttons share the value, so Tab reaches the pair in one row and skips the other rows.
  const tabIndex = inTabOrder ? 0 : -1;
  return (
    <li className={mergeClassNames("later-row", selected && "selected")}>
      <button
        type="button"
        id={laterRowId(item.id)}
        className="item act"
        aria-current={selected || undefined}
        tabIndex={tabIndex}
        onClick={onOpen}
        onKeyDown={onKeyDown}
      >
        <span className="mark">
          <Icon icon={icon} />
        </span>
        <span className="item-body">
          <span className="later-source">
            <b className="strong cut">{clipText(item.source.label, 80)}</b>
            <span className="meta">{label}</span>
          </span>
          {item.preview && <Clamp>{clipText(item.preview, 200)}</Clamp>}
          {item.note && <Clamp className="later-said">{`Note: ${clipText(item.note, 160)}`}</Clamp>}
          <span className="meta">Saved {relativeSavedTime(item.savedAt)}</span>
        </span>
      </button>
      <IconButton
        icon={Compass}
        label={`Hand to agent: ${clipText(item.source.label, 60)}`}
        tooltip="Hand to agent"
        tabIndex={tabIndex}
        onClick={onHandOff}
      />
    </li>
  );
}
