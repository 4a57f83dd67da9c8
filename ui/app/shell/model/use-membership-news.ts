import { bridge, openPlace, recordOf, showToast, textOf, useLatest } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import { useEffect } from "react";
import { giveBackStranded, isMember, joinRequestsChanged, tellChannelLeft } from "../../../channels";
import { fetchChannel } from "./channel-lists";
import type { ChannelLists } from "./use-channel-lists";
import type { ShellSelection } from "./use-shell-selection";

/** Follows who is let into channels and who is taken out of them, the user as well as those who ask to join. */
export function useMembershipNews(shell: ShellSelection, lists: ChannelLists): void {
  const latest = useLatest({ shell, lists });

  useEffect(() => {
    const shown = () => latest.current.shell.selection.channel?.channel;

    /** Shows the open channel as it now is for the user: to write in, only to read, or not at all. */
    const lookAgain = async (slug: string) => {
      const before = shown();
      if (before?.slug !== slug) return;
      const now = await fetchChannel(slug);
      if (!now || shown() !== before) return;
      if (now.status === "archived") {
        showToast(`#${before.name} was archived`);
        void giveBackStranded(slug);
        return tellChannelLeft(slug);
      }
      if (isMember(now) === isMember(before)) return;
      latest.current.lists.channels.reload();
      const { view, activity } = latest.current.shell.selection;
      if (view === "channels" && !activity) latest.current.shell.openChannel(now);
      else if (!isMember(now)) latest.current.shell.closeChannel(slug);
    };

    const onMembership = async (slug: string) => {
      const { channels, dms } = latest.current.lists;
      channels.reload();
      dms.reload();
      // The host opens and closes its sockets by this list.
      await bridge()
        ?.refreshChannels?.()
        .catch(() => undefined);
      await lookAgain(slug);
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
      if (event.type === "membership_changed") void onMembership(textOf(fields["channelSlug"]) ?? "");
      else if (event.type === "join_requests_changed") onJoinRequests(fields);
    };
    const stops = [
      bridge()?.onChannelEvent?.(onEvent),
      // An engine that tells nothing still ends the connection.
      bridge()?.onConnectionChange?.(({ slug, connected }) => {
        const before = shown();
        if (!connected && before && isMember(before)) void lookAgain(slug);
      }),
    ];
    return () => {
      for (const stop of stops) stop?.();
    };
  }, []);
}
