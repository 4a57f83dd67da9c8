/*
 * Shows the items of a list as cards, each with its title, its facts and, where one can be had, a
 * picture. The first link column supplies the pictures; without such a column the cards are drawn
 * with none. Items come from useListItems, and useShownPart limits how many cards are drawn at a
 * time, with its end element placed after the last one.
 */
import { Bones, EmptyState, ListStates, LoadedImage, safeImageUrl, useShownPart } from "@core";
import { LayoutGrid } from "lucide-react";
import { useState } from "react";
import { factColumns, ItemFacts } from "../board/item-facts";
import { ByAgent } from "../cells";
import { useListItems } from "../items";
import type { ListViewProps } from "../list-view-props";
import { isByAgent, isImageUrl, itemTitle, type ListItem, linkValueUrl } from "../record";
import "./gallery.css";

/** A list as cards with pictures. */
export function ListGalleryView({ channelSlug, list, columns, members }: ListViewProps) {
  const { items, loaded } = useListItems({ channelSlug, listId: list.id });
  // Only the first link column is considered. An item whose link there is no image gets no
  // picture, even if a later link column holds one.
  const column = columns.find(({ type }) => type === "link");
  const facts = factColumns(columns, column);
  const { shown, end } = useShownPart(items.length);
  return (
    <ListStates
      loaded={loaded}
      isEmpty={items.length === 0}
      empty={<EmptyState icon={LayoutGrid}>No items yet. Add items to see them as cards.</EmptyState>}
      bones={<Bones label="Loading items..." />}
    >
      <div className="scroll">
        <div className="list-plates">
          {items.slice(0, shown).map((item) => (
            <article key={item.id} className="list-plate">
              {column && <Picture item={item} columnId={column.id} />}
              <h3 className="list-card-name">
                {itemTitle(item, columns)}
                {isByAgent(item) && <ByAgent />}
              </h3>
              <ItemFacts item={item} columns={facts} members={members} />
            </article>
          ))}
          {end}
        </div>
      </div>
    </ListStates>
  );
}

function Picture({ item, columnId }: { item: ListItem; columnId: string }) {
  // Holds the address that failed rather than a plain flag, so that a link changed to another
  // address is tried afresh without any reset.
  const [broken, setBroken] = useState<string | null>(null);
  const url = linkValueUrl(item.fieldValues[columnId]);
  // The link has to look like an image before safeImageUrl is asked for an address; otherwise a
  // link to an ordinary page would be loaded as a picture and fail.
  const address = isImageUrl(url) ? safeImageUrl(url) : null;
  return address && address !== broken ? (
    <LoadedImage src={address} alt="" loading="lazy" referrerPolicy="no-referrer" onError={() => setBroken(address)} />
  ) : null;
}
