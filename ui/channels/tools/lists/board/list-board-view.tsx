/*
 * Draws a list's items as cards in lanes, one for each option of the first select column, and lets
 * them be dragged from lane to lane. `boardLanes` sorts the items, `Lane` draws them through
 * `draw`, and a drop writes the lane's value into the item with `setValue`; the changed items then
 * give new lanes. The id of the last moved card is kept, so that the focus can find the card in
 * its new place.
 */
import { Bones, ListStates, mergeClassNames, useKeptFocus, useLatest } from "@core";
import { useDraggable } from "@dnd-kit/core";
import { type ComponentProps, memo, useCallback, useMemo, useState } from "react";
import { CardDrag } from "../../../lanes/card-drag";
import { LIFT_KEY } from "../../../lanes/drag-by-key";
import { Lane } from "../../../lanes/lane";
import { LiftHint } from "../../../lanes/lift-hint";
import { ByAgent } from "../cells";
import { useListItems } from "../items";
import type { ListViewProps } from "../list-view-props";
import { MissingColumn } from "../missing-column";
import { isByAgent, itemTitle, type ListItem, primaryColumn } from "../record";
import { boardLanes } from "./board-lanes";
import { factColumns, ItemFacts, type ItemFactsProps } from "./item-facts";

/** A list as a board: its items in lanes by their first choice. */
export function ListBoardView({ channelSlug, list, columns, members }: ListViewProps) {
  const { items, loaded, setValue } = useListItems({ channelSlug, listId: list.id });
  const column = columns.find(({ type }) => type === "select");
  const lanes = useMemo(() => (column ? boardLanes(items, column) : []), [items, column]);
  const [movedId, setMoved] = useState<string | null>(null);
  // The focus callback below is made once and would otherwise see only the first `movedId`, which
  // is null.
  const moved = useLatest(movedId);
  // A card takes the focus along.
  const region = useKeptFocus<HTMLDivElement>(
    useCallback(
      (around: readonly HTMLElement[]) =>
        moved.current ? around.at(-1)?.querySelector<HTMLElement>(`[data-item="${CSS.escape(moved.current)}"]`) : null,
      [],
    ),
  );
  // `factColumns` makes a new array at every call. Without the memo, `draw` and the props of
  // `BoardCard` would change with every render, and its `memo` would be of no use.
  const facts = useMemo(() => factColumns(columns, column), [columns, column]);
  const nameOf = useCallback(
    (item: ListItem) => {
      // Without a primary column there is no name at all (null); with one that is empty in this
      // item, the name is "Untitled".
      const primary = primaryColumn(columns);
      return primary ? (item.fieldValues[primary.id] ? itemTitle(item, columns) : "Untitled") : null;
    },
    [columns],
  );
  const draw = useCallback(
    (item: ListItem) => <BoardCard item={item} name={nameOf(item)} columns={facts} members={members} />,
    [nameOf, facts, members],
  );
  // Stands below the hooks, since React needs them to run in the same order whether or not there
  // is a column.
  if (!column) {
    return (
      <MissingColumn>
        Board view requires a <b>Select</b> column to group items.
        <br />
        Add a Select column (e.g., Status) to use this view.
      </MissingColumn>
    );
  }

  const itemOf = (id: string) => items.find((item) => item.id === id);
  const laneOf = (id: string) => lanes.find((lane) => lane.id === id);
  const drop = (itemId: string, laneId: string) => {
    // The item or its lane may have gone during the drag; then nothing is written.
    const lane = laneOf(laneId);
    if (!lane || !itemOf(itemId)) return;
    setMoved(itemId);
    // The lane for items without an option has the value null, so a drop there clears the choice.
    setValue(itemId, column.id, lane.value);
  };
  return (
    <ListStates loaded={loaded} isEmpty={false} empty={null} bones={<Bones label="Loading items..." />}>
      <CardDrag
        card="item"
        place="column"
        nameOf={(id) => {
          // An item that is gone gives undefined and a nameless one null; both end as "The item".
          const item = itemOf(id);
          return (item && nameOf(item)) ?? "The item";
        }}
        placeOf={(id) => lanes.find((lane) => lane.items.some((item) => item.id === id))?.id}
        placeName={(id) => laneOf(id)?.title}
        onDrop={drop}
        carried={(id) => {
          // The carried copy is a bare `CardFace`: a `BoardCard` would register a second draggable
          // under the same id.
          const item = itemOf(id);
          return (
            item && (
              <CardFace item={item} name={nameOf(item)} columns={facts} members={members} className="narrow carried" />
            )
          );
        }}
      >
        <div ref={region} className="lanes list-board narrow scroll">
          {lanes.map((lane) => (
            <Lane
              key={lane.id}
              id={lane.id}
              label={lane.title}
              cards={lane.items}
              draw={draw}
              movedId={movedId}
              mark={<span className="list-dot list-tone" data-tone={lane.tone} />}
            />
          ))}
        </div>
      </CardDrag>
    </ListStates>
  );
}

interface CardFaceProps extends ItemFactsProps, ComponentProps<"article"> {
  /** Null in a list whose items have no names. */
  name: string | null;
}

/**
 * Without a name the whole line falls away, and the agent's mark with it. `rest` carries the ref,
 * the listeners and the ARIA attributes to the article.
 */
const CardFace = ({ item, name, columns, members, className, children, ...rest }: CardFaceProps) => (
  <article className={mergeClassNames("list-card", className)} {...rest}>
    {name !== null && (
      <div className="list-card-name">
        {name}
        {isByAgent(item) && <ByAgent />}
      </div>
    )}
    <ItemFacts item={item} columns={columns} members={members} />
    {children}
  </article>
);

const BoardCard = memo(function BoardCard(props: ItemFactsProps & Pick<CardFaceProps, "name">) {
  // This id is what `drop` gets as `itemId`, and `data-item` below repeats it for the focus
  // callback.
  const { attributes, listeners, setNodeRef, isDragging } = useDraggable({ id: props.item.id });
  // What stands after the spread attributes wins over them: the role description that dnd-kit sets
  // is taken away again.
  return (
    <CardFace
      {...props}
      {...attributes}
      {...listeners}
      ref={setNodeRef}
      data-item={props.item.id}
      aria-roledescription={undefined}
      aria-label={props.name ?? "Item"}
      aria-keyshortcuts={LIFT_KEY}
      className={isDragging ? "lifted" : undefined}
    >
      <LiftHint />
    </CardFace>
  );
});
