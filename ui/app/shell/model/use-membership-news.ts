import { bridge, onLineBack, openPlace, pollWhileVisible, recordOf, showToast, textOf, useLatest } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import { type RefObject, useEffect } from "react";
import { giveBackUnlisted, isArchived, isMember, joinRequestsChanged, tellChannelLeft } from "../../../channels";
import { fetchChannel } from "./channel-lists";
import type { ChannelLists } from "./use-channel-lists";
import type { ShellSelection } from "./use-shell-selection";

/** How often somebody who only reads a channel is looked after: without any channel of their own they hear of nothing. */
const READER_LOOK_MS = 15_000;

type Latest = RefObject<{ shell: ShellSelection; lists: ChannelLists }>;
const shownIn = (latest: Latest) => latest.current.shell.selection.channel?.channel;

/** Shows the open channel as it now is for the user: to write in, only to read, or not at all. */
async function lookAgainAt(slug: string, latest: Latest): Promise<void> {
  const before = shownIn(latest);
  if (before?.slug !== slug) return;
  const now = await fetchChannel(slug);
  if (now === undefined || shownIn(latest) !== before) return;
  if (now === null || (isArchived(now) && !isArchived(before))) {
    showToast(`#${before.name} was ${now ? "archived" : "deleted"}`);
    return tellChannelLeft(slug);
  }
  // A new channel may have the name of one that was deleted.
  const isOther = now.id !== before.id;
  if (!isOther && isMember(now) === isMember(before)) return;
  latest.current.lists.channels.reload();
  const { view, activity } = latest.current.shell.selection;
  if (view === "channels" && !activity) latest.current.shell.openChannel(now);
  else if (isOther || !isMember(now)) latest.current.shell.closeChannel(slug);
}

/**
 * Follows who is let into channels and who is taken out of them, the user as well as those who ask to join. Gives the way to
 * look after the open channel when nobody has followed it.
 */
export function useMembershipNews(shell: ShellSelection, lists: ChannelLists): (slug: string) => Promise<void> {
  const latest = useLatest({ shell, lists });

  const areListsRead = Boolean(lists.channels.rows && lists.dms.rows);
  useEffect(() => {
    if (!areListsRead) return;
    const idle = requestIdleCallback(() => {
      const { channels, dms } = latest.current.lists;
      void giveBackUnlisted([...(channels.rows ?? []), ...(dms.rows ?? [])]);
    });
    return () => cancelIdleCallback(idle);
  }, [areListsRead]);

  useEffect(() => {
    const shown = () => shownIn(latest);
    const lookAgain = (slug: string) => lookAgainAt(slug, latest);
    const follow = async (slug = "") => {
      // The host opens and closes its sockets by this list.
      await bridge()
        ?.refreshChannels?.()
        .catch(() => undefined);
      await lookAgain(slug);
    };
    const onMembership = (slug: string | undefined) => {
      const { channels, dms } = latest.current.lists;
      channels.reload();
      dms.reload();
      void follow(slug);
    };

    const onJoinRequests = ({ channelSlug, channelName, asking }: Record<string, unknown>) => {
      const slug = textOf(channelSlug);
      if (!slug) return;
      joinRequestsChanged(slug);
      const person = textOf(asking);
      if (!person) return;
      showToast(`${person} asks to join #${textOf(channelName) ?? slug}`, {
        action: { label: "Open", run: () => openPlace({ kind: "channel", slug }) },
      });
    };

    const onEvent = (event: ChannelEvent) => {
      const fields = recordOf(event);
      if (event.type === "membership_changed") onMembership(textOf(fields["channelSlug"]));
      else if (event.type === "join_requests_changed") onJoinRequests(fields);
      // It was archived or deleted, maybe while the user looked elsewhere.
      else if (event.type === "stranded") latest.current.lists.channels.reload();
    };
    const stops = [
      bridge()?.onChannelEvent?.(onEvent),
      // An engine that tells nothing still ends the connection.
      bridge()?.onConnectionChange?.(({ slug, connected }) => {
        const before = shown();
        if (!connected && before && isMember(before)) void lookAgain(slug);
      }),
      onLineBack(() => {
        joinRequestsChanged();
        void follow(shown()?.slug);
      }),
      pollWhileVisible(
        () => {
          const open = shown();
          if (open && !isMember(open)) void lookAgain(open.slug);
        },
        READER_LOOK_MS,
        document,
      ),
    ];
    return () => {
      for (const stop of stops) stop?.();
    };
  }, []);

  return (slug) => lookAgainAt(slug, latest);
}
