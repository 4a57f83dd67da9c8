/*
 * Shows the lists of a channel as a shelf of entries, with a button for creating one and a banner
 * for an error. It keeps no lists of its own: they come in as loaded, and opening or creating goes
 * back up through the callbacks. The id of the list that was open last decides which entry takes
 * the focus and counts in how much of the shelf is shown.
 */
import { Banner, Button, Clamp, EmptyState, ListStates, type Loaded, takeLostFocus, useShownPart } from "@core";
import { List, Plus } from "lucide-react";
import { Shelf, ShelfItem, ToolHead, ToolPage, useToolFocus } from "../../frame";
import type { ChannelList } from "../record";

export interface ListsHomeProps {
  loaded: Loaded<ChannelList[]>;
  /** Why the last list did not open. */
  error: string | null;
  /** The list that was open last takes the focus back. */
  lastId: string;
  onOpen: (list: ChannelList) => void;
  onCreate: () => void;
}

/** The lists of a channel. */
export function ListsHome({ loaded, error, lastId, onOpen, onCreate }: ListsHomeProps) {
  const lists = loaded.value ?? [];
  // The second argument is the place of the last list counted from one: index 30 gives 31, so the
  // shown part can reach the entry that takes the focus. An id that is not found gives -1 + 1 = 0,
  // which asks for no entry.
  const { shown, end } = useShownPart(lists.length, lists.findIndex(({ id }) => id === lastId) + 1);
  const page = useToolFocus();
  return (
    <ToolPage ref={page}>
      <ToolHead title="Lists">
        <Button small icon={Plus} onClick={onCreate}>
          New List
        </Button>
      </ToolHead>
      {error && <Banner tone="danger">{error}</Banner>}
      <ListStates
        loaded={loaded}
        isEmpty={lists.length === 0}
        empty={
          <EmptyState icon={List} action={<Button onClick={onCreate}>Create your first list</Button>}>
            No lists yet. Create one to start tracking work.
          </EmptyState>
        }
      >
        <Shelf>
          {lists.slice(0, shown).map((list) => (
            <ShelfItem
              key={list.id}
              ref={list.id === lastId ? takeLostFocus : undefined}
              icon={list.icon}
              title={list.name}
              aside={
                <>
                  {list.template && <span className="meta mono">{list.template}</span>}
                  <span className="item-end">{`${list.itemCount} items`}</span>
                </>
              }
              onClick={() => onOpen(list)}
            >
              {list.description && <Clamp>{list.description}</Clamp>}
            </ShelfItem>
          ))}
          {end}
        </Shelf>
      </ListStates>
    </ToolPage>
  );
}
