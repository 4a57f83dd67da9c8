import { bridge, showToast } from "@core";
import { useEffect, useRef } from "react";
import { isMember, tellChannelLeft } from "../../../channels";
import { fetchChannel } from "./channel-lists";
import type { ChannelLists } from "./use-channel-lists";
import type { ShellSelection } from "./use-shell-selection";

/**
 * Nobody tells a page that its channel was archived or that its user was taken out of it. All it notices is that the
 * connection ends, and it would wait for another one forever.
 */
export function useLostChannel(shell: ShellSelection, { channels }: ChannelLists): void {
  const latest = useRef({ shell, channels });
  latest.current = { shell, channels };

  useEffect(
    () =>
      bridge()?.onConnectionChange?.(async ({ slug, connected }) => {
        const shown = () => latest.current.shell.selection.channel?.channel;
        const before = shown();
        if (connected || before?.slug !== slug || !isMember(before)) return;
        const now = await fetchChannel(slug);
        if (!now || shown() !== before) return;
        if (now.status === "archived") {
          showToast(`#${before.name} was archived`);
          return tellChannelLeft(slug);
        }
        if (isMember(now)) return;
        latest.current.channels.reload();
        const { view, activity } = latest.current.shell.selection;
        if (view === "channels" && !activity) latest.current.shell.openChannel(now);
        else latest.current.shell.closeChannel(slug);
      }),
    [],
  );
}
