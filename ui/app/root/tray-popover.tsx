/*
 * Draws the channels and unread counts that the host gives, in the small window at the tray.
 * useLists reads both lists when the page starts and at each focus, and between those readings it
 * adds the messages that the host reports. Clicks and Escape are handed to the host, which does
 * the navigating and closing.
 */
import {
  Avatar,
  bridge,
  Count,
  Icon,
  mergeClassNames,
  ProductMark,
  ShownPart,
  Skin,
  textOf,
  useEscape,
  useNewest,
} from "@core";
import type { ChannelListEntry, UnreadCounts } from "@shared/bridge";
import { Hash, MousePointerClick } from "lucide-react";
import { useEffect, useState } from "react";
import { applyStoredTheme } from "./stored-theme";
import "./tray-popover.css";

interface Lists {
  /** Null until the host has answered. */
  channels: ChannelListEntry[] | null;
  unread: UnreadCounts;
}

const NOTHING: Lists = { channels: [], unread: {} };

/** What the host knows now. Whoever was signed in before must leave no trace, so a failure empties the lists. */
async function readLists(): Promise<Lists> {
  // Both answers count together: if one call fails, the other's result is dropped too. A missing
  // bridge or method is no failure and gives empty lists.
  try {
    const [channels, unread] = await Promise.all([bridge()?.getChannels?.(), bridge()?.getUnreadCounts?.()]);
    return { channels: channels ?? [], unread: unread ?? {} };
  } catch {
    return NOTHING;
  }
}

/** The page lives hidden as long as the host, so it reads everything again each time it is shown. */
function useLists(): Lists {
  // Starts with null and not with an empty list, or "No channels" would show before anything is
  // known.
  const [lists, setLists] = useState<Lists>({ ...NOTHING, channels: null });

  const begin = useNewest();

  useEffect(() => {
    const refresh = async () => {
      // Taken before the wait. If the window gets focus again meanwhile, the older reading is no
      // longer the newest, and its late answer can't overwrite the later one.
      const isNewest = begin();
      applyStoredTheme();
      const answer = await readLists();
      if (isNewest()) setLists(answer);
    };
    void refresh();
    window.addEventListener("focus", refresh);
    const unsubscribe = bridge()?.onChannelEvent?.(({ type, slug }) => {
      if (type !== "message") return;
      // Counts on from the last reading: 149 becomes 150, and a slug without a count starts at 0.
      // The next reading replaces the sum by the host's own numbers.
      setLists(({ channels, unread }) => ({ channels, unread: { ...unread, [slug]: (unread[slug] ?? 0) + 1 } }));
    });
    return () => {
      window.removeEventListener("focus", refresh);
      unsubscribe?.();
    };
  }, [begin]);

  return lists;
}

/**
 * A direct message shows its peer's avatar, with the channel's id standing in where there is no
 * peer id; other channels get a hash sign.
 */
function ChannelRow({ channel, unread }: { channel: ChannelListEntry; unread: number }) {
  const { slug, name, description } = channel;
  return (
    <button
      type="button"
      className={mergeClassNames("tray-row", unread > 0 && "unread")}
      onClick={() => void bridge()?.navigateToChannel?.(slug)}
    >
      {channel["type"] === "dm" ? (
        <Avatar id={textOf(channel["peer_id"]) ?? channel.id} name={name} image={textOf(channel["peer_avatar"])} />
      ) : (
        <Icon icon={Hash} className="mark" />
      )}
      <span className="grow">
        <span className="name cut">{name}</span>
        {typeof description === "string" && description && <span className="meta cut">{description}</span>}
      </span>
      <Count value={unread} />
    </button>
  );
}

/** The whole content of the small window at the tray icon. */
export function TrayPopover() {
  const { channels, unread } = useLists();
  // Only asks the host to close the window. The component stays mounted, and the next focus
  // refreshes it.
  useEscape(true, () => void bridge()?.closePopover?.());
  // Adds up every count, also those of slugs that have no row in the list, so it can exceed the
  // sum of the rows.
  const total = Object.values(unread).reduce((sum, count) => sum + count, 0);
  return (
    <Skin as="main" className="tray">
      <header className="tray-head">
        <span className="mark">
          <ProductMark />
        </span>
        <h1 className="grow strong">Tamberlyn</h1>
        <Count value={total} max={Number.POSITIVE_INFINITY} aria-label={`${total} unread`} />
      </header>
      <div className="tray-list scroll">
        {channels?.length === 0 && <p className="tray-row">No channels</p>}
        <ShownPart of={channels ?? []}>
          {(channel) => <ChannelRow key={channel.slug} channel={channel} unread={unread[channel.slug] ?? 0} />}
        </ShownPart>
      </div>
      <footer className="tray-foot">
        <Icon icon={MousePointerClick} size="sm" className="mark" />
        Click channel to open
      </footer>
    </Skin>
  );
}
