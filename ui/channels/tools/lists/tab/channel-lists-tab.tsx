/*
 * Switches between the home of a channel's lists and one open list. Choosing a list first fetches
 * its detail through the shared query and sets openId afterwards, so the home stays up, and can
 * show an error, until then. The open list reads the same query entry by its place, and a change
 * reported from outside invalidates these entries.
 */
import { fetchShared, invalidate, useLoaded, useWrites } from "@core";
import { useEffect, useState } from "react";
import { viewContextForChannelList } from "../../../../agents";
import type { ChannelMember } from "../../../record";
import { useChanges } from "../../frame";
import { LIST_ITEMS } from "../items";
import { CHANNEL_LISTS, LIST_DETAIL, LIST_VIEWS } from "../record";
import { CreateListDialog } from "./create-list-dialog";
import { ListsHome } from "./lists-home";
import { OpenList } from "./open-list";

export interface ChannelListsTabProps {
  channelSlug: string;
  members: readonly ChannelMember[];
  currentUserId: string;
  /** Rises when somebody has changed a list of the channel. */
  changes?: number;
}

/** The lists of a channel, and the one that is open. */
export function ChannelListsTab({ channelSlug, members, currentUserId, changes = 0 }: ChannelListsTabProps) {
  const lists = useLoaded(channelSlug, CHANNEL_LISTS);
  const [openId, setOpen] = useState<string | null>(null);
  const [lastId, setLast] = useState("");
  const [creates, setCreates] = useState(false);
  const opening = useWrites();
  const place = openId === null ? null : { channelSlug, listId: openId };
  const detail = useLoaded(place, LIST_DETAIL);
  const open = detail.value;

  // The overview of lists is refreshed even when none is open; the other three entries exist per
  // list and need a place.
  useChanges(changes, () => {
    invalidate(CHANNEL_LISTS, channelSlug);
    if (!place) return;
    invalidate(LIST_DETAIL, place);
    invalidate(LIST_ITEMS, place);
    invalidate(LIST_VIEWS, place);
  });

  const openName = open?.list.name;
  // Depends on the name as a string, so a reloaded detail with the same name does not run this
  // again.
  useEffect(() => {
    viewContextForChannelList(
      channelSlug,
      openId !== null && openName !== undefined ? { id: openId, name: openName } : null,
    );
  }, [channelSlug, openId, openName]);

  // openId is still this render's value after setOpen(null), so the closed list can be remembered.
  const close = () => {
    setOpen(null);
    setLast(openId ?? "");
    invalidate(CHANNEL_LISTS, channelSlug);
  };
  if (place && open) {
    // Undefined until the lists have loaded, which leaves detail.error in charge. An empty array
    // gives true, so deleting the channel's last list counts too.
    const isGone = lists.value?.every(({ id }) => id !== openId);
    return (
      <OpenList
        key={place.listId}
        {...place}
        detail={open}
        members={members}
        currentUserId={currentUserId}
        error={isGone ? "Somebody has deleted this list." : detail.error}
        onClose={close}
      />
    );
  }
  return (
    <>
      <ListsHome
        loaded={lists}
        error={opening.error}
        lastId={lastId}
        onCreate={() => setCreates(true)}
        onOpen={({ id }) =>
          void opening.write(
            "open",
            () => fetchShared(LIST_DETAIL, { channelSlug, listId: id }),
            () => setOpen(id),
          )
        }
      />
      {creates && (
        <CreateListDialog
          channelSlug={channelSlug}
          onClose={() => setCreates(false)}
          onCreated={() => invalidate(CHANNEL_LISTS, channelSlug)}
        />
      )}
    </>
  );
}
