import { Icon, isComposingKeyEvent, OverlayLayer } from "@core";
import { Search } from "lucide-react";
import { type KeyboardEvent, useState } from "react";
import { useListedPlaces } from "./listed-places";
import { PaletteFoot } from "./palette-foot";
import type { PaletteItem } from "./palette-item";
import { channelItems } from "./palette-items";
import { PaletteList } from "./palette-list";
import { paletteResults } from "./palette-score";
import { SearchAppsResults } from "./search-apps-results";
import { useSelectedRow } from "./use-selected-row";

export interface PaletteProps {
  items: readonly PaletteItem[];
  onClose: () => void;
}

/** The search of the classic look: pages, commands and channels in one list. */
export function ClassicPalette({ items, onClose }: PaletteProps) {
  const [query, setQuery] = useState("");
  const channels = channelItems(useListedPlaces());
  const results = paletteResults([...items, ...channels], query);
  const run = (item: PaletteItem) => {
    onClose();
    item.run();
  };
  const { selectBest, onKey, field, list } = useSelectedRow({
    rows: results,
    run,
    listId: "cp-listbox",
    rowId: "cp-opt-",
  });

  const onKeyDown = (event: KeyboardEvent) => {
    if (isComposingKeyEvent(event.nativeEvent)) return;
    if (event.key === "Tab") event.preventDefault();
    else onKey(event);
  };
  return (
    <OverlayLayer
      kind="modal"
      label="Command palette"
      className="palette"
      scrimClassName="palette-scrim"
      onClose={onClose}
    >
      <div className="palette-input">
        <Icon icon={Search} className="mark" />
        <input
          {...field}
          value={query}
          placeholder="Jump to a page or channel…"
          aria-label="Command palette"
          onChange={(event) => {
            setQuery(event.target.value);
            selectBest();
          }}
          onKeyDown={onKeyDown}
        />
        <kbd>Esc</kbd>
      </div>
      {results.length === 0 && <p className="palette-blank">No matches</p>}
      <PaletteList {...list}>
        {({ icon, label, hint }) => (
          <>
            <Icon icon={icon} className="mark" />
            <span className="cut">{label}</span>
            <span className="meta cut">{hint}</span>
          </>
        )}
      </PaletteList>
      <div data-testid="command-palette-apps">
        <SearchAppsResults query={query} onEscape={onClose} />
      </div>
      <PaletteFoot
        keys={[
          ["↑↓", "navigate"],
          ["↵", "open"],
          ["⌘/Ctrl K", "toggle"],
        ]}
      />
    </OverlayLayer>
  );
}
