import { useCallback, useMemo, useState } from "react";
import type { Channel } from "../../../channels";
import { bridge } from "../../session";
import { type DirectMessage, fetchChannels, fetchDirectMessages, type ListedChannel } from "./channel-lists";
import { useRefreshOnFocus } from "./use-refresh-on-focus";

const withFirst = <C extends Channel>(list: C[] | null, channel: C): C[] =>
  list?.some(({ id }) => id === channel.id) ? [...list] : [channel, ...(list ?? [])];

/** The host opens the sockets of what is new in its own list. */
const tellHost = () =>
  void bridge()
    ?.refreshChannels?.()
    .catch(() => undefined);

/** The user's channels and direct messages; null until they are there. */
export function useChannelLists() {
  const [channels, setChannels] = useState<ListedChannel[] | null>(null);
  const [dms, setDms] = useState<DirectMessage[] | null>(null);
  const [failed, setFailed] = useState(false);

  const loaders = useMemo(() => {
    const loader =
      <C>(ask: () => Promise<C[]>, take: (list: C[]) => void) =>
      () =>
        ask().then(
          (list) => {
            take(list);
            setFailed(false);
            return true;
          },
          () => {
            setFailed(true);
            return false;
          },
        );
    return [loader(fetchChannels, setChannels), loader(fetchDirectMessages, setDms)];
  }, []);
  useRefreshOnFocus(loaders);

  const reload = useCallback(() => loaders.forEach((load) => void load()), [loaders]);
  const addChannel = useCallback((channel: ListedChannel) => {
    setChannels((before) => withFirst(before, channel));
    tellHost();
  }, []);
  const addDirectMessage = useCallback((dm: DirectMessage) => {
    setDms((before) => withFirst(before, dm));
    tellHost();
  }, []);

  return { channels, dms, failed, reload, addChannel, addDirectMessage };
}

export type ChannelLists = ReturnType<typeof useChannelLists>;
